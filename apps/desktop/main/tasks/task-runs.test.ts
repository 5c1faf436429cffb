/*
 * Drives tasks from creation to finish against a started app whose model replies from a script,
 * and checks what ends up on the task, in its chat and in the requests the model received. A test
 * first queues the model's replies, then acts as a window through app.run or as an agent through
 * toolsFor. Agents work in the background, so a test waits with settled or eventually before it
 * reads the outcome. Follow-ups and ended waits run just when a test calls their tick, which lets
 * it change tasks, keys or defaults between falling due and running.
 */
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import { timeForAgent } from '@ostral/core/text/time-for-agent';
import {
  getAllDraftFiles,
  readDraftFile,
  setDraftFiles,
  writeDraftFile,
} from '@ostral/shared/config/draft-files';
import { getAllSessionDrafts, setSessionDraft } from '@ostral/shared/config/drafts';
import { setDefaultLlmConnection } from '@ostral/shared/config/llm-connections';
import { KnownRecords } from '@ostral/shared/session-tools/known-records';
import { loadWorkspaceConfig, saveWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { dataOf } from '@ostral/testkit/response-data';
import { lastToolResults, SCRIPTED_API_KEY, stall, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test, vi } from 'vitest';
import type { TasksServerContext } from '../session-runtime/ports';
import { addConnection } from '../session-runtime/runtime.fixture';
import { archiveSession } from '../sessions/metadata/flag-and-archive';
import { refuseRequest } from '../sessions/prompts/answer-prompts';
import { handleSessionCommand } from '../sessions/rpc/session-commands';
import { eventually, transcriptOf } from '../sessions/session-manager.fixture';
import { setUpWindows } from '../window/windows.fixture';
import { WorkspaceTransitionCoordinator } from '../workspace/workspace-transitions';
import { createWorkspacesResource } from '../workspace/workspaces-resource';
import { fromWindow, startTasks } from './tasks.fixture';

/**
 * Long gone by, so whatever is scheduled for it is due at the very next tick. The offset makes it
 * 07:00 UTC, and a test below checks that the agent is told this time in the form of timeForAgent.
 */
const PAST = '2020-01-01T09:00:00+02:00';

type Tasks = Awaited<ReturnType<typeof startTasks>>;

/**
 * Creates the follow-up through the resource, as a window would. It is due at once but nothing
 * runs yet: the caller still has to call runScheduledDispatchTick, and may change the task before
 * that.
 */
async function addDueFollowUp(
  { resources, workspaceId }: Tasks,
  taskId: string,
  instruction = 'Check the inbox',
) {
  return dataOf(
    await resources.scheduledDispatches.create(fromWindow({ workspaceId, taskId, instruction, runAt: PAST })),
  );
}

/** For an answer to a mail that was sent from the chat. */
function addEndedWait({ backend, workspaceId }: Tasks, sessionId: string, id = 'card'): void {
  // The rows go straight into the backend's database, so no mail has to be sent. A caller that
  // adds several waits passes an id for each, as the default would repeat.
  const { db } = backend.context;
  db.run(
    "INSERT INTO action_cards (id, workspace_id, session_id, kind, status, created_at) VALUES (?, ?, ?, 'gmail', 'executed', '')",
    id,
    workspaceId,
    sessionId,
  );
  // ?1 is bound once and used twice, so the watch and its card share one id. The expiry '2020' has
  // passed while the state is still 'armed', which together make the wait one that ran out and was
  // not yet dealt with.
  db.run(
    "INSERT INTO reply_watches (id, card_id, thread_id, expires_at, state) VALUES (?1, ?1, 'thread', '2020', 'armed')",
    id,
  );
}

async function followUpsOf({ taskApi, workspaceId }: Tasks) {
  const answer = await taskApi.listScheduledDispatches(workspaceId, { limit: 200 });
  // An answer without data reads as no follow-ups, so an expectation with rows then fails on the
  // length of the list. The tests compare by position and count on the order of creation.
  return answer.kind === 'data' ? answer.data : [];
}

test('a typed todo waits, a double start runs one agent, and a reply lands in the description', async () => {
  const app = await startTasks();
  const task = await app.addTask('Book the venue', { description: 'Near the station.' });
  expect(task).toMatchObject({ status: 'todo', sessionId: null });

  // The first two replies belong to one run: the model asks its question, gets the tool's result
  // back in a second request, and closes with 'Asked.'. 'Noted.' is left for the user's reply
  // further down.
  app.model.script(
    toolUse('mcp__tasks__request_current_task_input_from_user', { message: 'Which day?' }),
    'Asked.',
    'Noted.',
  );
  const start = () => app.run({ action: 'start', id: task.id });
  // Both calls go out before either has an answer. They have the same intent and no instruction,
  // so the runner hands the second the promise of the first, and the two answers are equal.
  const [first, second] = await Promise.all([start(), start()]);
  expect(second).toEqual(first);
  await app.settled(1);

  const [session, ...others] = app.manager.context.sessions.list();
  expect(others).toEqual([]);
  expect(session).toMatchObject({ todoTaskId: task.id, hidden: true });
  const begun = JSON.stringify(app.model.turns[0]?.body.messages);
  expect(begun).toContain('Near the station.');
  expect(begun).toContain(timeForAgent(task.createdAt));
  expect(lastToolResults(app.model.turns[1]!)[0]).toContain('"status":"created"');

  await app.turn(session!, 'Friday,\n\nplease');
  // The agent can close what the user has answered in their own words.
  const [question] = session!.pendingUserActionRequests;
  // A function, since it has to look at the latest request each time. It takes just the last
  // message, so a match shows what was told in this turn and not what an earlier one had left in
  // the history.
  const told = () => JSON.stringify(app.model.turns.at(-1)?.body.messages.at(-1));
  expect(told()).toContain(question?.requestId);
  // The reply was typed over several lines but is kept as one list item: 'Friday,\n\nplease'
  // becomes 'Friday, please'. The user's own description stays in front of the marked block that
  // holds such updates.
  expect(await app.taskOf(task.id)).toMatchObject({
    status: 'in_progress',
    sessionId: session?.id,
    description: expect.stringMatching(
      /^Near the station\.\n\n<!--.*\n## User updates\n\n- [^\n]*\]: Friday, please\n<!--/,
    ),
  });

  // The agent has read the task as it was at the start.
  const tools = await app.toolsFor({ kind: 'standalone', workspaceId: app.workspaceId, sessionId: 'other' });
  // An agent of another chat rewrites the description. This replaces the text in front of the
  // marked block and must leave the block itself, or the user's answer would be lost to later
  // runs.
  await tools.call('update_task', { id: task.id, description: 'By the river.' });
  expect(await app.taskOf(task.id)).toMatchObject({
    description: expect.stringMatching(/^By the river\.\n\n<!--.*\]: Friday, please\n<!--/s),
  });

  // Closes the one open question, so that the next turn can tell the agent that none is left.
  await refuseRequest(app.manager.context, session!.id, question!.requestId);
  // Months count from zero, so this is March 13 at 17:00 local time. It is stored in UTC and has
  // to come back as 'Mar 13, 2099, 5:00' in what the agent is told.
  const scheduledAt = new Date(2099, 2, 13, 17).toISOString();
  const project = dataOf(await app.resources.projects.create(fromWindow({ input: { name: 'Anna & Ben' } })));
  const label = dataOf(await app.resources.taskLabels.create(fromWindow({ input: { name: 'Wedding' } })));
  const changes = { title: 'Book the hall', scheduledAt, projectId: project.id, labelIds: [label.id] };
  // Changes the title, date, project and label between two turns. The runner passes title and
  // project on to the chat as well, which is checked on the session below.
  await app.run({ action: 'update', id: task.id, ...changes });
  await app.taskApi.createScheduledDispatch({
    taskId: task.id,
    instruction: 'Ask again',
    runAt: scheduledAt,
  });
  await app.turn(session!, 'And Saturday?');
  expect(told()).toContain('None of your requests is open');
  expect(session).toMatchObject({ name: 'Book the hall', projectId: project.id });
  const deps = { sessionManager: app.manager, showItemInFolder: vi.fn() };
  // The other direction: a new name for the chat becomes the title of its task.
  await handleSessionCommand(deps, session!.id, { type: 'rename', name: 'Book the barn' });
  expect(await app.taskOf(task.id)).toMatchObject({ title: 'Book the barn' });
  // Still the old title, though the task is 'Book the barn' by now: the last request went out
  // before the rename. The text was turned into JSON, so quotes and line breaks in it appear with
  // a backslash, which the pattern has to match.
  expect(told()).toMatch(
    /"Book the hall\\", planned for Mar 13, 2099, 5:00.*"Anna & Ben\\".*"Wedding\\".*to come: [^ ]+ \(Mar 13, 2099, 5:00.* holds for its notes:\\nBy the river\./,
  );
  // Only the title has changed since the last turn. The agent hears of that, and the notes it has
  // been given already are not repeated.
  await app.turn(session!, 'Is it settled?');
  expect(told()).toContain('your task is now');
  expect(told()).not.toContain('By the river.');
});

test('a task that was too long for its title keeps its whole text when an agent describes it anew', async () => {
  const app = await startTasks();
  // Comes to 257 characters: 6 for 'Menu: ', 20 times 12, and 11 at the end. The title below takes
  // the first 160, so the full text exists in the description alone.
  const typed = `Menu: ${'four vegan, '.repeat(20)}and no nuts`;
  const task = await app.addTask(typed.slice(0, 160).trimEnd(), { description: typed });
  const tools = await app.toolsFor({ kind: 'standalone', workspaceId: app.workspaceId, sessionId: 'other' });
  // Each new description takes the place of the one before, while the typed text stays on top:
  // after the second round 'Due on Friday.' is gone. The third already begins with the typed text,
  // which must not be put there twice.
  for (const news of ['Due on Friday.', 'Due on Monday.', `${typed}\n\nDue today.`]) {
    await tools.call('update_task', { id: task.id, description: news });
    const description = news.startsWith(typed) ? news : `${typed}\n\n${news}`;
    expect(await app.taskOf(task.id)).toMatchObject({ description });
  }
});

test.each(['attach', 'send'])(
  'a start whose %s fails leaves the task as it was, and no session',
  async (step) => {
    const app = await startTasks();
    const { id } = await app.addTask('Book the venue');
    // 'attach' fails the request that records the session on the task, so there is nothing to put
    // back and just the new session to delete. 'send' fails after that, when the message is sent,
    // so status and session of the task have to be reverted too. Each fails once, which lets the
    // rollback's own requests through.
    if (step === 'attach') app.failOnce(/runtime$/);
    else vi.spyOn(app.manager.context, 'ensureMessagesLoaded').mockRejectedValueOnce(new Error('Gone'));

    expect(await app.run({ action: 'start', id })).toMatchObject({ error: { category: 'internal' } });
    expect(await app.taskOf(id)).toMatchObject({ status: 'todo', sessionId: null });
    expect(app.manager.context.sessions.list()).toEqual([]);
  },
);

test('a retry needs an active task with a session, and gives it a new one', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Book the venue');
  const retry = () => app.run({ action: 'retry', id, instruction: 'Somewhere cheaper' });
  // The task has never been started, so there is no chat that a retry could replace.
  expect(await retry()).toMatchObject({
    error: { message: 'Task retry requires an existing primary session' },
  });

  const earlier = await app.create({ todoTaskId: id });
  // Links the task to a session and marks it done in one step. This gets past the first check of
  // the retry and into the second, on the status.
  await app.run({ action: 'restore', id, status: 'done', sessionId: earlier.id });
  expect(await retry()).toMatchObject({ error: { message: 'Task retry requires an active task' } });

  // Accepting a task that has a session puts it in progress, which is what a retry asks for.
  await app.run({ action: 'accept', id });
  app.model.script('Looking again.');
  expect(dataOf(await retry()).sessionId).not.toBe(earlier.id);
  await app.settled(1);
  // Nothing else would lead to it.
  expect(earlier).toMatchObject({ hidden: false, todoTaskId: undefined });
  expect(JSON.stringify(app.model.turns[0]?.body.messages)).toContain('task_contract_revision');
});

