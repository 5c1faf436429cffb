import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { PlatformActionsProvider } from '../../platform/platform-actions';
import { render } from '../../ui/render.fixture';
import { PreviewOverlay, PreviewPresentationContext } from './preview-overlay';

test.each([
  ['fullscreen', [false, true]],
  ['modal', []],
] as const)('the %s preview opens its file and closes on Escape', async (presentation, windowButtons) => {
  const actions = { onOpenFileExternal: vi.fn(), onSetTrafficLightsVisible: vi.fn() };
  const onClose = vi.fn();
  const { user, unmount } = render(
    <PlatformActionsProvider actions={actions}>
      <PreviewPresentationContext value={presentation}>
        <PreviewOverlay isOpen onClose={onClose} filePath="/docs/reports/q3.pdf" title="Hidden by the path" />
      </PreviewPresentationContext>
    </PlatformActionsProvider>,
  );
  await user.click(screen.getByRole('button', { name: 'reports/q3.pdf' }));
  await user.click(screen.getByRole('menuitem', { name: 'Open' }));
  expect(actions.onOpenFileExternal).toHaveBeenCalledWith('/docs/reports/q3.pdf');
  expect(onClose).not.toHaveBeenCalled();

  await user.keyboard('{Escape}');
  expect(onClose).toHaveBeenCalledOnce();
  unmount();
  expect(actions.onSetTrafficLightsVisible.mock.calls.flat()).toEqual(windowButtons);
});
