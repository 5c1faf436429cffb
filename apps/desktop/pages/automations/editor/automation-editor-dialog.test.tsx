import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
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
