/*
 * Runs a preview in both presentations through opening its file from the path badge and closing
 * with Escape, and checks what the window buttons were told.
 */
import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { PlatformActionsProvider } from '../../platform/platform-actions';
import { render } from '../../ui/render.fixture';
import { PreviewOverlay, PreviewPresentationContext } from './preview-overlay';

// Each row gives the presentation, the path, the badge's label and the calls for the window
// buttons. Only fullscreen hides and restores them, hence `[false, true]` against none.
test.each([
  ['fullscreen', '/docs/reports/q3.pdf', 'reports/q3.pdf', [false, true]],
  ['modal', 'C:\\docs\\reports\\q3.pdf', 'reports\\q3.pdf', []],
  ['modal', '/s1/attachments/0f8a1c2b-7d3e-4a5f-9b6c-1d2e3f4a5b6c_q3.pdf', 'q3.pdf', []],
] as const)(
  'the %s preview opens its file %s and closes on Escape',
  async (presentation, filePath, name, windowButtons) => {
    const actions = { onOpenFileExternal: vi.fn(), onSetTrafficLightsVisible: vi.fn() };
    const onClose = vi.fn();
    const { user, unmount } = render(
      <PlatformActionsProvider actions={actions}>
        <PreviewPresentationContext value={presentation}>
          <PreviewOverlay isOpen onClose={onClose} filePath={filePath} title="Hidden by the path" />
        </PreviewPresentationContext>
      </PlatformActionsProvider>,
    );
    await user.click(screen.getByRole('button', { name }));
    await user.click(screen.getByRole('menuitem', { name: 'Open' }));
    expect(actions.onOpenFileExternal).toHaveBeenCalledWith(filePath);
    // Choosing from the menu must leave the preview open.
    expect(onClose).not.toHaveBeenCalled();

    await user.keyboard('{Escape}');
    expect(onClose).toHaveBeenCalledOnce();
    // `isOpen` stays true throughout, so the window buttons are restored only by unmounting.
    unmount();
    expect(actions.onSetTrafficLightsVisible.mock.calls.flat()).toEqual(windowButtons);
  },
);
