/*
 * Runs chats with a scripted model, the automation service and the task services to check which
 * changes the agent hears of beside the user's message. Each test takes its helpers from setUp and
 * calls connect before its first message, and again after each app.restart. newsWith sends one
 * message, lets the agent make the given tool calls and returns the news that stood beside that
 * message. The news are gathered before those calls run, so what a call changes can show up with
 * the next message at the earliest. Changes by the user are made directly on taskApi or
 * automations, past the agent.
 */
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect, test, vi } from 'vitest';
import { AutomationService } from '../../../automations/automation-service';
import { Lifecycle } from '../../../bootstrap/lifecycle';
import { createTaskServices } from '../../../bootstrap/services/tasks';
import { dataOrThrow } from '../../../tasks/backend-answer';
import { SessionJanitor } from '../../janitor/session-janitor';
import { startSessionManager } from '../../session-manager.fixture';

/**
 * The cron expression means eight o'clock from Monday to Friday.
 */
const DOCKET = { name: 'Docket', prompt: 'Look at the docket', cron: '0 8 * * 1-5' };

async function setUp() {
  vi.stubEnv('OSTRAL_TASKS_ALPHA', '1');
  const app = await startSessionManager();
  const broadcastInvalidation = () => {};
  // The manager is taken from app at each call and not once in setUp, so that a call after
  // app.restart wires the one that app holds by then.
  function connect() {
    const { manager: sessionManager, backendFetch } = app;
    const automations = new AutomationService({
      sessionManager,
      sessionJanitor: new SessionJanitor(sessionManager),
      broadcastInvalidation,
      broadcastEnabledChange: () => {},
    });
    sessionManager.connect({ automationService: automations });
    const lifecycle = new Lifecycle();
    const { taskApi } = createTaskServices({
      backendFetch,
      broadcastInvalidation,
      sessionManager,
      lifecycle,
    });
    return { automations, taskApi };
  }
  const session = await app.create({ name: 'Defence', model: 'claude-sonnet-4-6' });
  return {
    app,
    session,
    connect,
    /** What the agent is told, beside the message, of what has changed since it saw it. */
    async newsWith(message: string, ...calls: ReturnType<typeof toolUse>[]): Promise<string[]> {
      // The calls come first and the closing word last, so that the turn has an end after its
      // tools have run.
      app.model.script(...calls, 'Done.');
      await app.turn(session, message);
      const told = app.model.turns.at(-1)!.body.messages.map((each) => JSON.stringify(each.content));
      // The last message that holds the user's words is the one with the news beside them. Its
      // content was turned into JSON, so each quote in the text has a backslash before it, which
      // the pattern expects. From - \"Docket\" (id {\"enabled\":false} it makes Docket
      // {'enabled':false}. The match ends at the first closing brace, so a nested object would be
      // cut off.
      return [
        ...told.findLast((text) => text.includes(message))!.matchAll(/- \\"(.*?)\\" \(\S+ (\{.*?\})/g),
      ].map(([, name, news]) => `${name} ${news}`.replaceAll('\\"', "'"));
    },
  };
}

test('the agent hears once what has become of the tasks, projects and automations that it knows', async () => {
  const { app, session, connect, newsWith } = await setUp();
  const { automations, taskApi } = connect();
  const { id: workspaceId } = app.workspace;
  const news = await newsWith(
    'Keep an eye on it',
    toolUse('mcp__tasks__create_task', { title: 'File by 15 January' }),
    toolUse('mcp__tasks__create_project', { name: 'Meier' }),
    toolUse('mcp__automations__create_automation', DOCKET),
    toolUse('mcp__automations__create_automation', { ...DOCKET, name: 'Post' }),
  );
  // What the agent makes during a turn is no news in that same turn.
  expect(news).toEqual([]);
  const [task] = await dataOrThrow(taskApi.listTasks(workspaceId, { limit: 1 }, {}), 'No tasks');
  const [project] = await dataOrThrow(taskApi.listProjects(workspaceId, false), 'No projects');
  const [docket, post] = automations.list(workspaceId);
  await taskApi.patchTask(task!.id, { title: 'File by 29 January' });
  // Two fields change at once: the short one is to be told with its value, the prompt of 600
  // characters only as changed.
  automations.update(workspaceId, docket!.id, { enabled: false, prompt: 'x'.repeat(600) });
  // The agent has never seen this one, so it must be absent from the lists below.
  automations.create(workspaceId, { ...DOCKET, name: 'Unknown to this chat', enabled: true });

  // This message does not reach the agent.
  vi.spyOn(session.agent!, 'send').mockRejectedValueOnce(new Error('The engine is gone'));
  // Since the send fails, nothing may be marked as told, and the next message has to bring the
  // same news.
  await app.turn(session, 'Anything new?');
  const prompt = "'prompt':'new, and too long to be told here'";
  // Automations are read before tasks, and the expected list has them in that order.
  expect(await newsWith('By when do we file?')).toEqual([
    `Docket {${prompt},'enabled':false}`,
    "File by 15 January {'title':'File by 29 January'}",
  ]);
  // What it has been told, it may change. What was too long, it is to read.
  const update = toolUse('mcp__tasks__update_task', { id: task!.id, title: 'File in January' });
  // The enabled flag was told with the message before and is gone from the list. The prompt stays
  // on it until a tool has shown it.
  expect(await newsWith('Just say January', update)).toEqual([`Docket {${prompt}}`]);
  expect(await taskApi.fetchTask(task!.id)).toMatchObject({ data: { title: 'File in January' } });
  // The listing shows the agent the whole prompt, which settles the last open piece of news.
  await newsWith('What does it say?', toolUse('mcp__automations__list_automations', {}));
  expect(await newsWith('Thank you')).toEqual([]);

  // A change that the agent makes itself must not come back to it as news, not even after a
  // restart.
  const often = toolUse('mcp__automations__update_automation', { id: post!.id, cron: '* * * * *' });
  await newsWith('Could you look each minute?', often);
  await app.restart();
  connect();
  expect(await newsWith('Better not')).toEqual([]);
  await newsWith('Leave the post', toolUse('mcp__automations__delete_automation', { id: post!.id }));
  // Three automations were made and the agent has deleted Post, which leaves Docket and the one
  // unknown to this chat.
  expect(automations.list(workspaceId)).toHaveLength(2);
  await app.restart();
  connect().automations.delete(workspaceId, docket!.id);
  await taskApi.patchProject(workspaceId, project!.id, { name: 'Meier & Co' });
  // Post is not named, as the agent deleted it itself. Docket was deleted by the user, which is
  // told as a type of its own in place of changed fields.
  expect(await newsWith('What do you still do?')).toEqual([
    "Docket {'type':'automation_deleted'}",
    "Meier {'name':'Meier & Co'}",
  ]);
});

test('the agent hears also what the user has changed of that which a sub-agent has made for it', async () => {
  const { app, connect, newsWith } = await setUp();
  const { automations } = connect();
  const { id: workspaceId } = app.workspace;
  // The sub-agent's two answers, taken from the front one by one: first the tool call, then its
  // closing words.
  const work = [toolUse('mcp__automations__create_automation', DOCKET), 'The docket is looked at at 8.'];
  // The sub-agent does not see the user's message.
  app.model.intercept(({ raw }) =>
    raw.includes('Watch it') && !raw.includes('Keep an eye on it') ? work.shift() : undefined,
  );
  await newsWith('Keep an eye on it', toolUse('Agent', { description: 'Docket', prompt: 'Watch it' }));
  // The closing words turn up in a request only after the sub-agent has given them, so this waits
  // until its result has been passed on.
  await vi.waitFor(() => expect(app.model.turns.at(-1)!.raw).toContain('is looked at at 8'), 20_000);
  expect(await newsWith('Thank you')).toEqual([]);

  const [docket] = automations.list(workspaceId);
  automations.update(workspaceId, docket!.id, { cron: '0 9 * * 1-5' });
  // The new hour is told although the call that made the automation was the sub-agent's, and the
  // next message must be without it.
  expect(await newsWith('When do you look?')).toEqual(["Docket {'cron':'0 9 * * 1-5'}"]);
  expect(await newsWith('Good')).toEqual([]);
});

test('what the user has changed is not written over by an agent that knows it only from the summary of its conversation', async () => {
  const { app, session, connect, newsWith } = await setUp();
  const { taskApi } = connect();
  await newsWith('Note it', toolUse('mcp__tasks__create_task', { title: 'File by 15 January' }));
  const [task] = await dataOrThrow(taskApi.listTasks(app.workspace.id, { limit: 1 }, {}), 'No tasks');
  const { id } = task!;
  // The user corrects the title, the agent sees it in a listing, and the compaction then leaves it
  // only a summary of that.
  const correct = async () => {
    await taskApi.patchTask(id, { title: 'File by 29 January' });
    await newsWith('By when do we file?', toolUse('mcp__tasks__list_tasks', {}));
    await app.turn(session, '/compact');
  };
  // Lets the agent write a title with the old date, and returns the one that the backend holds
  // afterwards.
  const titleAfterUpdate = async () => {
    await newsWith(
      'It is urgent',
      toolUse('mcp__tasks__update_task', { id, title: 'File by 15 January, urgent' }),
    );
    return (await dataOrThrow(taskApi.fetchTask(id), 'No task')).title;
  };
  await correct();
  // The first update after the compaction must leave the user's date as it is, though the agent
  // had listed the task before.
  expect(await titleAfterUpdate()).toBe('File by 29 January');
  // By now the agent has been told.
  expect(await titleAfterUpdate()).toBe('File by 15 January, urgent');
  // The same once more, now with a restart between the compaction and the update: the protection
  // has to outlast it.
  await correct();
  await app.restart();
  connect();
  expect(await titleAfterUpdate()).toBe('File by 29 January');
});
