/*
 * Checks that a task shows an alert for each of its own failed follow-ups, and that either button
 * removes the follow-up it belongs to. The main process is stubbed with a list that really
 * shrinks, so the test can follow a click through the cancel command to what remains.
 */
import { ok } from '@ostral/contract/envelope';
import { fireEvent, screen, waitFor, within } from '@testing-library/react';
import { expect, test } from 'vitest';
import { installMainProcess } from '../../stores/main-process.fixture';
import { useSessionStore } from '../../stores/session/session-state';
import { render } from '../../ui/render.fixture';
import { TaskRow } from '../row/task-row';
import { taskRecord } from '../tasks.fixture';
import { FailedFollowUps } from './failed-follow-ups';

const failed = (id: string, taskId: string) => ({
  id,
  taskId,
  instruction: `Chase ${id}`,
  agentMessage: null,
  runAt: '2027-01-02T09:00:00Z',
  status: 'failed',
  failureMessage: 'Offline',
});

test('each follow-up of a task that did not run shows with its reason until it is taken up or dismissed', async () => {
  // Two failures belong to the rendered task; the third belongs to "site" and must neither show
  // nor be removed.
  let followUps = [failed('key', 'rent'), failed('deposit', 'rent'), failed('texts', 'site')];
  installMainProcess({
    'scheduledDispatches.list': () => ok(followUps),
    'scheduledDispatches.run': ({ id }) => {
      // Both buttons must end here: with only "Dismiss" cancelling, "key" would stay in the list.
      followUps = followUps.filter((one) => one.id !== id);
      return ok(null);
    },
  });
  const task = taskRecord('rent');
  render(<FailedFollowUps task={task} draftId="rent" />);
  const alerts = await screen.findAllByRole('alert');
  expect(alerts.map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/"Chase key".*Offline/),
    expect.stringContaining('"Chase deposit"'),
  ]);
  render(<TaskRow task={task} />);
  expect(screen.getByRole('button', { name: 'Mark done' }).dataset.todoIndicatorState).toBe('needsReview');
  // Each pass shifts the next alert off the array, so "key" is taken up and "deposit" is
  // dismissed.
  for (const name of ['Edit and send', 'Dismiss'])
    fireEvent.click(within(alerts.shift()!).getByRole('button', { name }));
  // The cancel commands are answered asynchronously, so the remaining list has to be waited for.
  await waitFor(() => expect(followUps.map(({ id }) => id)).toEqual(['texts']));
  expect(useSessionStore.getState().drafts.get('rent')?.input).toBe('Chase key');
});