test('a rerun knows the instructions of the start, and stops the agent of the earlier chat once it has its message', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Book the venue');
  // The first agent never gets to an answer, so it is still at work when the retry comes. The
  // second reply is for the new chat.
  app.model.script(stall(), 'Looking again.');
  const first = dataOf(await app.run({ action: 'start', id, instruction: 'With a garden' }));
  // Without this wait the retry could come before the model has the first request, and the order
  // of the two scripted replies would not be certain.
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  const second = dataOf(await app.run({ action: 'retry', id }));
  // The earlier agent is stopped only after the new chat was created and has its message. A retry
  // that fails on the way therefore leaves the earlier one working.
  expect(await app.settled(1)).toMatchObject({ sessionId: first.sessionId, reason: 'interrupted' });
  expect(await app.settled(2)).toMatchObject({ sessionId: second.sessionId, reason: 'complete' });
  expect(JSON.stringify(app.model.turns[1]?.body.messages)).toContain('With a garden');
});

test('a rerun works in the folder and with the model that were chosen for the task', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Write to Berg');
  const chosen = { workingDirectory: tempDir(), model: 'claude-haiku-4-5' };
  // The folder and model are set on the session alone, not on the task. The restore then makes it
  // the session of the task, from which the retry has to take them over.
  const earlier = await app.create({ todoTaskId: id, ...chosen });
  await app.run({ action: 'restore', id, status: 'in_progress', sessionId: earlier.id });
  app.model.script('Written.');
  const { sessionId } = dataOf(await app.run({ action: 'retry', id }));
  expect(app.manager.context.sessions.get(sessionId ?? '')).toMatchObject(chosen);
  await app.settled(1);
});

