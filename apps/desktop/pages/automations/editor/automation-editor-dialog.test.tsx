/*
 * Drives the editor dialog through its visible controls. The first group closes and reopens it to
 * see what becomes of a typed prompt; the second changes one schedule control and checks the cron
 * text that reaches onSubmit.
 */
import type { Automation } from '@ostral/core/automations/automation';
import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { AutomationEditorDialog } from './automation-editor-dialog';

const count: Automation = {
  id: 'a',
  name: 'Count',
  prompt: 'Count',
  cron: '0 9 * * *',
  enabled: true,
  createdAt: 0,
  updatedAt: 0,
};

// The last three columns are the automation as revised before the second opening, the prompt first
// shown and the prompt expected on reopening. In the second row, the typed "Count it all" wins
// over the revised text.
test.each([
  ['a new', undefined, undefined, '', ' it all'],
  ['an', count, { ...count, prompt: 'Dear agent,\nCount' }, 'Count', 'Count it all'],
])(
  'what was typed into the prompt of %s automation is still there when its form has closed, until it is cancelled',
  async (_, automation, revised, stored, kept) => {
    installMainProcess();
    // The undefined that the first row passes for revised falls back to automation, as does a call
    // without an argument.
    const open = (shown = automation) =>
      render(
        <AutomationEditorDialog
          workspaceId="w"
          automation={shown}
          usedIcons={[]}
          onSubmit={() => Promise.resolve()}
          onClose={() => {}}
        />,
      );
    const prompt = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Prompt' });
    const closed = open();
    expect(prompt().value).toBe(stored);
    await closed.user.type(prompt(), ' it all');
    // Closing without Cancel leaves the draft in the session store, which alone carries the text
    // over to the next render.
    closed.unmount();
    const { user, unmount } = open(revised);
    expect(prompt().value).toBe(kept);
    await user.click(screen.getByRole('button', { name: 'Cancel' }));
    unmount();
    open();
    expect(prompt().value).toBe(stored);
  },
);

// Only the part that the control owns may change: in 30 8 * * 1,4 the hour 8 becomes 9, while
// minute 30 and the days 1,4 stay.
test.each([
  ['30 8 * * 1,4', 'Hour', '9', /09:30 AM, only on Monday and Thursday/, '30 9 * * 1,4'],
  ['0 8 15 1,4,7,10 *', 'Day of month', '20th', /day 20 .* only in January, April/, '0 8 20 1,4,7,10 *'],
])(
  'the schedule %s keeps what no control shows when its %s changes',
  async (cron, control, choice, words, changed) => {
    installMainProcess();
    const onSubmit = vi.fn(() => Promise.resolve());
    const { user } = render(
      <AutomationEditorDialog
        workspaceId="w"
        automation={{ ...count, cron }}
        usedIcons={[]}
        onSubmit={onSubmit}
        onClose={() => {}}
      />,
    );
    await user.click(screen.getByRole('combobox', { name: control }));
    await user.click(screen.getByRole('option', { name: choice }));
    expect(screen.getByText(words)).toBeTruthy();
    await user.click(screen.getByRole('button', { name: 'Save changes' }));
    expect(onSubmit).toHaveBeenCalledWith(expect.objectContaining({ cron: changed }));
  },
);
