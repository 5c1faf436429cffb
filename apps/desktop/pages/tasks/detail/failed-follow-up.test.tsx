/*
 * Checks when the alert for a failed follow-up appears and what its two buttons do. One stubbed
 * list gives three tasks a failure at the same moment, and the sessions passed in differ only in
 * when their last message came and who wrote it. The clicks are then checked in the draft store,
 * in the commands sent to the main process, and on the task's row.
 */
import { ok } from '@ostral/contract/envelope';
import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { useSessionStore } from '../../stores/session/session-state';
import { render } from '../../ui/render.fixture';
import { TaskRow } from '../row/task-row';
import { taskRecord } from '../tasks.fixture';
import { FailedFollowUp } from './failed-follow-up';

/**
 * The sessions' last messages lie 1 ms before or after this moment, so the comparison is tried
 * close to its edge.
 */
const RUN_AT = Date.UTC(2027, 0, 2);

const failed = (taskId: string) => ({
  id: taskId,
  taskId,
  instruction: `Chase ${taskId}`,
  agentMessage: null,
  runAt: new Date(RUN_AT).toISOString(),
  status: 'failed',
  failureMessage: 'Offline',
});

test("a task's failed follow-up shows with its reason, to be sent or dismissed, unless the session has moved on", async () => {
  const main = installMainProcess({
    'scheduledDispatches.list': () => ok([failed('rent'), failed('invoice'), failed('texts')]),
  });
  const later = { lastMessageAt: RUN_AT + 1 };
  // The user wrote in "invoice" after the run time, so its alert must stay away. In "rent" they
  // last wrote before it, and "texts" has a later message but no role saying that the user wrote
  // it, so both must show.
  render(
    <>
      <FailedFollowUp
        task={taskRecord('invoice')}
        session={{ ...later, lastMessageRole: 'user' }}
        draftId="invoice"
      />
      <FailedFollowUp
        task={taskRecord('rent')}
        session={{ lastMessageAt: RUN_AT - 1, lastMessageRole: 'user' }}
        draftId="rent"
      />
      {/* Its session was made for it. */}
      <FailedFollowUp task={taskRecord('texts')} session={later} draftId="texts" />
    </>,
  );
  const alerts = (await screen.findAllByRole('alert')).map(({ textContent }) => textContent);
  expect(alerts).toEqual([
    expect.stringMatching(/"Chase rent".*Offline/),
    expect.stringContaining('"Chase texts"'),
  ]);
  // Index 0 is the button in the first alert, so both clicks concern "rent".
  for (const name of ['Edit and send', 'Dismiss'])
    fireEvent.click(screen.getAllByRole('button', { name })[0]!);
  expect(useSessionStore.getState().drafts.get('rent')?.input).toBe('Chase rent');
  // Exactly one command is expected, from "Dismiss": "Edit and send" fills the draft and cancels
  // nothing.
  expect(main.sent('scheduledDispatches.run')).toEqual([{ action: 'cancel', id: 'rent' }]);
  render(<TaskRow task={taskRecord('rent')} />);
  expect(screen.getByRole('button', { name: 'Mark done' }).dataset.todoIndicatorState).toBe('needsReview');
});
