/*
 * Exercises the task tools end to end against an app started by the fixture. Agents act through
 * tool sets made for the three kinds of context, while the user acts through window resources and
 * app actions on the same data. The tests cover which tools a role gets, how lists page and show
 * times, the limit on follow-ups, and the refusal to overwrite what the user has changed unseen.
 */
import { randomUUID } from 'node:crypto';
import { KnownRecords } from '@ostral/shared/session-tools/known-records';
import { dataOf } from '@ostral/testkit/response-data';
import { beforeEach, expect, test, vi } from 'vitest';
import { fromWindow, startTasks } from '../tasks.fixture';

/** The agent is told each time by the clock of the computer. */
beforeEach(() => void vi.stubEnv('TZ', 'UTC'));

/**
 * Far in the future, so that a scheduled follow-up does not come due while a test runs.
 */
const FOLLOW_UP = { instruction: 'Check', run_at: '2099-01-01T09:00:00Z' };

/**
 * The standalone and the attached tools share one session, the one created for the task "Own". The
 * heartbeat has only its own id.
 */
async function startContexts() {
  const app = await startTasks();
  const { workspaceId } = app;
  const { id: taskId } = await app.addTask('Own');
  const { id: sessionId } = await app.create({ todoTaskId: taskId });
  return {
    app,
    heartbeat: await app.toolsFor({ kind: 'heartbeat', workspaceId, heartbeatSessionId: 'beat' }),
    standalone: await app.toolsFor({ kind: 'standalone', workspaceId, sessionId }),
    attached: await app.toolsFor({ kind: 'taskAttached', workspaceId, sessionId, taskId }),
  };
}

test('each context has the tools of its role', async () => {
  const { heartbeat, standalone, attached } = await startContexts();
  const [sweep, chat, task] = [
    await heartbeat.toolNames(),
    await standalone.toolNames(),
    await attached.toolNames(),
  ];
  // A tool added for all roles changes all three numbers, and one added for a single role changes
  // only its own.
  expect([sweep.length, chat.length, task.length]).toEqual([12, 12, 18]);
  expect(sweep).not.toContain('create_project');
  expect(task).not.toContain('create_task');
  // The random id belongs to no project, so the expected text also shows that missing fields are
  // reported ahead of an unknown project.
  expect(await standalone.call('update_project', { project_id: randomUUID() })).toEqual({
    text: 'Provide name, icon, or both.',
    isError: true,
  });
  await standalone.call('create_project', { name: 'Launch' });
  // "Launch" and "launch" count as the same name.
  expect((await standalone.call('create_project', { name: 'launch' })).text).toContain('already exists');
});

test('a sweep writes a suggestion, a review item and its brief', async () => {
  const { app, heartbeat } = await startContexts();
  const suggestion = { title: 'Answer Bo', rationale: 'Bo waits' };
  // Refused because a heartbeat must name its source. The next call differs only by the source_id.
  expect((await heartbeat.call('create_task', suggestion)).isError).toBe(true);
  await heartbeat.call('create_task', { ...suggestion, source_id: randomUUID() });
  await heartbeat.call('create_review_item', { title: 'The build is green', body: 'Since noon.' });
  await heartbeat.call('update_sweep_summary', {
    summary: ' Quiet. ',
    created_count: 1,
    scanned_apps: [' Mail', 'Mail'],
  });

  const inWorkspace = fromWindow({ workspaceId: app.workspaceId });
  // updatedAt can be expected to end in Z only because the time zone is stubbed to UTC.
  expect(JSON.parse((await heartbeat.call('list_tasks', { status: 'suggested' })).text)).toMatchObject({
    items: [{ ...suggestion, origin: 'heartbeat', updatedAt: expect.stringMatching(/^2.*Z$/) }],
    projects: [],
  });
  expect(dataOf(await app.resources.reviewItems.list(inWorkspace))).toHaveLength(1);
  // The padded summary comes back trimmed, " Mail" and "Mail" merge into one app, and the omitted
  // dismissed count reads as 0.
  expect(dataOf(await app.resources.taskSweepSummary.list(inWorkspace))).toMatchObject({
    summary: 'Quiet.',
    counts: { created: 1, dismissed: 0 },
    scannedApps: ['Mail'],
  });
});