test.each(['the agent', 'the user', 'a follow-up'])(
  'a task that an agent creates works in the folder and with the model of its chat when %s starts it',
  async (starter) => {
    const app = await startTasks();
    const { workspaceId } = app;
    const chosen = { workingDirectory: tempDir(), model: 'claude-haiku-4-5' };
    // Replaces the defaults as a whole and keeps the rest of the configuration.
    const setDefault = (workingDirectory: string) =>
      saveWorkspaceConfig(app.workspace.rootPath, {
        ...loadWorkspaceConfig(app.workspace.rootPath)!,
        defaults: { workingDirectory },
      });
    // Set before the chat is created, which takes its folder from the default. The model is given
    // to the chat directly.
    setDefault(chosen.workingDirectory);
    const { id: sessionId } = await app.create({ model: chosen.model });
    const tools = await app.toolsFor({ kind: 'standalone', workspaceId, sessionId });
    const isStarted = starter === 'the agent';
    const { text } = await tools.call('create_task', { title: 'Write to Berg', start_work: isStarted });
    const { id } = JSON.parse(text).item;
    // With its chat deleted, the task itself has to know the folder and the model. When the agent
    // starts the task at once, the chat is still there.
    if (!isStarted) await app.manager.deleteSession(sessionId);
    // Of the next client.
    setDefault(tempDir());
    if (starter === 'the user') await app.run({ action: 'start', id });
    if (starter === 'a follow-up') {
      await addDueFollowUp(app, id);
      await app.tasksService.runScheduledDispatchTick();
    }
    await app.settled(1);
    // Looked up by task, as the three ways to start it do not all hand back a session id here, and
    // the chat that created the task may be in the list too.
    const started = app.manager.context.sessions.list().find(({ todoTaskId }) => todoTaskId === id);
    expect(started).toMatchObject(chosen);
  },
);

