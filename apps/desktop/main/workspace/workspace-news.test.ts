/*
 * Drives the news service with sessions and tasks from the shared task fixture and compares what
 * list() returns per workspace. A test arranges chats, drafts or failed follow-ups, calls
 * refresh() and reads the counts. Drafts come from a plain record that a test may edit, and such
 * an edit shows only after the next refresh(). Session updates reach the service through events,
 * without a refresh.
 */
import { ensureBackendWorkspacesLocal } from '@ostral/shared/config/workspace-sync';
import { dataOf } from '@ostral/testkit/response-data';
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect, test, vi } from 'vitest';
import { archiveSession } from '../sessions/metadata/flag-and-archive';
import { setSessionHidden } from '../sessions/metadata/session-settings';
import { listFailedFollowUps, listOpenTasks } from '../tasks/list-tasks';
import { fromWindow, startTasks } from '../tasks/tasks.fixture';
import { WorkspaceNewsService } from './workspace-news';

async function startNews() {
  const app = await startTasks();
  const { context } = app.manager;
  // The stubbed listDrafters reads this record at call time, so a test can fill it after the
  // service is built. A workspace without an entry has no drafts.
  const drafters: Record<string, (string | null)[]> = {};
  app.manager.connect({
    actionCardService: { listDrafters: async (id: string) => drafters[id] ?? [] } as never,
  });
  const onChanged = vi.fn();
  const service = new WorkspaceNewsService({
    context,
    listOpenTasks: (workspaceId) => listOpenTasks(app.taskApi, workspaceId),
    listFailedFollowUps: (workspaceId) => listFailedFollowUps(app.taskApi, workspaceId),
    onChanged,
  });
  return { app, context, workspaceId: app.workspaceId, drafters, onChanged, service };
}

test('each chat that waits or is unread counts once in its workspace, and the runs of an automation as one', async () => {
  const { app, context, workspaceId, drafters, onChanged, service } = await startNews();
  // Both must be known here: refresh() reads facts just for the workspaces in the configuration,
  // and list() filters out the others.
  ensureBackendWorkspacesLocal([
    { id: workspaceId, name: 'Work' },
    { id: 'home', name: 'Home' },
  ]);
  const chat = await app.create({ name: 'Unread' });
  const runs = [await app.create({ hidden: true }), await app.create({ hidden: true })] as const;
  // The two runs share an automationId and differ in runId, so they fall into one row: one chat
  // plus one automation makes unread 2. Being triggered is also what lets these hidden sessions
  // count as unread.
  for (const [index, run] of runs.entries()) run.triggeredBy = { automationId: 'a', runId: `${index}` };
  for (const session of [chat, ...runs]) session.hasUnread = true;
  await service.refresh();
  expect(service.list()).toEqual([{ workspaceId, waiting: 0, unread: 2 }]);

  // Waiting wins over unread for the same row, so the counts turn from 0 and 2 into 2 and 0. The
  // id 'deleted' belongs to no session and therefore lands in the heartbeat row of 'home'.
  drafters[workspaceId] = [chat.id, ...runs.map(({ id }) => id)];
  drafters.home = ['deleted'];
  await service.refresh();
  expect(service.list()).toEqual([
    { workspaceId, waiting: 2, unread: 0 },
    { workspaceId: 'home', waiting: 1, unread: 0 },
  ]);

  // Earlier refreshes already called onChanged. Setting isArchived directly emits nothing; the
  // count drops from 2 to 1 through the setSessionHidden call, and repeating that call leaves the
  // counts equal, so no second notification follows.
  onChanged.mockClear();
  chat.isArchived = true;
  for (const _ of [1, 2]) setSessionHidden(context, chat.id, false);
  expect(service.list()[0]).toEqual({ workspaceId, waiting: 1, unread: 0 });
  expect(onChanged).toHaveBeenCalledOnce();
});

test('the question of a task counts until the task is finished, and again once it is back', async () => {
  const { app, workspaceId, drafters, service } = await startNews();
  const { id } = await app.addTask('Book the venue');
  app.model.script(
    toolUse('mcp__tasks__request_current_task_input_from_user', { message: 'Which city?' }),
    'I need a city.',
  );
  await app.run({ action: 'start', id });
  await app.settled(1);
  const waiting = [{ workspaceId, waiting: 1, unread: 0 }];
  // The steps build on each other: 'restore' has something to bring back only because 'complete'
  // ran before it.
  for (const [action, expected] of [
    ['update', waiting],
    ['complete', []],
    ['restore', waiting],
  ] as const) {
    await app.run({ action, id });
    await service.refresh();
    expect(service.list()).toEqual(expected);
  }
  // A draft stays to be sent or dismissed, also where the task was finished from its chat, which is archived by that.
  await app.run({ action: 'complete', id });
  // Every chat gets a draft. The service asks whether the task waits before it looks at
  // isArchived, so archiving does not remove this mark.
  drafters[workspaceId] = app.manager.getSessions().map((chat) => chat.id);
  await archiveSession(app.manager.context, drafters[workspaceId]?.[0] ?? '');
  await service.refresh();
  expect(service.list()).toEqual(waiting);
});

test('a task whose follow-up did not run counts, with a chat or without one', async () => {
  const { app, workspaceId, service } = await startNews();
  for (const title of ['Ask Bo', 'Pay rent']) {
    const { id: taskId } = await app.addTask(title);
    const followUp = { workspaceId, taskId, instruction: title, runAt: '2027-01-04T09:00:00Z' };
    const { id } = dataOf(await app.resources.scheduledDispatches.create(fromWindow(followUp)));
    await app.taskApi.markScheduledDispatchFailed(id, 'Lost');
    // 'Ask Bo' stays without a chat and is counted from the open tasks, while 'Pay rent' is
    // counted through its session. Passing the session id on restore ties the two together;
    // otherwise that task would add a row of its own and the total would be 3.
    if (title === 'Ask Bo') continue;
    const session = await app.create({ todoTaskId: taskId, hidden: true });
    await app.run({ action: 'restore', id: taskId, status: 'in_progress', sessionId: session.id });
  }
  await service.refresh();
  expect(service.list()).toEqual([{ workspaceId, waiting: 2, unread: 0 }]);
});
