/*
 * Exercises the task resources through their handlers against a local backend that `startTasks`
 * sets up for each test. `fromWindow` wraps the params as a request from a window, and `dataOf`
 * unwraps a successful response. Some tests write filler rows straight to the backend's store,
 * where only their number matters.
 */
import { createProject } from '@ostral/local-backend/tasks/project-store';
import { createTask } from '@ostral/local-backend/tasks/task-store';
import { dataOf } from '@ostral/testkit/response-data';
import { expect, test, vi } from 'vitest';
import { fromWindow, startTasks } from '../tasks.fixture';

test('lists every page, open tasks first, and filters by the instant rather than its spelling', async () => {
  const app = await startTasks();
  const { workspaceId } = app;
  // With the two tasks below this makes 250, which is five full pages of 50 for `listTasks`. Only
  // a sixth, empty page tells it that it has reached the end.
  for (let count = 0; count < 248; count++)
    createTask(app.backend.context.db, { workspaceId, title: 'Filler' });
  // This is 2030-01-01T23:00:00Z written with a +02:00 offset. Compared as text it would fall on
  // the wrong day.
  const dated = await app.addTask('Dated', { scheduledAt: '2030-01-02T01:00:00+02:00' });
  const finished = await app.addTask('Finished');
  await app.run({ action: 'complete', id: finished.id });

  const tasks = await app.listTasks();
  expect([tasks.length, tasks[0]?.id, tasks.at(-1)?.id]).toEqual([250, dated.id, finished.id]);
  expect(dataOf(await app.resources.taskListItems.list(fromWindow({ workspaceId })))).toHaveLength(250);
  // The lower bound includes its own instant and the upper bound excludes it, so the same moment
  // finds the task here and not in the next check.
  expect(await app.listTasks({ scheduledAtFrom: '2030-01-01T23:00:00Z' })).toEqual([dated]);
  expect(await app.listTasks({ scheduledAtBefore: '2030-01-01T23:00:00Z' })).toEqual([]);

  // Offset 100 is the third page. Its failure must fail the whole listing, although two pages were
  // read by then.
  app.failOnce(/offset=100/);
  expect(await app.resources.tasks.list(fromWindow())).toMatchObject({
    error: { category: 'provider_unavailable', message: 'tasks list failed: 500' },
  });
});

test('lists a project also where a hundred came before it', async () => {
  const { backend, resources, workspaceId } = await startTasks();
  for (let count = 0; count < 100; count++)
    createProject(backend.context.db, workspaceId, { name: `Client ${count}` });
  const project = dataOf(await resources.projects.create(fromWindow({ input: { name: 'The newest' } })));
  expect(dataOf(await resources.projects.list(fromWindow()))).toContainEqual(project);
});

test('an archived project keeps its name and its tasks, and takes no new ones', async () => {
  const { resources, addTask, run, listTasks } = await startTasks();
  const { id: projectId } = dataOf(await resources.projects.create(fromWindow({ input: { name: ' Été ' } })));
  const inside = await addTask('Inside', { projectId });
  await resources.projects.update(fromWindow({ projectId, command: { type: 'archive' } }));

  // The archived project still holds its name, and the comparison ignores the outer spaces and the
  // case, for accented letters too.
  expect((await resources.projects.create(fromWindow({ input: { name: 'ÉTÉ' } }))).ok).toBe(false);
  await expect(addTask('Late', { projectId })).rejects.toThrow('409');
  // Sending the project a task is already in is no move, so the update passes even though the
  // project is archived.
  expect((await run({ action: 'update', id: inside.id, title: 'Renamed', projectId })).ok).toBe(true);
  expect(await listTasks()).toMatchObject([{ title: 'Renamed', projectId }]);
  expect(dataOf(await resources.projects.list(fromWindow()))).toMatchObject([
    { name: 'Été', archived: true, taskCount: 1 },
  ]);
});

test('a new task whose project nobody chose goes to "My tasks" while that is there', async () => {
  const { resources, addTask, toolsFor, workspaceId } = await startTasks();
  const { id: projectId } = dataOf(
    await resources.projects.create(fromWindow({ input: { name: 'My tasks' } })),
  );
  // Here `projectId` is left out, which counts as nobody having chosen. The explicit null in the
  // next check is a choice and keeps the task out of every project.
  expect(await addTask('Typed')).toMatchObject({ projectId });
  expect(await addTask('For the inbox', { projectId: null })).toMatchObject({ projectId: null });
  const tools = await toolsFor({ kind: 'standalone', workspaceId, sessionId: 'chat' });
  // For the agent's tool a null `project_id` is not such a choice, so the task still lands in "My
  // tasks".
  const { text } = await tools.call('create_task', { title: 'Noted in a chat', project_id: null });
  expect(JSON.parse(text).item).toMatchObject({ projectId });

  await resources.projects.update(fromWindow({ projectId, command: { type: 'archive' } }));
  // With the project archived the default no longer applies, and the task is created without a
  // project instead of being refused.
  expect(await addTask('Late')).toMatchObject({ projectId: null });
});

