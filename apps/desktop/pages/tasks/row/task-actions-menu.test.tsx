/*
 * Tests the task actions menu against a stubbed main process: where the user ends up after
 * starting a task, and that the notes can be read while a chat exists.
 */
import { ok } from '@ostral/contract/envelope';
import { act, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { navigate, useRoutedSessionId } from '../../routes/navigation';
import { heldAnswer, installMainProcess } from '../../stores/main-process.fixture';
import { render } from '../../ui/render.fixture';
import { taskRecord } from '../tasks.fixture';
import { TaskActionsMenu } from './task-actions-menu';

/**
 * An output element has the implicit role status, by which the test finds the routed session id.
 */
function RoutedSession() {
  return <output>{useRoutedSessionId()}</output>;
}

test.each([
  ['a task that has started shows its chat', undefined, 'new'],
  ['but not to a user who is in another chat by then', 'other', 'other'],
])('%s', async (_title, visited, shown) => {
  // Held back so that the test can navigate between the click and the answer.
  const start = heldAnswer();
  installMainProcess({ 'tasks.run': start.answer });
  const task = taskRecord('rent');
  const { user } = render(
    <>
      <TaskActionsMenu task={task} hasSession={false} />
      <RoutedSession />
    </>,
  );
  await user.click(screen.getByRole('button', { name: 'Task actions' }));
  await user.click(screen.getByRole('menuitem', { name: 'Start task' }));
  // With "other" visited first, the late answer must leave it in place; with no visit, the route
  // goes to "new".
  if (visited) act(() => navigate({ kind: 'session', sessionId: visited }));
  await act(() => start.release(ok({ sessionId: 'new', item: { ...task, sessionId: 'new' } })));
  expect(screen.getByRole('status').textContent).toBe(shown);
});

// hasSession stands for the working agent; the description must then be reachable through the
// menu.
test('the notes of a task can be read also while its agent works, when its row does not open', async () => {
  installMainProcess({});
  const { user } = render(
    <TaskActionsMenu task={taskRecord('hall', { description: 'Ring 0123' })} hasSession />,
  );
  await user.click(screen.getByRole('button', { name: 'Task actions' }));
  await user.click(screen.getByRole('menuitem', { name: 'View metadata' }));
  // getByText throws when the text is absent, so this line is the assertion.
  screen.getByText('Ring 0123');
});
