import { fail } from '@ostral/contract/envelope';
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { installBridge } from '../../bridge-client/bridge.fixture';
import { appToast } from '../../ui/app-toast';
import { render } from '../../ui/render.fixture';
import { LongChatContextNotice } from './long-chat-context-notice';
import { SessionPendingInputsQueue } from './pending-inputs-queue';

test('a Steer or Delete that the main process refuses is shown as failed', async () => {
  installBridge({ ipc: async () => fail('internal', 'No') });
  const toast = vi.spyOn(appToast, 'error');
  render(<SessionPendingInputsQueue sessionId="s" pendingInputs={[{ id: 'p', content: '', queuedAt: 0 }]} />);
  await userEvent.click(screen.getByText('Steer'));
  await userEvent.click(screen.getByLabelText('Delete'));
  await userEvent.click(screen.getByLabelText('Confirm delete?'));
  expect(toast.mock.calls).toEqual([
    ['Failed to send queued message now'],
    ['Failed to delete queued message'],
  ]);
});

test("the long-chat notice names the session's own window, and goes once it is used", async () => {
  render(
    <LongChatContextNotice
      sessionId="s"
      entries={[]}
      compactionCount={3}
      modelId="claude-opus-4-7"
      onChangeCompactionSetting={vi.fn()}
    />,
  );
  expect(screen.getByRole('status').textContent).toContain('Context set to 500k');
  await userEvent.click(screen.getByText('Adjust context'));
  expect(screen.queryByRole('status')).toBeNull();
});
