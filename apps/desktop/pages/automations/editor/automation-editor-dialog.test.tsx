import { screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { AutomationEditorDialog } from './automation-editor-dialog';

test('the prompt of a new automation is still there when its form has closed, until it is cancelled', async () => {
  installMainProcess();
  const open = () =>
    render(
      <AutomationEditorDialog
        workspaceId="w"
        usedIcons={[]}
        onSubmit={() => Promise.resolve()}
        onClose={() => {}}
      />,
    );
  const prompt = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Prompt' });
  const closed = open();
  await closed.user.type(prompt(), 'Sum up');
  closed.unmount();
  const { user, unmount } = open();
  expect(prompt().value).toBe('Sum up');
  await user.click(screen.getByRole('button', { name: 'Cancel' }));
  unmount();
  open();
  expect(prompt().value).toBe('');
});

test.each([
  ['30 8 * * 1,4', 'Hour', '9', /09:30 AM, only on Monday and Thursday/, '30 9 * * 1,4'],
  ['0 8 15 1,4,7,10 *', 'Day of month', '20th', /day 20 .* only in January, April/, '0 8 20 1,4,7,10 *'],
])(
  'the schedule %s keeps what no control shows when its %s changes',
  async (cron, control, choice, words, changed) => {
    installMainProcess();
    const onSubmit = vi.fn(() => Promise.resolve());
    const automation = {
      id: 'a',
      workspaceId: 'w',
      name: 'Count',
      prompt: 'Count',
      cron,
      enabled: true,
      createdAt: 0,
      updatedAt: 0,
    };
    const { user } = render(
      <AutomationEditorDialog
        workspaceId="w"
        automation={automation}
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
