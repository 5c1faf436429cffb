import { ok } from '@ostral/contract/envelope';
import { screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { TaskRow } from '../row/task-row';
import { taskRecord } from '../tasks.fixture';
import { FailedFollowUp } from './failed-follow-up';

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

test("a task's failed follow-up shows with its reason, unless the session has moved on", async () => {
  installMainProcess({ 'scheduledDispatches.list': () => ok([failed('rent'), failed('invoice')]) });
  render(
    <>
      <FailedFollowUp task={taskRecord('invoice')} lastMessageAt={RUN_AT + 1} />
      <FailedFollowUp task={taskRecord('rent')} lastMessageAt={RUN_AT - 1} />
    </>,
  );
  expect((await screen.findByRole('alert')).textContent).toMatch(/"Chase rent".*Offline/);
  render(<TaskRow task={taskRecord('rent')} />);
  expect(screen.getByRole('button', { name: 'Mark done' }).dataset.todoIndicatorState).toBe('needsReview');
});