test('a deleted label leaves its tasks, and an unknown one changes nothing', async () => {
  const { resources, addTask, run, listTasks, invalidated } = await startTasks();
  // The slash in 'z/1' makes the deletion below also check that such an id reaches the backend
  // whole.
  for (const id of ['z/1', 'a']) await resources.taskLabels.create(fromWindow({ input: { id, name: id } }));
  const { id } = await addTask('Labelled', { labelIds: ['z/1', 'a'] });
  expect((await run({ action: 'update', id, labelIds: ['unknown'] })).ok).toBe(false);
  // Both labels are still there, in the order given: the refused update did not clear or replace
  // them.
  expect(await listTasks({ labelId: 'a' })).toMatchObject([{ labelIds: ['z/1', 'a'] }]);

  await resources.taskLabels.delete(fromWindow({ labelId: 'z/1' }));
  // The order is fixed by the handler, which broadcasts the labels first and then the tasks that
  // carried them.
  expect(invalidated.slice(-2)).toEqual(['taskLabels', 'tasks']);
  expect(await listTasks()).toMatchObject([{ labelIds: ['a'] }]);
});

test('review items are listed newest first until they are dismissed', async () => {
  const { resources, workspaceId } = await startTasks();
  const run = (command: object) => resources.reviewItems.run(fromWindow({ workspaceId, ...command }));
  const list = async () => dataOf(await resources.reviewItems.list(fromWindow({ workspaceId })));
  for (const title of ['One', 'Two', 'Three']) await run({ action: 'create', title, body: 'Details' });
  // Newest first puts "Three" and "Two" at the front, so "One" is what remains after both ways of
  // dismissing.
  const [three, two] = await list();
  await run({ action: 'dismiss', id: three?.id });
  await run({ action: 'dismiss-bulk', ids: [two?.id] });
  expect(await list()).toMatchObject([{ title: 'One' }]);
  // With "One" this makes 201 items, so a listing or a bulk dismissal that stopped at 200 would
  // fail the checks below.
  for (let count = 1; count <= 200; count++) await run({ action: 'create', title: 'More', body: 'Details' });
  const all = await list();
  expect(all).toHaveLength(201);
  await run({ action: 'dismiss-bulk', ids: all.map(({ id }) => id) });
  expect(await list()).toEqual([]);
});

test('pending follow-ups are listed from the next one on, and failed ones from the last until the user lets them be', async () => {
  const { resources, taskApi, addTask, workspaceId } = await startTasks();
  const { id: taskId } = await addTask('Chase the invoice');
  const add = async (year: number) => {
    const input = { workspaceId, taskId, instruction: String(year), runAt: `${year}-01-01T00:00:00Z` };
    return dataOf(await resources.scheduledDispatches.create(fromWindow(input))).id;
  };
  // Each dispatch is created first and then marked failed, since marking needs its id.
  for (const year of [2031, 2032]) await taskApi.markScheduledDispatchFailed(await add(year), 'Offline');
  // Added in reverse, so the expected 2033 before 2034 can only come from sorting by run time, not
  // by creation.
  for (const year of [2034, 2033]) await add(year);
  const list = async (filter?: object) =>
    dataOf(await resources.scheduledDispatches.list(fromWindow({ workspaceId, ...filter })));
  expect((await list()).map(({ instruction }) => instruction)).toEqual(['2033', '2034']);
  const failed = await list({ status: 'failed' });
  expect(failed.map(({ instruction }) => instruction)).toEqual(['2032', '2031']);
  // Cancelling also works on a dispatch that has already failed, and takes it off the failed list.
  await resources.scheduledDispatches.run(fromWindow({ action: 'cancel', id: failed[0]?.id }));
  expect(await list({ status: 'failed' })).toEqual([failed[1]]);
});

test('with the gate off, lists are empty and changes are refused', async () => {
  const { resources, addTask, workspaceId } = await startTasks();
  await addTask('Hidden');
  // Set after the handlers were built and the task was added: the gate is read at each call, so
  // the existing handlers follow it at once.
  vi.stubEnv('OSTRAL_TASKS_ALPHA', '');
  // Everything except `list` is treated as a change, so a resource or operation added to the
  // registry is covered without touching this test.
  for (const [name, { list, ...changes }] of Object.entries(resources)) {
    const empty = name === 'taskSweepSummary' ? null : [];
    expect(await list(fromWindow({ workspaceId })), name).toEqual({ ok: true, data: empty });
    // The request carries no params that would pass validation, so the disabled message also
    // proves that the gate comes first.
    for (const change of Object.values(changes))
      expect(await change(fromWindow()), name).toMatchObject({
        error: { message: 'Tasks alpha is disabled' },
      });
  }
});

test('a backend that cannot be reached is explained', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Pay rent');
  // Stopped only after the task exists, so the error comes from the lost connection and not from
  // an unknown id.
  await app.backend.stop();
  expect(await app.run({ action: 'complete', id })).toMatchObject({
    error: { message: expect.stringContaining('could not be reached') },
  });
});