// The date filter matches all three tasks added below, as 2030 is after 2020. Paging is thus tried
// both with and without a filter on the same tasks.
test.each([{}, { scheduledAtFrom: '2020-01-01T00:00:00Z' }])(
  'a list that may go on says so, and does with %j',
  async (filters) => {
    const { app, standalone } = await startContexts();
    const titles = ['One', 'Two', 'Three'];
    for (const title of titles) await app.addTask(title, { scheduledAt: '2030-01-01T00:00:00Z' });
    const list = async (page: object) =>
      JSON.parse((await standalone.call('list_tasks', { ...filters, ...page })).text);
    const { note, items } = await list({ limit: 2 });
    // Two tasks fill the limit of 2, so the note names offset 0 + 2 = 2. The second page holds
    // fewer than 50 tasks and carries no note.
    expect(note).toContain('offset 2');
    const rest = await list({ limit: 50, offset: 2 });
    expect(rest.note).toBeUndefined();
    // Neither the order nor further tasks matter here: without a filter, "Own" may be listed too.
    expect([...items, ...rest.items].map(({ title }) => title)).toEqual(expect.arrayContaining(titles));
  },
);

test('the agent finds what is due on a day on that day, too, once the user has travelled, and takes no task for changed', async () => {
  const { app, standalone } = await startContexts();
  // London is at UTC+0 in February, so the time below is the last millisecond of 3 February there.
  vi.stubEnv('TZ', 'Europe/London');
  await app.addTask('Pay the rent', { scheduledAt: '2027-02-03T23:59:59.999Z' });
  const list = async (day?: number) => {
    // Day 3 gives the range from 3 to 4 February, both at midnight in Paris time. Without a day
    // both bounds stay undefined and nothing is filtered.
    const [scheduledAtFrom, scheduledAtBefore] = [day, day && day + 1].map(
      (start) => start && `2027-02-0${start}T00:00:00+01:00`,
    );
    return (await standalone.call('list_tasks', { scheduledAtFrom, scheduledAtBefore })).text;
  };
  const before = await list();
  vi.stubEnv('TZ', 'Europe/Paris');
  const there = await list(3);
  // The task keeps its day and clock time, not its instant. The same instant would read
  // 00:59:59.999 on 4 February in Paris, and the task would then turn up in the list for day 4.
  expect(JSON.parse(there).items).toMatchObject([{ scheduledAt: '2027-02-03T23:59:59.999+01:00' }]);
  expect(JSON.parse(await list(4)).items).toEqual([]);
  for (const answer of [before, there]) {
    // New records for each answer, so that each is judged alone: one was given under London time,
    // the other under Paris time, and neither may make the untouched task look changed.
    const known = new KnownRecords();
    known.recall(answer);
    expect(known.findNews(await app.tasksService.readKnown(app.workspaceId, known))).toEqual([]);
  }
});

test('a fourth follow-up is answered with the three that are pending, until one is canceled', async () => {
  const { heartbeat, attached } = await startContexts();
  const schedule = async (tools = attached, name = 'schedule_current_task_follow_up', task = {}) =>
    JSON.parse((await tools.call(name, { ...FOLLOW_UP, ...task })).text);
  const { item: own } = await schedule();
  const scheduleOther = () => schedule(heartbeat, 'schedule_task_follow_up', { task_id: own.taskId });
  // Made one after another, since the refusal is expected to list them in this order. Two come
  // from the heartbeat, which shows that the limit counts a task's follow-ups whichever agent
  // scheduled them.
  const pending = [own, (await scheduleOther()).item, (await scheduleOther()).item];
  expect(await schedule()).toMatchObject({
    type: 'scheduled_dispatch_limit_reached',
    maxPending: 3,
    existing: pending,
  });
  // Canceling one of the three leaves two pending, so the next request fits again.
  await attached.call('cancel_current_task_follow_up', { id: pending[2].id });
  expect(await schedule()).toMatchObject({ type: 'scheduled_dispatch' });
});

