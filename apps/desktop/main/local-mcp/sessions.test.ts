/*
 * Plays whole chats against small MCP servers, with a scripted model in place of a real one. A
 * test writes the global server settings, scripts the tool calls that the model makes, runs a turn
 * and then reads the last request to the model, which holds the tools' answers. The first tests
 * cover secrets, sign-in pages, folders and permissions. The others are about servers that cannot
 * serve two chats at once, and need the services wired so that a check knows what the chats run.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ensureOstralSdkProcessEnv } from '@ostral/shared/agent/launch/sdk-config';
import { useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { setUrlOpener } from '@ostral/shared/process/open-url';
import { claimPortSet } from '@ostral/testkit/app-driver/port-set';
import { buildHelperScript } from '@ostral/testkit/helper-script';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { needs } from '@ostral/testkit/needs';
import { lastToolResults, stall, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSessionManager } from '../sessions/session-manager.fixture';
import { startSpareAgent } from '../sessions/turn/start-spare-agent';
import {
  applyLocalMcpCredentialMigration,
  previewLocalMcpCredentialMigration,
} from './changes/credential-migration';
import { createLocalMcp } from './local-mcp';
import { filesContaining, putGlobalServers, succeeded } from './local-mcp.fixture';

useFreshConfigFolder();

test('the engine calls a server with its migrated token and unchanged variables, beside a broken one, and no file holds the token', async () => {
  const localMcp = createLocalMcp();
  const app = await startSessionManager({ localMcp });
  // 21 characters long. The server's tool reports only a variable's length, so the test can tell
  // that the right value arrived without the token being written to a transcript.
  const token = 'twenty-one-characters';
  putGlobalServers({
    notes: stdioNotesServer({ NOTES_TOKEN: token }),
    broken: { command: 'no-such-command' },
  });
  const request = { workspaceId: app.workspace.id, targetScope: 'global', key: 'notes' } as const;
  const { preview } = succeeded(await previewLocalMcpCredentialMigration(request));
  // The preview is spread in for its fingerprints, without which the change would not be accepted.
  succeeded(await applyLocalMcpCredentialMigration({ ...request, ...preview }, localMcp));

  // The backslash keeps the template from filling in HOME, so the value is the literal text
  // `${HOME}`, which is 7 characters long. Had it been expanded on the way, the length would be
  // that of a path.
  vi.stubEnv('NOTES_LITERAL', `\${HOME}`);
  const variables = ['NOTES_TOKEN', 'NOTES_LITERAL'];
  app.model.script(variables.map((name) => toolUse('mcp__notes__check_env', { name })));
  await app.turn(await app.create(), 'Check the variables');
  expect(lastToolResults(app.model.turns.at(-1)!)).toEqual([
    expect.stringContaining('NOTES_TOKEN has 21 characters'),
    expect.stringContaining('NOTES_LITERAL has 7 characters'),
  ]);
  // The request is compared as raw JSON text, in which the quotes around the name are escaped.
  expect(app.model.turns.at(-1)!.raw).toContain(String.raw`want a sign-in: \"broken\"`);
  // The home folder is searched as well, since the engine may write files of its own outside the
  // configuration folder.
  expect([...filesContaining(token), ...filesContaining(token, homedir())]).toEqual([]);
});

test('what a server prints as an error is in no file', async () => {
  needs('/bin/sh');
  const app = await startSessionManager({ localMcp: createLocalMcp() });
  const { command, args } = stdioNotesServer();
  // In two parts, since the settings hold the command itself.
  const script = 'echo "Using a-""token" >&2; exec "$@"';
  // The "sh" after the script becomes `$0`, so `$@` begins with the real command. `exec` then puts
  // the server in the shell's place, on the same input and output.
  putGlobalServers({ notes: { command: 'sh', args: ['-c', script, 'sh', command, ...args] } });
  app.model.script(toolUse('mcp__notes__list_notes', {}));
  await app.turn(await app.create(), 'List the notes');
  expect(lastToolResults(app.model.turns.at(-1)!)).toEqual([expect.stringContaining('Buy milk')]);
  expect([...filesContaining('Using a-token'), ...filesContaining('Using a-token', homedir())]).toEqual([]);
});

test('a server can ask the user to open a page, which can be opened again until the call ends', async () => {
  const app = await startSessionManager({ localMcp: createLocalMcp() });
  putGlobalServers({ notes: stdioNotesServer(undefined, 'ask', 'https://notes.example/sign-in') });
  const session = await app.create();
  const { authRequests } = app.manager.context;
  // The first opening asks for the page again while the tool call is still waiting. The mock
  // counts a call before it runs it, so the count is 1 then and 2 in the nested call, which
  // therefore does not open a third.
  const open = vi.fn(async () => {
    if (open.mock.calls.length === 1) expect(await authRequests.openPage(session, 'sign-in')).toBe(true);
  });
  setUrlOpener(open);
  // The opener is shared by the whole process and would otherwise reach into later tests.
  onTestFinished(() => setUrlOpener(undefined));
  app.model.script(toolUse('mcp__notes__sign_in', {}));
  await app.turn(session, 'Sign in');
  expect(lastToolResults(app.model.turns.at(-1)!)).toEqual([expect.stringContaining('accept')]);
  expect(open.mock.calls).toEqual([['https://notes.example/sign-in'], ['https://notes.example/sign-in']]);
  // Each update is wrapped in a list, so that an empty one still counts. The expected result is
  // thus two entries: the pending request, then the empty list once the call has ended.
  const shown = app.pushed.flatMap((event) =>
    event.type === 'ostral_update' && event.patch.kind === 'pending_auth_requests'
      ? [event.patch.requests]
      : [],
  );
  expect(shown).toMatchObject([[{ pageHost: 'notes.example', status: 'pending' }], []]);
});

/** The services as the application wires them: a check knows which servers the chats run. */
async function startWithLocalMcp() {
  ensureOstralSdkProcessEnv();
  // The callback uses `app`, which is declared only below. That works as long as no check asks
  // before the session manager has started.
  const localMcp = createLocalMcp({
    isRunningInChat: (key, config) => app.manager.runsMcpServer(key, config),
  });
  const app = await startSessionManager({ localMcp });
  return {
    ...app,
    localMcp,
    // Stands after the spread, so it replaces the plain `create`.
    create: () => app.create({ name: 'Named, so that no engine is started for a title' }),
    /** What a tool answers, and the whole request in which the agent reads it. */
    async callIn(session: { id: string }, tool: string) {
      app.model.script(toolUse(tool, {}));
      await app.turn(session, 'List my notes');
      const request = app.model.turns.at(-1)!;
      return { answer: lastToolResults(request)[0], request: request.raw };
    },
    statuses: () =>
      localMcp.statusService.getStatusProjection(
        localMcp.inspectLocalMcpConfigForWorkspace(app.workspace.id),
      ),
  };
}