test('a task that was noted on the default connection begins on the one that is the default by then', async () => {
  const app = await startTasks();
  const session = await app.create();
  app.model.script('Noted.', 'Written.');
  await app.turn(session, 'Note that down');
  const tools = await app.toolsFor({
    kind: 'standalone',
    workspaceId: app.workspaceId,
    sessionId: session.id,
  });
  const { id } = JSON.parse((await tools.call('create_task', { title: 'Write to Berg' })).text).item;
  // The default changes between the note and the start. The chat had not chosen a connection of
  // its own, so the task must not be tied to the one that was in use when it was noted.
  await addConnection('own', { baseUrl: app.model.url }, SCRIPTED_API_KEY);
  setDefaultLlmConnection('own');
  const started = dataOf(await app.run({ action: 'start', id })).sessionId ?? '';
  await app.settled(2);
  expect(app.manager.context.sessions.require(started).connectionBinding).toEqual({
    kind: 'bound',
    slug: 'own',
  });
});

test('a task begins in the folder of its chat also once the user has renamed that, and chosen it anew', async () => {
  const app = await startTasks();
  const { workspaceId, backendFetch } = app;
  const workspaceTransitions = new WorkspaceTransitionCoordinator(backendFetch, setUpWindows().contexts, {
    closeWorkspace: async () => {},
  });
  const workspaces = createWorkspacesResource({ backendFetch, workspaceTransitions });
  // Goes through the resource, as a choice in the settings does, and not straight into the
  // configuration file.
  const setDefault = (value: string) =>
    workspaces.update(fromWindow({ workspaceId, key: 'workingDirectory', value }));
  const [folder, renamed] = [tempDir(), join(tempDir(), 'Berg & Co.')];
  await setDefault(folder);
  const { id: sessionId } = await app.create();
  const tools = await app.toolsFor({ kind: 'standalone', workspaceId, sessionId });
  const { id } = JSON.parse((await tools.call('create_task', { title: 'Write to Berg' })).text).item;
  // From here on the path that the chat and the task were created with no longer exists. Choosing
  // the folder under its new name has to reach the task as well, or it would begin in a folder
  // that is gone.
  renameSync(folder, renamed);
  await setDefault(renamed);
  const started = dataOf(await app.run({ action: 'start', id })).sessionId ?? '';
  expect(app.manager.context.sessions.require(started).workingDirectory).toBe(renamed);
  await app.settled(1);
});

