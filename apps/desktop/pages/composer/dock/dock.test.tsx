/*
 * Renders the parts of the dock on their own and checks what the user sees after a press: the
 * toasts on failure, the folding of background tasks, and the notice that goes away.
 */
import { fail } from '@ostral/contract/envelope';
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { installBridge } from '../../bridge-client/bridge.fixture';
import { appToast } from '../../ui/app-toast';
import { render } from '../../ui/render.fixture';
import { BackgroundTasks } from './background-tasks';
import { LongChatContextNotice } from './long-chat-context-notice';
import { SessionPendingInputsQueue } from './pending-inputs-queue';

// The queued message is not held, so its button reads "Steer". The toasts are compared as one
// list, which also fixes their order and that each press causes just one.
test('a Steer or Delete that the main process refuses is shown as failed', async () => {
  // Answers each call with a failure, so both commands fail in the same way.
  installBridge({ ipc: async () => fail('internal', 'No') });
  const toast = vi.spyOn(appToast, 'error');
  render(<SessionPendingInputsQueue sessionId="s" pendingInputs={[{ id: 'p', content: '', queuedAt: 0 }]} />);
  await userEvent.click(screen.getByText('Steer'));
  await userEvent.click(screen.getByLabelText('Delete'));
  expect(toast.mock.calls).toEqual([
    ['Failed to send queued message now'],
    ['Failed to delete queued message'],
  ]);
});

test('several background tasks share a row until the user opens it, and one has its own', async () => {
  // The intent also serves as the id, so "Read minutes" is the same task before and after the
  // second render.
  const task = (intent: string) => ({
    id: intent,
    type: 'agent' as const,
    sourceCallId: intent,
    toolUseId: intent,
    startTime: 0,
    elapsedSeconds: 0,
    intent,
  });
  const { rerender } = render(
    <BackgroundTasks sessionId="s" tasks={[task('Read mails'), task('Read minutes')]} />,
  );
  expect(screen.queryByText('Stop')).toBeNull();
  await userEvent.click(screen.getByText('2 run in the background'));
  expect(screen.getAllByText('Stop')).toHaveLength(2);
  // With one task left, its row names the intent and the counting row is gone, although the list
  // had been opened.
  rerender(<BackgroundTasks sessionId="s" tasks={[task('Read minutes')]} />);
  expect(screen.getByText('In the background: Read minutes')).toBeTruthy();
  expect(screen.queryByText(/run in the/)).toBeNull();
});

// There are no entries, so the count of 3 alone has to bring up the notice. No window is passed
// either, so the 500k is worked out from the model and the count.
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
  // Also covers the event within the window, without which the notice would not hear of its own
  // dismissal.
  await userEvent.click(screen.getByText('Adjust context'));
  expect(screen.queryByRole('status')).toBeNull();
});