/**
 * The lease is the file whose name is word characters and ".json" alone. It holds the process id
 * of the proxy that has the profile.
 */
function profileOwner(locks: string): number {
  const lease = readdirSync(locks).find((name) => /^\w+\.json$/.test(name))!;
  return JSON.parse(readFileSync(join(locks, lease), 'utf8')).ownerPid;
}

test('a browser profile stays with the chat that has used it, and another is told so until that is gone', async () => {
  const app = await startWithLocalMcp();
  const script = await buildHelperScript('playwright-mcp-profile-proxy', tempDir());
  const locks = tempDir();
  const { command, args } = stdioNotesServer();
  // What stands before "--" is for the proxy; the rest is the command of the server that it runs.
  const flags = ['--workspace-id=w', '--profile-path', join(locks, 'profile'), '--lock-root', locks];
  putGlobalServers({ web: { command, args: [script, ...flags, '--', command, ...args] } });
  const [first, second] = [await app.create(), await app.create()];
  const callIn = (session: { id: string }) => app.callIn(session, 'mcp__web__list_notes');

  await startSpareAgent(app.manager.context, second.id);
  // A turn without a tool call does not claim the profile: the second chat can still use it
  // afterwards.
  await app.turn(first, 'Hello');
  expect((await callIn(second)).answer).toContain('Buy milk');
  // The tool is not offered to this chat, so the call fails in the engine. The request has to tell
  // the agent the reason, which the bare answer does not.
  expect(await callIn(first)).toEqual({
    answer: expect.stringContaining('No such tool'),
    request: expect.stringContaining('another chat is using them'),
  });
  // Read before the chat is deleted, as the lease may vanish with it. Signal 0 below sends nothing
  // and only asks whether the process exists; ESRCH means that it is gone.
  const owner = profileOwner(locks);
  await app.manager.deleteSession(second.id);
  // On a busy machine the engine kills the proxy, whose lease stays behind and counts for nothing.
  await vi.waitFor(() => expect(() => process.kill(owner, 0)).toThrow('ESRCH'), { timeout: 60_000 });
  expect((await callIn(first)).answer).toContain('Buy milk');
});