test('a rerun takes along what was typed for the task and never sent, also into a question', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Book the venue');
  app.model.script(
    toolUse('mcp__tasks__request_current_task_input_from_user', { message: 'Which day?' }),
    'Asked.',
    'Looking again.',
  );
  const first = dataOf(await app.run({ action: 'start', id })).sessionId ?? '';
  await app.settled(1);
  // The draft of an answer is filed under the session, the request and the question together, so
  // the id of the open request is needed to write one.
  const { requestId = '' } = app.manager.context.sessions.require(first).pendingUserActionRequests[0] ?? {};
  const list = { type: 'text', name: 'a.txt', path: 'a.txt', mimeType: 'text/plain', size: 1 } as const;
  const keptAs = await writeDraftFile('Guests');
  setDraftFiles(first, [{ ...list, keptAs }]);
  setSessionDraft(first, 'For these guests');
  setSessionDraft(answerDraftId({ sessionId: first, requestId }, { id: 'question_1' }), 'Friday');

  const second = dataOf(await app.run({ action: 'retry', id })).sessionId ?? '';
  // Deleted before anything is checked: what was handed over must not go away with the chat it
  // came from, and the kept file must stay readable.
  await app.manager.deleteSession(first);
  // The new chat does not have the old question, so the answer typed for it is added to the
  // message draft after a blank line. Nothing is left under the ids of the first session.
  expect(Object.fromEntries(getAllSessionDrafts())).toEqual({ [second]: 'For these guests\n\nFriday' });
  expect(getAllDraftFiles()).toEqual({ [second]: [{ ...list, keptAs }] });
  expect(String(await readDraftFile(keptAs))).toBe('Guests');
});

test.each(['the user', 'another agent'])('a task that %s dismisses stops its agent', async (who) => {
  const app = await startTasks();
  const { workspaceId } = app;
  const { id } = await app.addTask('Book the venue');
  app.model.script(stall());
  const sessionId = dataOf(await app.run({ action: 'start', id })).sessionId ?? '';
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  async function dismissFrom(context: TasksServerContext): Promise<void> {
    const tools = await app.toolsFor(context);
    await tools.call('list_tasks', {});
    await tools.call('dismiss_task', { id });
  }

  // The agent of the task dismisses it from within its own chat. That must not interrupt the very
  // turn that is making the call, so the session is still running afterwards.
  await dismissFrom({ kind: 'taskAttached', workspaceId, sessionId, taskId: id });
  expect(app.manager.context.sessions.require(sessionId).sessionState).toBe('running');
  if (who === 'the user') await app.run({ action: 'dismiss', id });
  else await dismissFrom({ kind: 'standalone', workspaceId, sessionId: 'other' });
  expect(await app.settled(1)).toMatchObject({ sessionId, reason: 'interrupted' });
});

test("an undo sets a stopped task to work again, and another agent's completion stops it unless the user watches", async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Book the venue');
  // One reply that does not end for the start, and one for the work that the undo sets going
  // again.
  app.model.script(stall(), stall());
  const sessionId = dataOf(await app.run({ action: 'start', id })).sessionId ?? '';
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  await app.run({ action: 'complete', id });
  await app.settled(1);
  // The runner remembers that completing the task stopped an agent at work, so the undo sends
  // 'Continue' to the same session. For an agent that was at rest it would only restore the task.
  await app.run({ action: 'restore', id, status: 'in_progress', sessionId });
  await eventually(() => expect(app.model.turns).toHaveLength(2));

  const tools = await app.toolsFor({ kind: 'standalone', workspaceId: app.workspaceId, sessionId: 'other' });
  const markDone = () => tools.call('update_task', { id, status: 'done' });
  // While the user has this chat open, another agent's completion leaves it running. Once it is no
  // longer viewed, the same call stops it, although the task was done already.
  app.manager.setActiveViewingSession(sessionId);
  await markDone();
  expect(app.manager.context.sessions.require(sessionId).sessionState).toBe('running');
  app.manager.setActiveViewingSession(null, app.workspaceId);
  await markDone();
  expect(await app.settled(2)).toMatchObject({ sessionId, reason: 'interrupted' });
});

test('a command in the background, such as a server, outlasts a task that is done but not one that is dismissed', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Test it');
  // The run ends with 'Started.' while the command goes on, so the session is idle but has a
  // background task. Stopping then depends on the kind of that task and not on a turn under way.
  app.model.script(toolUse('Bash', { command: 'sleep 600', run_in_background: true }), 'Started.');
  const sessionId = dataOf(await app.run({ action: 'start', id })).sessionId ?? '';
  await app.settled(1);
  const session = app.manager.context.sessions.require(sessionId);
  await app.run({ action: 'complete', id });
  expect(session.backgroundTasks).toHaveLength(1);
  // Dismissing sets the status 'canceled', for which commands are not spared: the engine is ended,
  // and the command with it.
  await app.run({ action: 'dismiss', id });
  expect(session.backgroundTasks).toEqual([]);
});