test('an agent changes only what it has seen as the user has left it', async () => {
  const { app, heartbeat, standalone } = await startContexts();
  const answerOf = async (tools: typeof standalone, name: string, args: object) =>
    JSON.parse((await tools.call(name, { ...args })).text).item;
  const { id } = await answerOf(standalone, 'create_task', { title: 'Hall' });
  const project = await answerOf(standalone, 'create_project', { name: 'Wedding' });
  const schedule = () => answerOf(heartbeat, 'schedule_task_follow_up', { ...FOLLOW_UP, task_id: id });
  // Two are needed because one is canceled below and the other updated.
  const [followUp, other] = [await schedule(), await schedule()];
  const label = dataOf(await app.resources.taskLabels.create(fromWindow({ input: { name: 'Urgent' } })));

  // From here the user changes the task, the project and both follow-ups, after the agents last
  // saw them.
  await app.run({ action: 'update', id, title: 'Garden', labelIds: [label.id] });
  await app.resources.projects.update(
    fromWindow({ projectId: project.id, command: { type: 'rename', name: 'Anna & Ben' } }),
  );
  const runAt = '2099-01-05T09:00:00.000Z';
  for (const each of [followUp, other])
    await app.resources.scheduledDispatches.update(fromWindow({ id: each.id, runAt }));

  // Each row holds the tools, the tool's name, its arguments and what the refusal must show of the
  // current state. The order matters: the last row expects "Hall in May", the title that the first
  // row's repeated call has set.
  const changes: [typeof standalone, string, object, string][] = [
    [standalone, 'update_task', { id, title: 'Hall in May', label_ids: [] }, `Garden.*${label.id}`],
    [standalone, 'update_project', { project_id: project.id, name: 'The wedding' }, 'Anna & Ben'],
    [heartbeat, 'cancel_task_follow_up', { id: followUp.id }, runAt],
    [heartbeat, 'update_task_follow_up', { ...FOLLOW_UP, id: other.id }, runAt],
    [heartbeat, 'dismiss_task', { id }, 'Hall in May'],
  ];
  for (const [tools, name, args, own] of changes) {
    // The first call changes nothing and shows the agent the present state. Having seen that, the
    // agent may repeat the very same call, and it goes through.
    expect(await tools.call(name, { ...args })).toEqual({
      text: expect.stringMatching(new RegExp(`^Nothing was changed yet.*${own}`)),
      isError: true,
    });
    expect(await tools.call(name, { ...args })).toMatchObject({ isError: false });
  }
});

test("the tools of the current task cannot reach another task's follow-ups", async () => {
  const { app, heartbeat, attached } = await startContexts();
  const other = { ...FOLLOW_UP, task_id: (await app.addTask('Other')).id };
  const { item } = JSON.parse((await heartbeat.call('schedule_task_follow_up', other)).text);

  // The argument is refused by name rather than silently dropped, so the agent cannot believe that
  // it scheduled something for the other task.
  expect(await attached.call('schedule_current_task_follow_up', other)).toEqual({
    text: 'schedule_current_task_follow_up is bound to the current task and does not accept task_id.',
    isError: true,
  });
  for (const name of ['update_current_task_follow_up', 'cancel_current_task_follow_up'])
    expect((await attached.call(name, { id: item.id, instruction: 'Mine now' })).isError).toBe(true);
  const inWorkspace = fromWindow({ workspaceId: app.workspaceId });
  // Equal to the item as first scheduled, so neither refused call left a trace on it.
  expect(dataOf(await app.resources.scheduledDispatches.list(inWorkspace))).toEqual([item]);
});

test('a browser action is requested without a browser, updated, and stale once deleted', async () => {
  const { attached } = await startContexts();
  const request = (args?: object) =>
    attached.call('request_current_task_browser_action_from_user', { reason: 'Sign in', ...args });
  const { request_id } = JSON.parse((await request()).text);
  // The id stays the same on an update, so the agent can go on using the one it was first given.
  expect(JSON.parse((await request({ request_id })).text)).toMatchObject({ request_id, status: 'updated' });
  await attached.call('delete_current_task_browser_action_request', { request_id });
  // An id that was deleted is refused; it does not quietly create a new request.
  expect(await request({ request_id })).toMatchObject({
    isError: true,
    text: expect.stringContaining('stale'),
  });
});