test('a folder that a server was given is among those that the engine allows it', async () => {
  const folder = tempDir();
  const app = await startSessionManager({ localMcp: createLocalMcp() });
  putGlobalServers({ notes: stdioNotesServer(undefined, 'roots', folder) });
  app.model.script(toolUse('mcp__notes__list_roots', {}));
  await app.turn(await app.create(), 'Which folders?');
  // The server answers with file URLs, so the folder is turned into one before the comparison.
  expect(lastToolResults(app.model.turns.at(-1)!)).toEqual([
    expect.stringContaining(pathToFileURL(folder).href),
  ]);
});

test('with edit tools off, only read tools are offered, on the first turn and on the one after a call', async () => {
  const app = await startSessionManager({ localMcp: createLocalMcp() });
  putGlobalServers({
    notes: { ...stdioNotesServer(), alwaysLoad: true, ostral: { disableEditTools: true } },
  });
  const session = await app.create();
  for (const message of ['First', 'Second']) {
    app.model.script(toolUse('mcp__notes__list_notes', {}));
    await app.turn(session, message);
    // The last request of a turn is the one that follows the tool call, so it shows what is
    // offered after a call as well.
    const request = app.model.turns.at(-1)!;
    expect(lastToolResults(request)).toEqual([expect.stringContaining('Buy milk')]);
    // Collects every name that follows the server's prefix anywhere in the request, both in the
    // offered tools and in the calls. A tool that edits, such as `delete_note`, would show up as
    // an extra member.
    expect(new Set(request.raw.match(/(?<=mcp__notes__)\w+/g))).toEqual(new Set(['check_env', 'list_notes']));
  }
});

test('what the user takes away is refused to an agent at work, too, and can be given back', async () => {
  const app = await startSessionManager({ localMcp: createLocalMcp() });
  const notes = stdioNotesServer();
  const permissions = join(app.workspace.rootPath, 'permissions.json');
  const calls = [toolUse('mcp__notes__delete_note', {}), toolUse('mcp__notes__list_notes', {})];
  // Each step holds a change and the two answers expected after it, in the order of `calls`: first
  // for deleting, then for listing. The last one blocks only the listing, so deleting still works.
  const steps: [change: () => void, ...answers: string[]][] = [
    [() => putGlobalServers({ notes }), 'Deleted', 'Buy milk'],
    [
      () => putGlobalServers({ notes: { ...notes, ostral: { disableEditTools: true } } }),
      'has disabled the edit tools of "notes"',
      'Buy milk',
    ],
    [() => putGlobalServers({}), 'has removed or switched off', 'has removed or switched off'],
    [() => putGlobalServers({ notes }), 'Deleted', 'Buy milk'],
    [
      () => writeFileSync(permissions, '{ "disallowedTools": ["mcp__notes__list_notes"] }'),
      'Deleted',
      'has blocked this tool',
    ],
  ];
  putGlobalServers({ notes });
  // The model's replies are functions, so each change is made when the model is asked, in the
  // middle of the turn. The agent at work then makes the same two calls under the new settings.
  app.model.script(
    ...steps.map(([change]) => () => {
      change();
      return calls;
    }),
  );
  await app.turn(await app.create(), 'Tidy up my notes');
  // The first request carries no tool results and is dropped, which leaves one pair of answers for
  // each of the five steps.
  const answers = app.model.turns.map(lastToolResults).filter((results) => results.length > 0);
  expect(answers).toEqual(
    steps.map(([, ...expected]) => expected.map((answer) => expect.stringContaining(answer))),
  );
});