test('a task that is dismissed while it starts stays dismissed', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Book the venue');
  app.model.script(stall());
  // The dismissal arrives while the start is under way and waits for it to end. Otherwise the
  // start could still write its own status over 'canceled' and leave an agent at work on a
  // dismissed task.
  await Promise.all([app.run({ action: 'start', id }), app.run({ action: 'dismiss', id })]);
  expect(await app.taskOf(id)).toMatchObject({ status: 'canceled' });
  expect(await app.settled(1)).toMatchObject({ reason: 'interrupted' });
});

test('the agent starts a task that it creates when asked to, and a start in flight takes further instructions', async () => {
  const app = await startTasks();
  const session = await app.create();
  const known = new KnownRecords();
  const { workspaceId } = app;
  const tools = await app.toolsFor({ kind: 'standalone', workspaceId, sessionId: session.id }, known);
  const { text } = await tools.call('create_task', { title: 'Book the venue', start_work: true });
  const { item } = JSON.parse(text);
  expect(item.status).toBe('in_progress');
  // The tools noted the new task in the records when they created it, so the agent is not told of
  // its own task as news.
  expect(known.findNews(await app.tasksService.readKnown(workspaceId, known))).toEqual([]);
  await app.settled(1);

  const { id } = await app.addTask('Order lunch');
  // The first launches the task. The second has another instruction, so it waits, finds the
  // session and sends 'Vegetarian' there. The third equals the second and joins it, which is why
  // the chat shows that word in one row and not in two.
  const starts = [undefined, 'Vegetarian', 'Vegetarian'].map((instruction) =>
    app.run({ action: 'start', id, instruction }),
  );
  const sessionIds = (await Promise.all(starts)).map((answer) => dataOf(answer).sessionId);
  expect(new Set(sessionIds).size).toBe(1);
  await eventually(() => {
    const told = transcriptOf(app.manager.context.sessions.require(sessionIds[0] ?? '')).filter((row) =>
      row.includes('Vegetarian'),
    );
    expect(told).toHaveLength(1);
  });
});

test('a task that was finished by mistake gets its chat back with the agent at rest, unless that was deleted', async () => {
  const app = await startTasks();
  const { id } = await app.addTask('Book the venue');
  app.model.script(stall());
  const sessionId = dataOf(await app.run({ action: 'start', id })).sessionId ?? '';
  const session = app.manager.context.sessions.require(sessionId);
  await eventually(() => expect(app.model.turns).toHaveLength(1));
  const restore = () => app.run({ action: 'restore', id });
  const finishAndRestore = async (bringBack: () => unknown = restore) => {
    await app.run({ action: 'complete', id });
    await archiveSession(app.manager.context, session.id);
    await bringBack();
    return app.taskOf(id);
  };
  // Taking the chat out of the archive is the second way back. It has to bring the task back
  // without a call to restore it.
  const undoArchive = () =>
    handleSessionCommand({ sessionManager: app.manager, showItemInFolder: vi.fn() }, session.id, {
      type: 'unarchive',
    });
  for (const wayBack of [restore, undoArchive]) {
    expect(await finishAndRestore(wayBack)).toMatchObject({ status: 'in_progress', sessionId: session.id });
    // Idle, though its agent was at work when the task was first completed: unlike an undo, both
    // ways back leave it to the user to go on.
    expect(session).toMatchObject({ isArchived: false, sessionState: 'idle' });
  }
  await app.manager.deleteSession(session.id);
  expect(await finishAndRestore()).toMatchObject({ status: 'todo', sessionId: null });
});

test.each([
  toolUse('mcp__tasks__request_current_task_input_from_user', { message: 'Which day?' }),
  toolUse('mcp__tasks__schedule_current_task_follow_up', {
    instruction: 'Check',
    run_at: '2100-01-01T00:00:00Z',
  }),
])(
  'a finished task whose agent is told more is taken up again once that waits for something',
  async (wait) => {
    const app = await startTasks();
    const { id } = await app.addTask('Book the venue');
    // One reply for the start, one for the thanks, and two for the last message: the call that
    // waits for something, then the closing words after its result.
    app.model.script('Booked.', 'You are welcome.', wait, 'I will see.');
    const { sessionId } = dataOf(await app.run({ action: 'start', id }));
    await app.settled(1);
    await app.run({ action: 'complete', id });
    const session = app.manager.context.sessions.require(sessionId ?? '');
    await app.turn(session, 'Thanks');
    // A message in the chat is not enough to reopen the task. That happens once the agent asks
    // something or plans a follow-up, which the lists would not show for a finished task.
    expect(await app.taskOf(id)).toMatchObject({ status: 'done' });
    await app.turn(session, 'Order lunch, too');
    expect(await app.taskOf(id)).toMatchObject({ status: 'in_progress', sessionId });
    expect(lastToolResults(app.model.turns.at(-1)!)[0]).not.toContain('finished');
  },
);

