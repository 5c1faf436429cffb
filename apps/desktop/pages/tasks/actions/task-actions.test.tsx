/*
 * Runs task actions and the continuation chip against the main process fixture, then checks the
 * requests it recorded and the texts on screen. Replies are set up before the action, because the
 * fixture answers the calls that the action makes. The cases cover the notice and undo after a
 * task is done, a due day read in another time zone, and the hour given to a postponed follow-up.
 */
import { ok } from '@ostral/contract/envelope';
import { parseDueTime } from '@ostral/core/tasks/due-time';
import { screen, waitForElementToBeRemoved } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { useDataStore } from '../../stores/data/data-state';
import { installMainProcess, sessionRecord } from '../../stores/main-process.fixture';
import { buildSessionMaps } from '../../stores/session/session-maps';
import { NO_SESSIONS, useSessionStore } from '../../stores/session/session-state';
import { AppToaster } from '../../ui/app-toaster';
import { render } from '../../ui/render.fixture';
import { formatDueDayLabel, schedulePresets } from '../model/task-dates';
import { TaskContinuationChip } from '../row/task-chips';
import { taskRecord } from '../tasks.fixture';
import { taskActions } from './task-actions';

test('whoever marks a task done in the list is told what ends with it and what does not, and can take it back', async () => {
  const call = { sourceCallId: 'call', toolUseId: 'call', startTime: 0, elapsedSeconds: 0 };
  const backgroundTasks = [{ id: 'server', type: 'shell' as const, ...call }];
  // Borrowed from a plain record, so that the sessions below override only the runtime fields that
  // matter here.
  const { runtime } = sessionRecord('');
  // One session has nothing in the background, one has a shell there, and the last has the same
  // shell while its agent is running.
  const sessions = [
    sessionRecord('at rest'),
    sessionRecord('serving', { runtime: { ...runtime, backgroundTasks } }),
    sessionRecord('at work', { runtime: { ...runtime, backgroundTasks, sessionState: 'running' } }),
  ];
  // Each task shares its id with its session, so one name below stands for both.
  const tasks = sessions.map(({ id }) => taskRecord(id, { sessionId: id, status: 'in_progress' }));
  const main = installMainProcess({
    'tasks.run': ({ id }) => ok({ ...tasks.find((task) => task.id === id), status: 'done' }),
  });
  useSessionStore.setState(buildSessionMaps(sessions, {}, NO_SESSIONS));
  useDataStore.setState({ tasks });
  const { user } = render(<AppToaster theme="light" />);

  await taskActions.markDone('at rest');
  await taskActions.markDone('serving');
  await screen.findByText('What it runs in the background goes on');
  // Two tasks were marked but one notice is up: the task at rest had nothing to tell.
  expect(screen.getAllByText('Task done')).toHaveLength(1);
  await user.click(screen.getByRole('button', { name: 'Undo' }));
  // Undo has to send back the status from before, since the reply has already set the task to
  // done.
  expect(main.sent('tasks.run').at(-1)).toEqual({
    action: 'restore',
    id: 'serving',
    status: 'in_progress',
    sessionId: 'serving',
  });
  // Undo also closes the notice. Waiting for that keeps it apart from the one that the next task
  // brings.
  await waitForElementToBeRemoved(() => screen.queryByText('Task done'));
  await taskActions.markDone('at work');
  await screen.findByText('Its agent has stopped. What ran in the background has stopped');
});

test('a task planned for a day in California is due on that day in Berlin, too', async () => {
  const main = installMainProcess({ 'tasks.run': () => ok(taskRecord('rent')) });
  // Dates follow the TZ variable from the moment it changes, so one process can plan in one city
  // and read in the other.
  vi.stubEnv('TZ', 'America/Los_Angeles');
  onTestFinished(() => void vi.unstubAllEnvs());
  // It is 10:00 on 30 December in California, so "Tomorrow" means the 31st.
  const chosen = schedulePresets(Date.parse('2026-12-30T10:00-08:00')).find(
    ({ label }) => label === 'Tomorrow',
  );
  await taskActions.setSchedule('rent', chosen!.time);
  // Berlin is nine hours ahead in winter: a moment after 15:00 on the 31st in California is
  // already 1 January there. A day read from such a moment would come out wrong.
  vi.stubEnv('TZ', 'Europe/Berlin');
  // `Object` hands back the same request, typed loosely enough to take the field out.
  const { scheduledAt } = Object(main.sent('tasks.run')[0]);
  expect(formatDueDayLabel(parseDueTime(scheduledAt)!, Date.parse('2026-12-30T12:00Z'))).toBe('Dec 31st');
});

test('a follow-up that is put off to another day runs in the afternoon, not at midnight', async () => {
  const main = installMainProcess();
  const followUp = {
    id: 'ask',
    taskId: 'rent',
    status: 'scheduled',
    runAt: new Date().toISOString(),
  } as const;
  // The chip takes a list, and a single scheduled entry is enough to offer the edit button.
  const continuations = [{ ...followUp, instruction: '', agentMessage: null, failureMessage: null }];
  const { user } = render(<TaskContinuationChip continuations={continuations} />);
  await user.click(screen.getByRole('button', { name: /^Edit scheduled continuation/ }));
  await user.click(screen.getByRole('button', { name: 'Tomorrow' }));
  const { runAt } = Object(main.sent('scheduledDispatches.update')[0]);
  // `getHours` reads local time, and only the hour is compared, so the test holds on whatever day
  // it runs.
  expect(new Date(runAt).getHours()).toBe(17);
});