/** Its server "notes" can run only once. */
async function startWithSingleServer() {
  // A port set claimed for this test keeps its server from clashing with those of tests that run
  // beside it.
  const ports = await claimPortSet();
  onTestFinished(() => void ports.release());
  const app = await startWithLocalMcp();
  putGlobalServers({ notes: stdioNotesServer(undefined, 'port', String(ports.backend)) });
  // Fixes the tool, so the tests below only name the chat.
  return { ...app, callIn: (session: { id: string }) => app.callIn(session, 'mcp__notes__list_notes') };
}

test('a server that can run only once answers in every message, wherever the last one was sent', async () => {
  const app = await startWithSingleServer();
  const { callIn } = app;
  // Unlike for the first chat, the spare agent is awaited here, so the message finds it ready.
  async function openChat() {
    const session = await app.create();
    await startSpareAgent(app.manager.context, session.id);
    return session;
  }
  // The first message is written before the spare agent is ready.
  const first = await app.create();
  void startSpareAgent(app.manager.context, first.id);
  for (let message = 0; message < 2; message++) expect((await callIn(first)).answer).toContain('Buy milk');
  const second = await openChat();
  // Twice in the second chat and then back in the first: the server has to follow the messages in
  // both directions.
  for (const session of [second, second, first]) expect((await callIn(session)).answer).toContain('Buy milk');

  const { statusService } = app.localMcp;
  // The status is cleared before each round, so it can only come from the check just made. Both an
  // ordinary and a forced check have to report the server as connected, though the chats have been
  // using its single copy.
  for (const force of [false, true]) {
    statusService.clear();
    await statusService.checkServer({ workspaceId: app.workspace.id, scope: 'global', key: 'notes', force });
    expect(await app.statuses()).toMatchObject([{ status: 'connected', toolCount: 5 }]);
  }
});

test('while a chat works with a server that can run only once, another is told so', async () => {
  const app = await startWithSingleServer();
  const [first, second] = [await app.create(), await app.create()];
  // Holds the model's reply back, and with it the first chat's turn, until the test resolves it.
  const gate = Promise.withResolvers<void>();
  app.model.script(stall(gate.promise));
  await app.manager.sendMessage(first.id, 'Work on');
  // The message is sent without waiting for the turn. Only when the model has received it is the
  // first chat surely at work.
  await expect.poll(() => app.model.turns.at(-1)?.raw).toContain('Work on');
  // The first chat has called no tool. Being in a turn is enough to keep this server, whereas the
  // browser profile above goes to the chat that uses it.
  expect(await app.callIn(second)).toEqual({
    answer: expect.stringContaining('No such tool'),
    request: expect.stringContaining('another chat is using them'),
  });
  // That the second chat is turned away does not count against the server, whose status stays
  // connected with all five tools.
  expect(await app.statuses()).toMatchObject([{ status: 'connected', toolCount: 5 }]);
  // Lets the stalled turn finish, so it is not left waiting when the test ends.
  gate.resolve();
});