test('a due follow-up continues its task once the model can be reached, also when its mark fails at first', async () => {
  const app = await startTasks();
  const task = await app.addTask('Chase the invoice');
  await addDueFollowUp(app, task.id);
  // The model refuses the key until accept is called. The follow-up has to stay scheduled
  // meanwhile, with no chat created for it.
  const accept = await app.refuseKey();
  await app.tasksService.runScheduledDispatchTick();
  expect(await followUpsOf(app)).toMatchObject([{ status: 'scheduled' }]);
  expect(app.manager.getSessions()).toEqual([]);

  accept();
  app.model.script('Still unpaid.');
  // The agent gets its message, but recording that fails, so the follow-up is still listed as
  // scheduled and comes up again at the next tick.
  app.failOnce(/mark-dispatched/);
  await app.tasksService.runScheduledDispatchTick();
  await app.settled(1);
  expect(await followUpsOf(app)).toMatchObject([{ status: 'scheduled' }]);

  // This tick only makes up for the missing mark. The transcript below has the follow-up once, so
  // the agent was not sent it again.
  await app.tasksService.runScheduledDispatchTick();
  expect(await followUpsOf(app)).toMatchObject([{ status: 'dispatched' }]);
  const session = app.manager.context.sessions.require((await app.taskOf(task.id))?.sessionId ?? '');
  expect(transcriptOf(session)).toEqual([
    'user: Scheduled follow-up: Check the inbox',
    'assistant: Still unpaid.',
  ]);
  const told = JSON.stringify(app.model.turns[0]?.body.messages);
  // Nobody reads a question in its last words.
  expect(told).toContain('request_current_task_input_from_user');
  expect(told).toContain(timeForAgent(PAST));
});

test.each(['follow-ups', 'waits for a reply'])(
  'of many %s that are due, three have an agent at work',
  async (kind) => {
    const app = await startTasks();
    for (const name of ['berg', 'huber', 'klein', 'lang']) {
      if (kind === 'follow-ups') await addDueFollowUp(app, (await app.addTask(name)).id);
      else addEndedWait(app, (await app.create()).id, name);
    }
    const tick = async () => {
      await app.tasksService.runScheduledDispatchTick();
      await app.tasksService.runSessionWakeTick();
    };
    // Keeps the agents that begin at work, so that their places stay taken over both rounds. The
    // returned function ends this.
    const answer = app.model.intercept(() => stall());
    for (let round = 0; round < 2; round++) await tick();
    // The chats for the waits exist from the outset, so they are told apart by having entries.
    const begun = () => app.manager.context.sessions.list().filter(({ entries }) => entries.length > 0);
    expect(begun()).toHaveLength(3);
    answer();
    // Frees one of the three places, and the next tick gives it to the one left over, which makes
    // four begun in all.
    await app.manager.cancelProcessing(begun()[0]!.id);
    await tick();
    expect(begun()).toHaveLength(4);
  },
);

test('a follow-up that cannot run is failed with the reason', async () => {
  const offline = () => Promise.reject(new Error('offline'));
  const app = await startTasks({
    managedCatalog: {
      buildManagedMcpServers: offline,
      fetchIntegrationsCatalog: offline,
      // Marks the error as one that a later attempt would not cure, so the follow-up is failed and
      // does not stay scheduled.
      isRetryableManagedCatalogError: () => false,
    },
  });
  const [orphaned, blocked] = [await app.addTask('a'), await app.addTask('b')];
  for (const { id } of [orphaned, blocked]) await addDueFollowUp(app, id);
  // Points the task to a session that does not exist, as if its chat had been deleted.
  await app.run({ action: 'restore', id: orphaned.id, status: 'in_progress', sessionId: 'deleted' });

  await app.tasksService.runScheduledDispatchTick();
  expect(await followUpsOf(app)).toMatchObject([
    { status: 'failed', failureMessage: 'The chat of the task had been deleted.' },
    { status: 'failed', failureMessage: expect.stringContaining("Couldn't load your connected apps") },
  ]);
  // By this its closed row is marked.
  expect(app.manager.getSessions()).toMatchObject([{ lastMessageRole: 'error' }]);
  expect(app.model.turns).toEqual([]);
});

test('what falls due while its task or all Tasks are put away does not run once they are back, but an archived chat goes on', async () => {
  const app = await startTasks();
  const [first, finished, filed, hidden] = [
    await app.addTask('a'),
    await app.addTask('b'),
    await app.addTask('c'),
    await app.addTask('d'),
  ];
  const session = await app.create({ todoTaskId: filed.id });
  await app.run({ action: 'restore', id: filed.id, status: 'in_progress', sessionId: session.id });
  await archiveSession(app.manager.context, session.id);
  for (const { id } of [first, finished, filed]) await addDueFollowUp(app, id);
  app.model.script('Checked.', 'Checked.');
  // Not awaited yet, so that a task can be finished while the tick is under way. The two sessions
  // waited for next are the archived chat and the one created for the first task.
  const tick = app.tasksService.runScheduledDispatchTick();
  await eventually(() => expect(app.manager.context.sessions.list()).toHaveLength(2));
  // Listed as due already.
  await app.run({ action: 'complete', id: finished.id });
  await tick;
  await app.settled(2);
  expect(session.isArchived).toBe(false);

  await addDueFollowUp(app, hidden.id);
  // Switches Tasks off while a follow-up is due. It is closed with that reason although the key is
  // refused too, which on its own would have left it scheduled.
  vi.stubEnv('OSTRAL_TASKS_ALPHA', '');
  await app.refuseKey();
  await app.tasksService.runScheduledDispatchTick();
  vi.stubEnv('OSTRAL_TASKS_ALPHA', '1');
  await app.run({ action: 'restore', id: finished.id });
  // The finished task is back and Tasks are on again, yet neither follow-up runs: what was closed
  // while they were away stays closed.
  await app.tasksService.runScheduledDispatchTick();
  expect(await followUpsOf(app)).toMatchObject([
    { taskId: first.id, status: 'dispatched' },
    { taskId: finished.id, failureMessage: 'The task was finished when it was due.' },
    { taskId: filed.id, status: 'dispatched' },
    { taskId: hidden.id, failureMessage: 'Tasks were switched off when it was due.' },
  ]);
});

test('a follow-up of a suggestion waits until the user accepts the task', async () => {
  const app = await startTasks();
  const suggestion = { workspaceId: app.workspaceId, title: 'Chase Bo', heartbeatSessionId: 'sweep' };
  const answer = await app.taskApi.suggestTask(suggestion);
  const id = answer.kind === 'data' ? answer.data.id : '';
  await addDueFollowUp(app, id);
  app.model.script('No reply yet.');

  // The user has not agreed to the task yet, so the due follow-up is neither run nor failed, and
  // no chat is created.
  await app.tasksService.runScheduledDispatchTick();
  expect(await followUpsOf(app)).toMatchObject([{ status: 'scheduled' }]);
  expect(await app.taskOf(id)).toMatchObject({ status: 'suggested', sessionId: null });

  await app.run({ action: 'accept', id });
  await app.tasksService.runScheduledDispatchTick();
  await app.settled(1);
  expect(await followUpsOf(app)).toMatchObject([{ status: 'dispatched' }]);
});

test.each(['open', 'unreachable', 'finished'])(
  'a wait for a reply that ran out wakes its session once, unless its task is finished: %s',
  async (state) => {
    const app = await startTasks();
    const { id } = await app.addTask('Write to Bo');
    const session = await app.create({ todoTaskId: id });
    if (state === 'finished') await app.run({ action: 'complete', id });
    addEndedWait(app, session.id);
    app.model.script('Sent.', 'No reply yet.');
    await app.turn(session, 'Write to Bo');

    // While the model cannot be reached the wait is left as it is: the transcript still has just
    // the user's message and 'Sent.'.
    const accept = await app.refuseKey();
    await app.tasksService.runSessionWakeTick();
    expect(transcriptOf(session)).toHaveLength(2);
    accept();
    // When the task cannot be read, the session is woken all the same. Only a task known to be
    // finished holds it back.
    if (state === 'unreachable') vi.spyOn(app.taskApi, 'fetchTask').mockRejectedValueOnce(new Error('Lost'));
    await app.tasksService.runSessionWakeTick();
    if (state !== 'finished') await app.settled(2);
    // One more tick, to show that a wait which was dealt with does not wake the session a second
    // time.
    await app.tasksService.runSessionWakeTick();
    expect(session.sessionState).toBe('idle');
    // Skips the two rows of the first turn. The end of the wait is noted in the chat for a
    // finished task as well, just without an agent's answer after it.
    expect(transcriptOf(session).slice(2)).toEqual([
      'awaited_reply_resolution',
      ...(state !== 'finished' ? ['assistant: No reply yet.'] : []),
    ]);
    expect(await app.taskApi.listDueSessionWakes(new Date(), 10)).toMatchObject({ data: [] });
  },
);
