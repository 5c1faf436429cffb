/*
 * Runs whole turns through a session manager with a scripted model behind the engine, and checks
 * what the user is shown, what the agent is sent and what is left after a restart. A typical test
 * queues replies with `app.model.script`, sends with `app.turn`, which waits for the outcome, and
 * compares the rows as short strings from `transcriptOf`. To act in the middle of a turn, a test
 * uses `sendMessage`, waits for a visible sign with `eventually`, and then opens a gate, stops the
 * turn or kills the engine. `app.settled(n)` counts the outcomes of all chats in the app together,
 * and a request for which nothing is scripted is answered with "Done.".
 */
import {
  appendFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { sleep } from '@ostral/core/async/delay';
import { HEARTBEAT_SESSION_LABEL } from '@ostral/core/heartbeat/heartbeat-session';
import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import { getTaskNotificationTaskId } from '@ostral/core/transcript/entry-predicates';
import { isUserMessage } from '@ostral/core/transcript/turns';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { perf } from '@ostral/shared/perf/perf';
import { sdkProjectDirFromCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import { getSessionPath, ostralSidecarPath } from '@ostral/shared/sessions/session-paths';
import { watchEngines } from '@ostral/testkit/engines';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { lastingCommand } from '@ostral/testkit/lasting-command';
import {
  apiError,
  cut,
  inRaw,
  lastToolResults,
  type Reply,
  stall,
  text,
  toolUse,
} from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { resolveLocalClaudeSdkTranscriptPath } from '../../session-runtime/local/runtime-binding';
import { reloadAuthoritativeSession } from '../lifecycle/read-sessions';
import { updateWorkingDirectory } from '../metadata/session-settings';
import type { SessionInstance } from '../session-instance';
import { eventually, shownRows, startSessionManager, transcriptOf } from '../session-manager.fixture';
import { QUIET_WINDOW_FAST_BACKSTOP_MS } from './quiet-window';
import { emitOstralNotice } from './transcript-rows';

/**
 * A chat made with this alone has no name, so a title may be sought for it. Tests that take
 * `engines.at(-1)` for the engine of their chat use `NAMED` instead, as the last one could
 * otherwise be the engine for the title.
 */
const SONNET = { model: 'claude-sonnet-4-6' };
/** So that no second engine is started for a title. */
const NAMED = { ...SONNET, name: 'Bills' };

test('a turn with text and a tool streams, settles once and converges on the engine transcript', async () => {
  // Spies on both ends of the power count, which are compared once two turns are over.
  const power = { onSessionStarted: vi.fn(), onSessionStopped: vi.fn() };
  const app = await startSessionManager({ power });
  const session = await app.create(SONNET);
  app.model.script(
    [text(['Let me ', 'look.']), toolUse('Bash', { command: 'echo hi' })],
    text(['It says ', 'hi.']),
  );

  expect(await app.turn(session, 'What does echo say?')).toMatchObject({
    reason: 'complete',
    producedFinalAssistant: true,
  });
  const expected = [
    'user: What does echo say?',
    'assistant: Let me look.',
    'tool_use: Bash',
    'tool_result',
    'assistant: It says hi.',
  ];
  // Takes just the rows that were pushed one by one, without those of the replacement at the end,
  // so this is what the user saw while the turn was running.
  const live = shownRows(app.pushed.filter(({ type }) => type === 'transcript_entry'));
  expect(transcriptOf({ entries: live })).toEqual(expected);
  // The deltas of both replies are joined with nothing between them, which is why "look." runs
  // straight into "It says". A delta that was pushed twice or got lost would show in this string.
  expect(app.pushed.flatMap((event) => (event.type === 'text_delta' ? event.delta : [])).join('')).toBe(
    'Let me look.It says hi.',
  );
  expect(transcriptOf(session)).toEqual(expected);
  // The rows keep their uuids when the engine's transcript takes the place of the live ones. With
  // new uuids the same five texts would still pass the check above, but they would be other rows.
  expect(session.entries.map(({ uuid }) => uuid)).toEqual(live.map(({ uuid }) => uuid));
  const replacements = app.pushed.flatMap((event) =>
    event.type === 'ostral_update' && event.patch.kind === 'session_replaced' ? [event.patch.entries] : [],
  );
  // For an array, `toMatchObject` also compares the length, so a second replacement in this turn
  // would fail here. The single part is [0, 5], for the five rows expected above.
  expect(replacements).toMatchObject([{ parts: [[0, expected.length]] }]);
  expect(session).toMatchObject({ sessionState: 'idle', hasUnread: true, description: 'It says hi.' });

  // A marker of the engine's own, quoted.
  await app.turn(session, 'And <local-command-stdout>?');
  expect(transcriptOf(session)).toEqual([
    ...expected,
    'user: And <local-command-stdout>?',
    'assistant: Done.',
  ]);
  // The second message went to the engine that the first one had started: one start and one reuse
  // for two turns.
  expect(session.debugDiagnostics).toMatchObject({ queryStartedCount: 1, queryReusedCount: 1 });
  expect(app.outcomes).toHaveLength(2);
  // `setActiveState` reports a start only for a session that is not active yet. Two turns one
  // after the other make two starts, and each needs its stop, or the count would stay above zero
  // with nothing at work.
  expect([power.onSessionStarted.mock.calls.length, power.onSessionStopped.mock.calls.length]).toEqual([
    2, 2,
  ]);
  expect(app.backend.context.db.all('SELECT session_id FROM user_message_traces')).toHaveLength(2);
});

test('a temporary deliverable is copied as the calls of the same reply have left it', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const folder = getSessionPath(session.workspace.rootPath, session.id);
  const filePath = join(tempDir(), 'report.txt');
  writeFileSync(filePath, 'Old');
  // Both calls are in one reply, with the command first. The copy has to wait until the command
  // has run: made as soon as the reply came in, it would hold "Old".
  app.model.script([
    toolUse('Bash', { command: `printf New > "${filePath}"` }),
    toolUse('mcp__session__present_work_result', { filePath }),
  ]);
  await app.turn(session, 'Bring the report up to date');
  expect(readFileSync(join(folder, 'downloads/report.txt'), 'utf8')).toBe('New');
});

test('each text of one reply is a row of its own, in place, as it arrives', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const gate = Promise.withResolvers<void>();
  const call = toolUse('Bash', { command: 'true' });
  // The gate keeps the second reply open after "Four.", so the rows can be looked at while that
  // text is still unfinished.
  app.model.script([text('One.'), text('Two.'), call], [text('Three.'), text('Four.'), stall(gate.promise)]);
  await app.manager.sendMessage(session.id, 'Count');
  const texts = ['One.', 'Two.', 'Three.'].map((word) => `assistant: ${word}`);
  // "Four." is still streaming text at this point and not yet a row, so the rows pushed so far end
  // with "Three.".
  await eventually(() => expect(session.streamingText).toBe('Four.'));
  expect(transcriptOf({ entries: shownRows(app.pushed) })).toEqual([
    'user: Count',
    ...texts.slice(0, 2),
    'tool_use: Bash',
    'tool_result',
    texts[2],
  ]);
  gate.resolve();
  await app.settled(1);
  // Once the gate is open and the turn has settled, what was pushed and what the session holds
  // must be the same rows in the same order.
  expect(transcriptOf({ entries: shownRows(app.pushed) })).toEqual(transcriptOf(session));
  expect(transcriptOf(session).slice(-2)).toEqual([texts[2], 'assistant: Four.']);
});

test('a refused request ends the turn as an error, and a retry answers it', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // An interceptor sees a request before the script does. While this one is in force each request
  // is refused, so "Here you are." stays in the queue for the retry. The function it returns takes
  // it away again.
  const allowRequests = app.model.intercept(() =>
    apiError(400, 'invalid_request_error', 'The upload was aborted'),
  );
  app.model.script('Here you are.');

  const path = join(app.manager.getSessionPath(session.id)!, 'plan.txt');
  writeFileSync(path, 'Sail at dawn');
  expect(await app.turn(session, `Sum up @${path}`, { isFromUser: true })).toMatchObject({ reason: 'error' });
  expect(session.entries.at(-1)).toMatchObject({ subtype: 'ostral_error' });
  allowRequests();
  await app.manager.retryLastMessage(session.id);
  expect(await app.settled(2)).toMatchObject({ reason: 'complete' });
  // The refused attempt has left no row of the assistant behind; the answer to the retry is the
  // one there is.
  expect(transcriptOf(session).filter((row) => row.startsWith('assistant'))).toEqual([
    'assistant: Here you are.',
  ]);
  // These words stand in the mentioned document and not in the message, so they show that the
  // retry sends the contents along again and not just the text that the user typed.
  expect(app.model.turns.at(-1)?.raw).toContain('Sail at dawn');
});

test('an answer whose connection breaks is written anew, or can be retried once that fails', async () => {
  const app = await startSessionManager();
  // Lets a reply break off at a known point: "Half" is streamed, the session is seen to show it,
  // and then the gate opens and the connection is cut. `next` is the reply left in the script for
  // the request that gets through after that.
  async function breakOff(session: SessionInstance, next: Reply): Promise<void> {
    const gate = Promise.withResolvers<void>();
    app.model.script([text('Half'), stall(gate.promise), cut], next);
    await app.manager.sendMessage(session.id, 'Hello');
    await eventually(() => expect(session.streamingText).toBe('Half'));
    gate.resolve();
  }

  const failed = await app.create(SONNET);
  // Refuses the request that has tools but no stream, with which the engine tries again after a
  // broken stream. The first chat therefore ends in an error, and "Whole" is still in the script
  // when the user's retry comes.
  app.model.intercept(({ body }) =>
    body.tools?.length && !body.stream ? apiError(500, 'api_error', 'Gone') : undefined,
  );
  await breakOff(failed, 'Whole');
  expect(await app.settled(1)).toMatchObject({ reason: 'error' });
  expect(transcriptOf(failed)).toEqual([
    'user: Hello',
    'assistant: Half',
    expect.stringContaining('ostral_error'),
  ]);
  await app.manager.retryLastMessage(failed.id);
  await app.settled(2);
  // The retry takes the error row away but not the half answer, which the user has already read.
  expect(transcriptOf(failed)).toEqual(['user: Hello', 'assistant: Half', 'assistant: Whole']);

  vi.stubEnv('CLAUDE_CODE_MAX_RETRIES', '1');
  const session = await app.create(SONNET);
  // The refusal from above is still in force, so the new answer has to arrive as a stream. It
  // stalls after "Whole", which keeps the streaming text in place for the check.
  await breakOff(session, [text('Whole'), stall()]);
  // The text has to be exactly "Whole". If the broken part were not cleared first, the session
  // would show "HalfWhole".
  await eventually(() => expect(session.streamingText).toBe('Whole'));
});

test('a dead line is told from trouble at the provider, and within seconds', async () => {
  const app = await startSessionManager();
  vi.stubEnv('CLAUDE_CODE_MAX_RETRIES', undefined);
  // With the scripted model closed, nothing answers at its address. The engine meets a failing
  // connection and not an error reply from a provider, and the two must get different error codes.
  await app.model.close();
  const session = await app.create(SONNET);
  const startedAt = Date.now();
  await app.turn(session, 'Hello');
  // The time covers the start of the engine as well as its attempts to connect, so the limit is on
  // what the user waits in all.
  expect(Date.now() - startedAt).toBeLessThan(45_000);
  expect(session.entries.at(-1)).toMatchObject({
    errorCode: 'network_error',
    errorTitle: 'Connection Error',
  });
});

test('an empty answer is said to be one, and can be retried', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // The engine asks once more by itself.
  app.model.script([], []);
  // This turn uses up both empty replies, the one to the request and the one to the engine's
  // repeat. The retry further down finds the script empty and so gets "Done.".
  await app.turn(session, 'Hello');
  expect(transcriptOf(session)).toEqual([
    'user: Hello',
    'ostral_notice: The AI service sent an empty answer',
  ]);
  // By this a run of an automation is listed as failed.
  const errorMessage = 'The AI service sent an empty answer';
  expect(app.outcomes.at(-1)).toMatchObject({ reason: 'error', errorMessage });
  await app.manager.retryLastMessage(session.id);
  await app.settled(2);
  // The notice goes when the retry is answered, and the question stands there once.
  expect(transcriptOf(session)).toEqual(['user: Hello', 'assistant: Done.']);
});

test('a failed answer is not said to be an empty one, too, when a retry has taken the error away', async () => {
  const app = await startSessionManager();
  const session = await app.create(NAMED);
  app.model.intercept(() => apiError(400, 'invalid_request_error', 'Not today'));
  await app.turn(session, 'Hello');
  // Taking the row out by hand does what a retry would do. From here on nothing in the entries
  // tells of the failure, so a check that went by the rows alone would take the turn for one with
  // an empty answer.
  expect(session.entries.pop()).toMatchObject({ subtype: 'ostral_error' });
  // The engine has yet to report that it is idle.
  await sleep(500);
  // The wait comes first because a late notice is what must not appear; an `eventually` would pass
  // at once, before the engine has reported.
  expect(transcriptOf(session)).toEqual(['user: Hello']);
});

test.each([
  ['permission_request', toolUse('Write', { file_path: '~/.bashrc', content: 'export A=1' })],
  ['browser_wait_for_user', toolUse('mcp__session__browser_wait_for_user', { reason: 'Sign in' })],
])("a background agent's %s outlives the turn that failed", async (type, call) => {
  const app = await startSessionManager();
  const done = async () => {};
  app.manager.connect({
    chromeBroker: {
      captureSessionChromeScreenshot: async () => ({ src: 'data:image/png;base64,AA==', alt: 'Page' }),
      acquireSessionChrome: vi.fn(),
      focusSessionChrome: vi.fn(),
      ensureSessionChromeReady: done,
      releaseSessionChrome: done,
      invalidateSessionChrome: done,
    },
  });
  const session = await app.create(SONNET);
  // Begun before the message is sent, so that the main agent's second request can wait for it. The
  // turn then fails only after the background agent has asked its question.
  const asked = eventually(() => expect(session.pendingUserActionRequests).toHaveLength(1));
  const job = { description: 'Tidy', prompt: 'Tidy', run_in_background: true };
  let isStarted = false;
  // Sorts the requests by who sends them. One without tools goes on to the script. One without the
  // user's words comes from the background agent, whose prompt is just "Tidy", and gets the call
  // that needs the user. The rest are the main agent's: the first starts the helper, and the next
  // one is refused.
  app.model.intercept(async ({ raw, body }) => {
    if (!body.tools?.length) return undefined;
    if (!raw.includes('Tidy up with help')) return call;
    // Refusing at once could end the turn before there is a question that could outlive it.
    if (isStarted) await asked;
    else {
      isStarted = true;
      return toolUse('Agent', job);
    }
    return apiError(400, 'invalid_request_error', 'Your credit balance is too low');
  });
  expect(await app.turn(session, 'Tidy up with help')).toMatchObject({ reason: 'error' });
  // The turn has ended in an error, and yet the question is still open, since the agent that asked
  // it is still at work.
  expect(session.pendingUserActionRequests).toMatchObject([{ type }]);
  // The background agent would otherwise still be waiting for an answer when the test is over.
  await app.manager.cancelProcessing(session.id);
});

test('a document that the provider refuses gives a notice, and the turn goes on', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const path = join(app.manager.getSessionPath(session.id)!, 'bad.pdf');
  writeFileSync(path, '%PDF-1.4\n1 0 obj << /Type /Page >> endobj\n%%EOF');
  app.model.script(toolUse('Read', { file_path: path }), 'It is damaged.');
  // Refuses a request for as long as the document is in it. The turn can reach "It is damaged."
  // only if the document is taken out of the conversation and the request is then sent again.
  app.model.intercept(({ raw }) =>
    raw.includes('"type":"document"')
      ? apiError(400, 'invalid_request_error', 'The PDF specified was not valid.')
      : undefined,
  );

  expect(await app.turn(session, 'Read it')).toMatchObject({ reason: 'complete' });
  expect(transcriptOf(session)).toEqual([
    'user: Read it',
    'tool_use: Read',
    'tool_result',
    expect.stringMatching(/^ostral_notice: A document could not be read/),
    'assistant: It is damaged.',
  ]);
});

test('a message that is stopped during preparation reaches the agent with the next one, as stopped', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // Stops the turn from within the hook that `setActiveState` calls when the session becomes
  // active. The microtask lets that call return first, so the stop comes just after the turn has
  // begun, while the message is still on its way to the engine.
  const stopAtOnce = {
    onSessionStarted: () => queueMicrotask(() => void app.manager.cancelProcessing(session.id)),
    onSessionStopped() {},
  };
  app.manager.connect({ power: stopAtOnce });

  const block = { kind: 'heartbeat', scope: 'turn', provenance: 'ostral', maxChars: 99 } as const;
  // The context belongs to the stopped message. It has to be kept with it and reach the agent
  // later, together with the message itself.
  const modelContextBlocks = [{ ...block, content: 'It is noon.' }];
  expect(await app.turn(session, 'Never mind', { modelContextBlocks })).toMatchObject({
    reason: 'interrupted',
    interruptedBy: 'user_stop',
  });
  expect(transcriptOf(session)).toEqual(['user: Never mind', 'ostral_notice: Response interrupted']);
  // Connects the hooks again without the stop at the start, or the second message would be stopped
  // in the same way.
  app.manager.connect({ power: { ...stopAtOnce, onSessionStarted() {} } });
  await app.turn(session, 'Now for real');
  // One request for two messages: the stopped one did not get to the model on its own.
  expect(app.model.turns).toHaveLength(1);
  // The order matters here. The agent reads the context, then the old message, then what became of
  // it, and only then the new message, so it does not take the first for something it still has to
  // do.
  expect(app.model.turns[0]?.raw).toMatch(/It is noon.*Never mind.*was stopped, or failed.*Now for real/);
  expect(transcriptOf(session)).toEqual([
    'user: Never mind',
    'ostral_notice: Response interrupted',
    'user: Now for real',
    'assistant: Done.',
  ]);
});

test('a message that the engine wrote down after all is not told again', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  await app.turn(session, 'Hello');
  app.model.script([text('Paying'), stall()]);
  await app.manager.sendMessage(session.id, 'Pay the bill');
  await eventually(() => expect(session.streamingText).toBe('Paying'));
  await app.manager.cancelProcessing(session.id);
  // The engine was already answering this message, so it has it. The mark set below claims the
  // opposite, and the next turn must find out that the mark is wrong.
  const row = session.entries.findLast(isUserMessage)!;
  // As after a restart that reads the engine's transcript too soon.
  session.entries = session.entries.map((entry) => (entry === row ? { ...row, isUnsent: true } : entry));

  await app.turn(session, 'Go on');
  // If the mark were believed, the agent would read of the bill a second time, as a message that
  // had not been dealt with.
  expect(app.model.turns.at(-1)?.raw).not.toContain('was stopped, or failed');
});

test.each(['stop', 'crash'])(
  'after a %s, a message that the engine took up but never wrote down is told with the next',
  async (end) => {
    const engines = watchEngines();
    const app = await startSessionManager();
    const session = await app.create(NAMED);
    await app.turn(session, 'Hello');
    const transcript = (await resolveLocalClaudeSdkTranscriptPath(session))!;
    // Kept from before "Pay the bill". Writing it back later removes whatever the engine noted of
    // the second turn, as if it had not come to write anything.
    const written = readFileSync(transcript);
    // The command keeps the turn open for as long as the test needs, so that the stop or the crash
    // falls in the middle of the work.
    app.model.script(toolUse('Bash', { command: lastingCommand() }));
    await app.manager.sendMessage(session.id, 'Pay the bill');
    await eventually(() => expect(transcriptOf(session)).toContain('tool_use: Bash'));
    if (end === 'stop') await app.manager.cancelProcessing(session.id);
    else engines.at(-1)?.kill('SIGKILL');
    await app.settled(2);
    // The engine has to be gone before its transcript is put back. If it were still running, it
    // could write the message down afterwards, and the test would check nothing.
    await session.agent?.hasLeft;
    writeFileSync(transcript, written);

    await app.turn(session, 'Go on');
    // With no match the message would be lost, and with two the agent would be told it twice. One
    // match means that it came along with "Go on" and from nowhere else.
    expect(app.model.turns.at(-1)?.raw.match(/Pay the bill/g)).toHaveLength(1);
  },
);

test('a stop keeps the text that was streamed so far, also over a restart', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  app.model.script([text('Once upon'), stall()]);
  await app.manager.sendMessage(session.id, 'Tell a story');
  await eventually(() => expect(session.streamingText).toBe('Once upon'));
  await app.manager.cancelProcessing(session.id);

  const stopped = ['user: Tell a story', 'assistant: Once upon', 'ostral_notice: Response interrupted'];
  expect(transcriptOf(session)).toEqual(stopped);
  // With a further turn after the stop, the kept text has to hold its place between other rows
  // after the restart, which is harder than being put at the end.
  await app.turn(session, 'Go on');
  await app.restart();
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toEqual([
    ...stopped,
    'user: Go on',
    'assistant: Done.',
  ]);
});

test('what a chat has shown stays when the engine is killed before it has written it down', async () => {
  const engines = watchEngines();
  const app = await startSessionManager();
  const session = await app.create(NAMED);
  app.model.script([text('Once upon'), stall()]);
  await app.manager.sendMessage(session.id, 'Tell a story');
  await eventually(() => expect(session.streamingText).toBe('Once upon'));
  await app.manager.cancelProcessing(session.id);
  // The second answer leaves one thing of each kind behind: a finished tool call, a finished text
  // and a text that is still streaming. All three must outlast the kill.
  app.model.script(toolUse('Bash', { command: 'echo a needle' }), [
    text('Found it.'),
    text('It says'),
    stall(),
  ]);
  await app.manager.sendMessage(session.id, 'Look');
  await eventually(() => expect(session.streamingText).toBe('It says'));
  // SIGKILL cannot be caught, so the engine gets no chance to write down what it still holds. The
  // rows have to come from what the application itself has seen.
  engines.at(-1)?.kill('SIGKILL');
  await app.settled(2);
  await app.turn(session, 'Go on');
  const expected = [
    'user: Tell a story',
    'assistant: Once upon',
    'ostral_notice: Response interrupted',
    'user: Look',
    'tool_use: Bash',
    'tool_result',
    'assistant: Found it.',
    'assistant: It says',
    expect.stringMatching(/^ostral_error/),
    'user: Go on',
    'assistant: Done.',
  ];
  expect(transcriptOf(session)).toEqual(expected);
  await app.restart();
  const restored = await app.manager.getSession(session.id);
  expect(transcriptOf(restored!)).toEqual(expected);
  // Row 5 is the result of the tool, counted from 0. `transcriptOf` gives just the kind of such a
  // row, so its content is checked here on its own.
  expect(JSON.stringify(restored!.entries[5])).toContain('a needle');
});

test('the agent gets no message that cannot be written down, as on a full disk, and has it with a retry', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  await app.turn(session, 'Hello');
  const { length } = app.model.turns;
  // A folder with the name of the temporary file makes saving the sidecar fail, much as a full
  // disk would, and can be taken away again at will.
  const obstacle = `${ostralSidecarPath(session.workspace.rootPath, session.id)}.tmp`;
  mkdirSync(obstacle);
  await app.manager.sendMessage(session.id, 'Look');
  await app.settled(2);
  expect(transcriptOf(session).slice(-2)).toEqual([
    'user: Look',
    expect.stringMatching(/^ostral_error: This chat cannot be saved/),
  ]);
  // No request was added by the failed save. If the agent had got the message all the same, it
  // could act on something of which the chat would know nothing after a restart.
  expect(app.model.turns).toHaveLength(length);

  rmSync(obstacle, { recursive: true });
  await app.manager.retryLastMessage(session.id);
  await app.settled(3);
  // With the obstacle gone, the retry sends the same message, and its answer stands where the
  // error was.
  expect(transcriptOf(session).slice(-2)).toEqual(['user: Look', 'assistant: Done.']);
});

test('a command in the background keeps the computer awake, and a stop says that it has ended it', async () => {
  // Goes up with each start and down with each stop, so it shows how many reasons are open at the
  // moment and not just how often the hooks were called.
  let reasonsToStayAwake = 0;
  const app = await startSessionManager({
    power: {
      onSessionStarted: () => void reasonsToStayAwake++,
      onSessionStopped: () => void reasonsToStayAwake--,
    },
  });
  const session = await app.create(SONNET);
  app.model.script(
    toolUse('Bash', { command: 'tail -f /dev/null', run_in_background: true }),
    'I tell you.',
    [text('Well'), stall()],
  );
  await app.turn(session, 'Build it');
  // The turn is over, but the command still runs, so one reason has to remain.
  expect(reasonsToStayAwake).toBe(1);
  await app.manager.sendMessage(session.id, 'Something else');
  await eventually(() => expect(session.streamingText).toBe('Well'));
  await app.manager.cancelProcessing(session.id);
  // The stop ends the streaming answer as well as the command in the background. Had it ended the
  // turn alone, one reason would be left; had it counted both, the number would fall below zero.
  expect(reasonsToStayAwake).toBe(0);
  expect(transcriptOf(session).slice(-3)).toEqual([
    'assistant: Well',
    'ostral_notice: The work in the background was cut short',
    'ostral_notice: Response interrupted',
  ]);
});

test('a turn that is cut short by the end of the application says so after it, and can be retried', async () => {
  const app = await startSessionManager();
  // Three chats for three moments: one has its answer, one is in the middle of a command, and one
  // has just taken a message in. The last two must come back as interrupted, the first must not.
  const [done, atWork, accepted] = [
    await app.create(SONNET),
    await app.create(SONNET),
    await app.create(SONNET),
  ];
  await app.turn(done, 'Hello');
  app.model.script([text('Let me look.'), toolUse('Bash', { command: 'tail -f /dev/null' })]);
  await app.manager.sendMessage(atWork.id, 'Look around');
  await eventually(() => expect(transcriptOf(atWork)).toContain('tool_use: Bash'));
  // The call is not awaited, as the restart is meant to come soon after the message has been taken
  // in. The row of the user is the sign that it has.
  void app.manager.sendMessage(accepted.id, 'Anybody there?');
  await eventually(() => expect(transcriptOf(accepted)).toEqual(['user: Anybody there?']));
  await app.restart();

  // Read from the list before any chat is opened, so the roles have to be right without loading
  // the transcripts.
  const roles = new Map(app.manager.getSessions().map(({ id, lastMessageRole }) => [id, lastMessageRole]));
  expect([done, atWork, accepted].map(({ id }) => roles.get(id))).toEqual(['assistant', 'error', 'error']);
  expect(app.manager.getSessions().every(({ hasUnread }) => hasUnread)).toBe(true);
  const shown = async ({ id }: { id: string }) => transcriptOf((await app.manager.getSession(id))!);
  expect(await shown(done)).toEqual(['user: Hello', 'assistant: Done.']);
  expect(await shown(accepted)).toEqual(['user: Anybody there?', 'ostral_notice: Response interrupted']);
  expect((await shown(atWork)).at(-1)).toBe('ostral_notice: Response interrupted');
  // Loading the chat has added the notice to its rows. The entry in the list must still say
  // "error" after that.
  expect(app.manager.getSessions().find(({ id }) => id === atWork.id)?.lastMessageRole).toBe('error');
  await app.restart();
  // The second restart finds a turn whose interruption has already been noted, and must not add
  // another notice.
  expect((await shown(atWork)).filter((row) => row.startsWith('ostral_notice'))).toHaveLength(1);

  // What the chat shows after the retry: the notice is gone, the command that was cut off has a
  // result, and the answer follows below the same message.
  const goneOn = [
    'user: Look around',
    'assistant: Let me look.',
    'tool_use: Bash',
    'tool_result',
    'assistant: Done.',
  ];
  await app.manager.retryLastMessage(atWork.id);
  await eventually(async () => expect(await shown(atWork)).toEqual(goneOn));
  await app.restart();
  expect(await shown(atWork)).toEqual(goneOn);
});

test('the agent hears that a failure has cut its work short, not the user, whatever comes next', async () => {
  const app = await startSessionManager();
  const [told, woken, stopped] = [
    await app.create(SONNET),
    await app.create(SONNET),
    await app.create(SONNET),
  ];
  for (const session of [told, woken, stopped]) {
    app.model.script(toolUse('Bash', { command: lastingCommand() }));
    await app.manager.sendMessage(session.id, 'Book the invoice');
    await eventually(() => expect(transcriptOf(session)).toContain('tool_use: Bash'));
  }
  // This chat is stopped by its user, who knows of it. The other two are cut off by the restart,
  // and that is the difference the agent is to hear of.
  await app.manager.cancelProcessing(stopped.id);
  await app.restart();

  // Waits until the newest request contains the given text, and then looks for the note in that
  // same request. Without the wait, the newest one could still be that of the chat before, and the
  // answer would be about the wrong agent.
  const hears = async (text: string) => {
    await eventually(() => expect(app.model.turns.at(-1)?.raw).toContain(text));
    return app.model.turns.at(-1)!.raw.includes('Your work before this was cut short');
  };
  await app.manager.sendMessage(told.id, 'Use account 3400');
  expect(await hears('Use account 3400')).toBe(true);
  // Here no message of the user follows the restart. The event wakes the agent, and the note has
  // to come along with that just as well.
  await app.manager.dispatchSystemEvent({
    sessionId: woken.id,
    cardId: 'card',
    actionKind: 'email',
    resolution: 'executed',
    wakesAgent: true,
  });
  expect(await hears('(email, card) was executed')).toBe(true);
  await app.manager.sendMessage(stopped.id, 'Leave it, then');
  // The user ended this work on purpose, so the agent must not be told of a failure.
  expect(await hears('Leave it, then')).toBe(false);
});

test('work that the end of the application cuts short after an answer is said to be interrupted too', async () => {
  const app = await startSessionManager();
  // Nothing else may write the sidecar, as the search for a title would.
  const [woken, waiting, building] = [
    await app.create({ ...SONNET, name: 'Backup' }),
    await app.create(SONNET),
    await app.create(SONNET),
  ];
  // Looks for "go" every 0.05 seconds and ends once it exists, so the test decides when the
  // command is done and does not depend on timing.
  const command = 'until [ -e go ]; do sleep 0.05; done';
  // The third reply is for the request that the engine makes by itself when the command ends. It
  // stalls, so this chat is at work, without a new message, when the application closes.
  app.model.script(toolUse('Bash', { command, run_in_background: true }), 'Started.', [stall()]);
  app.manager.setActiveViewingSession(woken.id);
  await app.turn(woken, 'Run it in the background');
  writeFileSync(join(app.manager.getSessionPath(woken.id)!, 'go'), '');
  await eventually(() => expect(woken.sessionState).toBe('running'));
  // Holds up the helper alone. Its first request has the search prompt but no tool call in it. The
  // main agent's requests have the prompt only together with the call that carries it, and so
  // contain "toolu_".
  app.model.intercept(({ raw }) =>
    raw.includes('Search high and low') && !raw.includes('toolu_') ? [stall()] : undefined,
  );
  // The main agent says "Wait." while the helper is still held up. The chat thus has an answer but
  // is not finished.
  app.model.script(toolUse('Agent', { description: 'Search', prompt: 'Search high and low' }), 'Wait.');
  void app.manager.sendMessage(waiting.id, 'Find it');
  await eventually(() => expect(transcriptOf(waiting)).toContain('assistant: Wait.'));
  app.model.script(toolUse('Bash', { command: 'tail -f /dev/null', run_in_background: true }), 'I tell you.');
  await app.turn(building, 'Build it');
  await app.restart();
  // This agent had finished its answer and just its command was running, so the notice speaks of
  // the background work and not of an interrupted response.
  expect(transcriptOf((await app.manager.getSession(building.id))!).slice(-2)).toEqual([
    'assistant: I tell you.',
    'ostral_notice: The work in the background was cut short',
  ]);
  for (const { id } of [woken, waiting])
    expect(transcriptOf((await app.manager.getSession(id))!).at(-1)).toBe(
      'ostral_notice: Response interrupted',
    );
});

test('a reply that is steered away stays above the new message, once', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // The song is long enough to be still coming in when the next message arrives. "Quiet now." is
  // the reply to that message.
  app.model.script([text(Array(5000).fill('la '), 2), stall()], 'Quiet now.');
  await app.manager.sendMessage(session.id, 'Sing');
  await eventually(() => expect(session.streamingText).not.toBe(''));
  await app.turn(session, 'Enough', { priority: 'now' });

  const expected = [
    'user: Sing',
    expect.stringMatching(/^assistant: la/),
    'user: Enough',
    'assistant: Quiet now.',
  ];
  // Checked in what was pushed and again in what the session holds. A partial reply could easily
  // be shown twice, once from the stream and once from the transcript, or slip below "Enough".
  expect(transcriptOf({ entries: shownRows(app.pushed) })).toEqual(expected);
  expect(transcriptOf(session)).toEqual(expected);
});

test('a failure before the engine starts is shown, and the message outlives a restart', async () => {
  // Without an auth provider the turn fails before an engine exists, so nothing but the
  // application can have written the message down.
  const app = await startSessionManager({ authProvider: undefined });
  const session = await app.create(SONNET);
  expect(await app.turn(session, 'Hello')).toMatchObject({
    reason: 'error',
    errorCode: 'managed_auth_unavailable',
  });
  // No engine will ever report that it is idle here; the failure itself has to bring the session
  // back to rest.
  expect(session.sessionState).toBe('idle');
  const failed = ['user: Hello', 'ostral_error: Managed authentication is unavailable for this session'];
  expect(transcriptOf(session)).toEqual(failed);
  await app.restart();
  expect(app.manager.getSessions()).toMatchObject([{ lastMessageRole: 'error' }]);
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toEqual(failed);
});

test('chats whose folder was renamed go on in their own until it is chosen anew, and each is told', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const chats = [
    await app.create({ ...NAMED, workingDirectory: folder }),
    await app.create({ ...NAMED, workingDirectory: folder }),
  ];
  // Sends a message and returns the raw request that the model got last, which holds the earlier
  // conversation as well as the new message.
  const say = async ({ id }: { id: string }, message: string) => {
    await app.turn({ id }, message);
    return app.model.turns.at(-1)!.raw;
  };
  for (const chat of chats) await say(chat, 'Sort my invoices');
  const [first, second] = chats as [SessionInstance, SessionInstance];
  // The engines are ended before the rename because they work in that folder. The end is not
  // awaited, so the rename is tried again until it succeeds.
  for (const { agent } of chats) agent?.endEngine?.();
  await eventually(() => renameSync(folder, `${folder}-2026`));

  // Asks for two things in one pattern: the first message is still in the conversation, and after
  // it comes the note that the folder was gone.
  const lost = /Sort my invoices.*in which this chat works, was gone when this message came/;
  expect(await say(first, 'And the new ones?')).toMatch(lost);
  await app.restart();
  expect(await say(first, 'Still?')).toMatch(lost);
  expect(await say(second, 'And the new ones?')).toMatch(lost);
  // Going on in a folder that is gone must not create it anew under its old name, where the user
  // would find an empty one beside the renamed one.
  expect(existsSync(folder)).toBe(false);
  const [answer] = app.manager.context.sessions.require(second.id).entries.slice(-1);
  // A fork takes over the state of the chat it comes from, so its agent must have both the
  // conversation and the note about the folder.
  const fork = await app.manager.forkSessionAtMessage(second.id, answer!.uuid);
  expect(await say(fork, 'Or so?')).toMatch(lost);

  await updateWorkingDirectory(app.manager.context, first.id, `${folder}-2026`);
  const { folders } = app.manager.context.sessions.require(first.id);
  // A link that was written before the rename still names the old path. The session's record of
  // its folders leads it to the same name in the new place.
  expect(followRenamedFolder(join(folder, 'Invoices.xlsx'), folders)).toBe(
    join(`${folder}-2026`, 'Invoices.xlsx'),
  );
  // The two matches are the notes that came with "And the new ones?" and "Still?", which are still
  // in the conversation. A third would mean that the folder counts as gone although it has been
  // chosen anew.
  expect((await say(first, 'Here they are')).match(/was gone when this message came/g)).toHaveLength(2);
  expect(app.outcomes.every(({ reason }) => reason === 'complete')).toBe(true);
});

test('after another folder is chosen, the agent works there, by its instructions', async () => {
  const app = await startSessionManager();
  const [former, chosen] = [tempDir(), tempDir()] as [string, string];
  // Each folder has an instruction of its own, so the request shows by which of them the agent is
  // working.
  for (const [folder, rule] of [
    [former, 'Rule of 10b'],
    [chosen, 'Rule of 10c'],
  ] as const)
    writeFileSync(join(folder, 'CLAUDE.md'), rule);
  const { id } = await app.create({ ...SONNET, workingDirectory: former });
  // The path in the command is relative. Where "test.md" turns up therefore shows in which folder
  // the engine really ran.
  const write = async (text: string) => {
    app.model.script(toolUse('Bash', { command: `echo ${text} > test.md` }), text);
    await app.turn({ id }, `Write ${text}`);
    return app.model.turns.at(-1)!.raw;
  };
  await write('first');
  await updateWorkingDirectory(app.manager.context, id, chosen);
  const { folders } = app.manager.context.sessions.require(id);
  // The former folder still exists, so this is a change of place and not a rename, and a path in
  // there must stay as it is.
  expect(followRenamedFolder(join(former, 'test.md'), folders)).toBe(join(former, 'test.md'));
  const told = await write('second');
  expect(told).toContain('Write first');
  // The old rule is still in the earlier conversation. The new one has to follow it, together with
  // the word that the old one no longer holds, or the agent would have two rules side by side.
  expect(told).toMatch(/Rule of 10b.*Rule of 10c.*Instructions no longer present/);
  const tests = () => [former, chosen].map((folder) => readFileSync(join(folder, 'test.md'), 'utf8').trim());
  expect(tests()).toEqual(['first', 'second']);

  // The restart follows without waiting for this call to finish. The third text, written in the
  // former folder, shows that the choice was kept.
  updateWorkingDirectory(app.manager.context, id, former);
  await app.restart();
  expect(await write('third')).toContain('Write second');
  // "third" has replaced "first" in the folder that was chosen again, while the other folder still
  // has what was written there.
  expect(tests()).toEqual(['third', 'second']);
});

test('after another folder is chosen, the agent hears what has become of the offer it wrote, not of another of that name', async () => {
  const app = await startSessionManager();
  const [berg, adler] = [tempDir(), tempDir()].map((folder) => join(folder, 'Offer.md')) as [string, string];
  for (const offer of [berg, adler]) writeFileSync(offer, '100 €');
  const { id } = await app.create({ ...NAMED, workingDirectory: dirname(berg) });
  // The link is relative, so it means the offer in the folder where the chat works at this moment.
  // It must go on meaning that one after the folder has changed.
  app.model.script('Here is the [offer](Offer.md).');
  await app.turn({ id }, 'Write the offer');
  updateWorkingDirectory(app.manager.context, id, dirname(adler));
  // The clock of the file system may be coarse. Without this wait, the correction could get the
  // same time as the earlier version and go unnoticed.
  await fileClockPasses();
  for (const offer of [berg, adler]) writeFileSync(offer, '120 €');
  await app.turn({ id }, 'What does it say now?');
  // Keeps what follows the phrase. If the note were missing, `told` would be undefined and the
  // check below would fail, so a missing note cannot pass for a right one.
  const [, told] = app.model.turns.at(-1)!.raw.split('changed these files');
  expect(told).toContain(inRaw(inRaw(berg)));
  expect(told).not.toContain(inRaw(inRaw(adler)));
});

test('after its folder was renamed, the agent hears of a correction in there, and of nothing that is gone', async () => {
  const app = await startSessionManager();
  // Each name is placed in a temporary folder of its own, so the rename changes the parent of the
  // folder too.
  const [former, present] = ['Berg', 'Berg GmbH'].map((name) => join(tempDir(), name)) as [string, string];
  mkdirSync(former);
  const session = await app.create({ ...NAMED, workingDirectory: former });
  app.model.script(toolUse('Bash', { command: 'echo 100 > Offer.md' }), 'Here is the [offer](Offer.md).');
  await app.turn(session, 'Write the offer');
  session.agent?.endEngine?.();
  await eventually(() => renameSync(former, present));
  updateWorkingDirectory(app.manager.context, session.id, present);
  await fileClockPasses();
  writeFileSync(join(present, 'Offer.md'), '120 €');
  await app.turn(session, 'What does it say now?');
  const { raw } = app.model.turns.at(-1)!;
  // The agent wrote the offer under the old path, and it must hear of the correction under the one
  // where it can open it now.
  expect(raw.split('changed these files')[1]).toContain(inRaw(inRaw(join(present, 'Offer.md'))));
  // The old path no longer exists, but its content has just moved. Telling the agent that it is
  // missing would contradict the note about the correction.
  expect(raw).not.toContain('no longer where they were');
});

test('a chat takes the long outputs of its commands along to another folder, and goes on there under a name in capitals', async () => {
  const app = await startSessionManager();
  const [folder, shouted] = ['docs', 'DOCS'].map((name) => join(tempDir(), name)) as [string, string];
  for (const each of [folder, shouted]) mkdirSync(each);
  const { id } = await app.create({ ...NAMED, workingDirectory: 'none' });
  // Sixty thousand lines are too much to go into the conversation, so the output is saved and the
  // conversation gets the path to it.
  app.model.script(toolUse('Bash', { command: 'seq 60000' }), 'Counted.');
  await app.turn({ id }, 'Count');
  updateWorkingDirectory(app.manager.context, id, folder);
  await app.turn({ id }, 'Thanks');
  const [, output] = /saved to: (.+?\.txt)/.exec(app.model.turns.at(-1)!.raw) ?? [];
  // The path is read from the request that came after the move, and what lies there must have the
  // end of the output too, not just a first part. `JSON.parse` undoes the escaping that the path
  // has in the raw request.
  expect(readFileSync(JSON.parse(`"${output}"`), 'utf8')).toContain('59999');

  // As on a Mac, where both names are one.
  symlinkSync(sdkProjectDirFromCwd(folder), sdkProjectDirFromCwd(shouted), 'junction');
  // Both names now lead to one and the same place. A move that first cleared its target, or
  // removed its source afterwards, would take the conversation with it.
  updateWorkingDirectory(app.manager.context, id, shouted);
  expect(await app.turn({ id }, 'And on')).toMatchObject({ reason: 'complete' });
  expect(app.model.turns.at(-1)?.raw).toContain('Thanks');
});

test('a chat goes on with its files after its own folder was renamed', async () => {
  const app = await startSessionManager();
  const { id } = await app.create({ ...SONNET, workingDirectory: 'none' });
  app.model.script(toolUse('Bash', { command: 'echo Paid > invoices.md' }), text('Sorted.'));
  await app.turn({ id }, 'Sort my invoices');
  const folder = app.manager.getSessionPath(id)!;
  // The folder is renamed in the course of the restart, while no engine is working in it.
  await app.restart(() => eventually(() => renameSync(folder, `${folder}-2026`)));
  app.model.script(toolUse('Bash', { command: 'cat invoices.md' }));
  // The chat is addressed by its new name, as its id follows the name of its folder.
  await app.turn({ id: `${id}-2026` }, 'Which are paid?');
  // The command uses a relative path, so "Paid" can come back only if the agent works in the
  // renamed folder.
  expect(lastToolResults(app.model.turns.at(-1)!).join()).toContain('Paid');
  expect(app.model.turns.at(-1)?.raw).not.toContain('was gone when this message came');
});

test('the agent hears once of each file that it has read and the user has corrected since', async () => {
  const app = await startSessionManager();
  const session = await app.create(NAMED);
  const terms = join(getMemoryDir(), '用語集.md');
  mkdirSync(getMemoryDir(), { recursive: true });
  writeFileSync(terms, '---\nname: 用語集\n---\n\nvalve = 弁\n');
  const read = toolUse('Read', { file_path: terms });
  // Counts the notes in the whole request, including those in the earlier conversation. The number
  // therefore grows with each new note and stays the same when nothing is added: 0, 1, 1 and 2
  // below.
  const notesOf = async (message: string) => {
    await app.turn(session, message);
    return app.model.turns.at(-1)!.raw.split('changed these files').length - 1;
  };
  app.model.script(
    read,
    toolUse('Edit', { file_path: terms, old_string: 'valve', new_string: 'Valve' }),
    'Translated.',
  );
  await notesOf('Translate chapter 1');
  // The agent itself made the edit after reading, so there is nothing that the user has corrected.
  expect(await notesOf('Chapter 2')).toBe(0);

  await fileClockPasses();
  appendFileSync(terms, 'seal = 軸封\n');
  await app.restart();
  expect(await notesOf('Chapter 3')).toBe(1);
  expect(app.model.turns.at(-1)?.raw).toMatch(/changed these files[^.]*用語集\.md/);
  // Still one, the note that came with chapter 3. The same correction is not told a second time.
  expect(await notesOf('Chapter 4')).toBe(1);

  // A copy keeps its time, as that of a version from before the agent's.
  writeFileSync(terms, 'valve = 弁座\n');
  // Sets a time long before the one at which the agent last had the text. A check for a newer time
  // would miss this, so a time that differs in either direction has to count.
  utimesSync(terms, 1_700_000_000, 1_700_000_000);
  expect(await notesOf('Chapter 5')).toBe(2);

  rmSync(terms);
  await notesOf('Chapter 6');
  // What is gone is reported with words of its own, as there is no content left that the agent
  // could read again.
  expect(app.model.turns.at(-1)?.raw).toMatch(/no longer where they were: [^.]*用語集\.md/);
});

test('the agent hears of what the user has corrected, or filed away, while it went on with other things', async () => {
  const app = await startSessionManager();
  const session = await app.create(NAMED);
  const [brief, signed] = [join(tempDir(), 'Brief.md'), join(tempDir(), 'Signed.md')];
  // Adds a step that changes nothing. It puts time between the agent's last write and its answer,
  // so a change made by the agent can be told from one made after it.
  const goOn = async () => {
    await fileClockPasses();
    return toolUse('Bash', { command: 'true' });
  };
  const write = toolUse('Bash', { command: `echo 90,000 > "${brief}"` });
  const answer = `It is [here](${brief}).`;
  app.model.script(write, goOn, answer);
  await app.turn(session, 'Write a draft');
  await app.turn(session, 'Thanks');
  // The agent wrote this version itself. That it went on with another step before answering does
  // not make it a change by the user.
  expect(app.model.turns.at(-1)!.raw).not.toContain('changed these files');

  app.model.script(
    write,
    async () => {
      await fileClockPasses();
      // The user's version comes after the agent's command has run and before the answer. Taking
      // stock at the end of the turn would count it as the agent's own work.
      writeFileSync(brief, '75,000');
      return goOn();
    },
    answer,
  );
  await app.turn(session, 'Write the brief');
  await app.turn(session, 'What is the sum?');
  expect(app.model.turns.at(-1)!.raw).toMatch(/changed these files[^.]*Brief\.md/);

  app.model.script(
    write,
    () => {
      // This time the document is moved away during the turn, and the answer still links to its
      // old path.
      renameSync(brief, signed);
      return goOn();
    },
    answer,
  );
  await app.turn(session, 'Once more');
  await app.turn(session, 'Add the witness');
  expect(app.model.turns.at(-1)!.raw).toMatch(/no longer where they were: [^.]*Brief\.md/);

  const options = ['Yes', 'No'].map((label) => ({ label, description: label }));
  const question = { question: 'Is Signed.md right?', header: 'Letter', multiSelect: false, options };
  app.model.script(
    toolUse('Read', { file_path: signed }),
    toolUse('AskUserQuestion', { questions: [question] }),
    goOn,
    `[It](${signed}) is ready.`,
  );
  await app.manager.sendMessage(session.id, 'Ask me');
  // The throw makes `eventually` try again until the question is there. It also narrows the type,
  // so that the request can be read from it.
  const asked = await eventually(() => {
    const [prompt] = session.pendingUserActionRequests;
    if (prompt?.type !== 'ask_user_question') throw new Error('Not asked yet');
    return prompt.request;
  });
  await fileClockPasses();
  // The agent has read the document and is waiting for the user. A correction made in that pause
  // must be reported, even though the same turn goes on afterwards.
  writeFileSync(signed, '80,000');
  const answers = { [asked.questions[0]!.id]: { answers: ['Yes'] } };
  await session.agent?.respondToUserInput(asked.requestId, { answers });
  await app.settled(app.outcomes.length + 1);
  await app.turn(session, 'Send it');
  // The answer to the question did not mention the change, so the agent has to learn of it with
  // the next message.
  expect(app.model.turns.at(-1)!.raw).toMatch(/changed these files[^.]*Signed\.md/);
});

test('the agent hears nothing of what it has changed itself, or was told before', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const session = await app.create({ ...NAMED, workingDirectory: folder });
  const [terms, letter] = [join(tempDir(), 'Terms.md'), join(folder, 'Letter.md')];
  writeFileSync(terms, '30 days');
  let told = 0;
  // Tells whether this message brought a new note. Earlier notes stay in the conversation, so the
  // count is compared with the last one. Before each reply the file clock moves on, which gives
  // every write of the agent a time of its own.
  const hears = async (message: string, ...replies: Reply[]) => {
    await fileClockPasses();
    app.model.script(
      ...replies.map((reply) => async () => {
        await fileClockPasses();
        return reply;
      }),
    );
    await app.turn(session, message);
    const before = told;
    told = app.model.turns.at(-1)!.raw.split('changed these files').length - 1;
    return told > before;
  };
  const rewrite = toolUse('Bash', { command: `echo Hello > "${letter}"` });
  const present = toolUse('mcp__session__present_work_result', { filePath: letter });
  const overload = apiError(529, 'overloaded_error', 'Overloaded');

  await hears('What are our terms?', `They are [here](${terms}).`);
  const write = toolUse('Write', { file_path: letter, content: 'Dear' });
  // The agent writes with one tool, overwrites with another, presents the letter and overwrites it
  // once more. Each of these gives it a new time, and none of them is the user's doing.
  expect(await hears('Write the letter', write, rewrite, present, rewrite, 'Written.')).toBe(false);
  // Cuts the time down to whole milliseconds, so that 1234.9 becomes 1234, and divides by 1000
  // because `utimesSync` takes seconds. Losing less than a millisecond like this must not pass for
  // a change.
  const rounded = Math.floor(statSync(letter).mtimeMs) / 1000;
  utimesSync(letter, rounded, rounded);
  // The turn ends in an error after the command has run. What the agent wrote in it still has to
  // count as its own when the next message comes.
  expect(await hears('Shorter', rewrite, overload)).toBe(false);
  expect(await hears('Go on')).toBe(false);

  await fileClockPasses();
  writeFileSync(letter, 'Hello Ada');
  expect(await hears('I have changed it', `Thanks, [it](${letter}) is better.`)).toBe(true);
  // The correction was told with the message before, and nothing has happened since.
  expect(await hears('Is it right?')).toBe(false);

  // What others put beside its files it has never had.
  writeFileSync(join(folder, 'Invoice.md'), '90');
  expect(await hears('Good')).toBe(false);

  const rename = toolUse('Bash', { command: `mv "${letter}" "${join(folder, 'Sent.md')}"` });
  // The agent moved the letter itself and then linked to the old name. It knows that the old path
  // is empty and need not hear it with the next message.
  await hears('It is sent', rename, `[Letter.md](${letter}) has a new name.`);
  await hears('Good');
  expect(app.model.turns.at(-1)!.raw).not.toContain('no longer where they were');
});

test('the agent hears of changes in what it has read, or a skill has shown it, and not of files beside that', async () => {
  const app = await startSessionManager();
  const session = await app.create(NAMED);
  const office = tempDir();
  const skills = join(app.workspace.rootPath, 'skills');
  // The three ways in which the agent gets to see a text here: it reads the first, calls the
  // second as a skill, and has the third through the command in the user's message.
  const shown = [
    join(office, 'Our clients.md'),
    join(skills, 'bills', 'SKILL.md'),
    join(skills, 'letters', 'SKILL.md'),
  ];
  // Writes the same text to all three and to a diary beside the first. The skills take their name
  // from their folder, so that "bills" and "letters" can be called.
  const put = (text: string) => {
    for (const file of [...shown, join(office, 'diary.md')]) {
      mkdirSync(dirname(file), { recursive: true });
      writeFileSync(file, `---\nname: ${basename(dirname(file))}\ndescription: Writes\n---\n${text}`);
    }
  };
  put('Anna: 200');
  app.model.script(
    toolUse('Read', { file_path: shown[0] }),
    toolUse('Skill', { skill: 'bills' }),
    'She pays 200.',
  );
  await app.turn(session, '/letters What does Anna pay?');
  await fileClockPasses();
  put('Anna: 220');
  await app.turn(session, 'Write the bill');
  const told = app.model.turns.at(-1)!.raw.split('changed these files').at(-1)!;
  for (const file of shown) expect(told).toContain(inRaw(inRaw(file)));
  // The diary was changed together with the others, but the agent has not seen it. Being next to
  // something it has read is not enough.
  expect(told).not.toContain('diary.md');
});

test('an event during a turn wakes the agent after it, without a user row', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const gate = Promise.withResolvers<void>();
  // The answer waits at the gate, so the event arrives while the turn is certainly still running.
  // The second reply is for the turn that the event brings about.
  app.model.script([stall(gate.promise), text('Drafted.')], 'Sent, then.');
  await app.manager.sendMessage(session.id, 'Draft it');
  await app.manager.dispatchSystemEvent({
    sessionId: session.id,
    cardId: 'card',
    actionKind: 'email',
    resolution: 'executed',
    // Before the application was closed.
    sentAt: Date.parse('2026-03-05T12:00:00Z'),
    wakesAgent: true,
  });
  gate.resolve();

  await app.settled(2);
  // The date is that of `sentAt` and not of the delivery, as the agent has to know when the mail
  // really went out.
  expect(app.model.turns[1]?.raw).toContain('(email, card) was executed on Mar 5, 2026');
  // The row of the event stands where it came in, above the answer that was still being written.
  // The wake turn adds its answer and no message of a user.
  expect(transcriptOf(session)).toEqual([
    'user: Draft it',
    'action_card_resolution',
    'assistant: Drafted.',
    'assistant: Sent, then.',
  ]);
  expect(session.entries[1]).toHaveProperty('deliveredAt');
  // The user may well be there after a turn that they began, so the agent can still ask them. The
  // next test has the opposite case.
  expect(app.model.turns[1]?.raw).toContain('AskUserQuestion');
});

test('an agent that an automation started is woken without the means to ask', async () => {
  const app = await startSessionManager();
  const session = await app.create({ ...SONNET, triggeredBy: { automationId: 'digest' } });
  await app.turn(session, 'Draft it', { unattended: true });
  const card = { cardId: 'card', actionKind: 'email' };
  // Nobody has replied in time, and this wakes the agent in a chat where nobody may be looking
  // either.
  await app.manager.dispatchAwaitedReplyResolution({ sessionId: session.id, ...card, outcome: 'timeout' });
  await app.settled(2);
  expect(app.model.turns[1]?.raw).toContain('Nobody is watching');
  // The tool must be absent from the whole request. An agent that could call it would wait for an
  // answer that does not come.
  expect(app.model.turns[1]?.raw).not.toContain('AskUserQuestion');
});

test("a card that is resolved while a tool runs keeps its place in the agent's work", async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  app.model.script(toolUse('Bash', { command: 'until [ -e go ]; do sleep 0.05; done' }), 'Finished.');
  await app.manager.sendMessage(session.id, 'Work');
  await eventually(() => expect(transcriptOf(session)).toContain('tool_use: Bash'));
  const card = { cardId: 'card', actionKind: 'email', resolution: 'dismissed' } as const;
  // Without `wakesAgent` the event is just put into the chat. One outcome is expected in all, that
  // of the turn already running.
  await app.manager.dispatchSystemEvent({ sessionId: session.id, ...card });
  writeFileSync(join(app.manager.getSessionPath(session.id)!, 'go'), '');
  await app.settled(1);

  const expected = [
    'user: Work',
    'tool_use: Bash',
    'action_card_resolution',
    'tool_result',
    'assistant: Finished.',
  ];
  // The row comes between the call and its result, since the card was resolved while the command
  // was running. The restart below must not sort it to another place.
  expect(transcriptOf(session)).toEqual(expected);
  await app.restart();
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toEqual(expected);
});

test('an event that a stop kept from the agent is told in the next turn', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const event = {
    sessionId: session.id,
    cardId: 'card',
    actionKind: 'email',
    resolution: 'executed',
  } as const;
  // The chat is at rest, and the event does not wake the agent, so it waits to be told with the
  // next message.
  await app.manager.dispatchSystemEvent(event);
  await app.manager.sendMessage(session.id, 'Hello');
  // The message that should have taken the event along is stopped. The event must not count as
  // told by this.
  await app.manager.cancelProcessing(session.id);
  await app.turn(session, 'Again');
  expect(app.model.turns.at(-1)?.raw).toContain(
    'The action card you prepared (email, card) was executed on ',
  );
});

test('work that the engine starts by itself ends idle too', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const command = 'until [ -e go ]; do sleep 0.05; done';
  app.model.script(toolUse('Bash', { command, run_in_background: true }), 'Started.', 'It has finished.');
  await app.turn(session, 'Run it in the background');
  // Ends the command after the turn is over, so the engine turns to the model without a message
  // from anyone.
  writeFileSync(join(app.manager.getSessionPath(session.id)!, 'go'), '');

  await eventually(() =>
    expect([transcriptOf(session).at(-1), session.sessionState]).toEqual([
      'assistant: It has finished.',
      'idle',
    ]),
  );
  // The further answer was the engine's own doing. Whoever waits for the outcome of a message must
  // not get a second one for it.
  expect(app.outcomes).toHaveLength(1);
});

test('a failure stays above what the agent makes of its command in the background, which can be retried', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const command = 'until [ -e go ]; do sleep 0.05; done';
  app.model.script(toolUse('Bash', { command, run_in_background: true }));
  // The first request has no tool call in it and passes, so the command does start. Every later
  // one contains its id and is refused, so the turn fails while the command is still running.
  const allowRequests = app.model.intercept(({ raw }) =>
    raw.includes('toolu_') ? apiError(400, 'invalid_request_error', 'Not today') : undefined,
  );
  await app.turn(session, 'Run it in the background');
  const failed = [
    'user: Run it in the background',
    'tool_use: Bash',
    'tool_result',
    expect.stringMatching(/^ostral_error/),
    'task_notification',
  ];
  writeFileSync(join(app.manager.getSessionPath(session.id)!, 'go'), '');
  // The end of the command sets the agent to work again, and it is refused again. The second error
  // stands below the notification, and the first one keeps its place.
  await eventually(() => expect(transcriptOf(session)).toEqual([...failed, failed[3]]));
  await eventually(() => expect(session.sessionState).toBe('idle'));
  allowRequests();
  app.model.script('It has finished.');
  await app.manager.retryLastMessage(session.id);
  await app.settled(2);
  // The retry replaces the newest error. The one above the notification belongs to the earlier
  // attempt and stays.
  expect(transcriptOf(session)).toEqual([...failed, 'assistant: It has finished.']);
});

test('a command that ends just as it moves to the background does not run on there', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // The command takes 1.02 seconds with a limit of 1, so it ends about 20 milliseconds after it
  // was moved to the background. The news of its end can then cross with that of its move.
  app.model.script(toolUse('Bash', { command: 'sleep 1.02', timeout: 1000 }), 'Counted.');
  await app.turn(session, 'Count them');
  await eventually(() => expect(transcriptOf(session)).toContain('task_notification'));
  // If the end were handled before the task was listed, nothing would take it off the list later,
  // and the chat would look busy for good.
  await eventually(() => expect(session.backgroundTasks).toEqual([]));
});

test('a helper that is asked again once it has finished is at work in the background again', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const helper = { description: 'Search', prompt: 'Search the cellar', run_in_background: true };
  app.model.script(toolUse('Agent', helper));
  await app.turn(session, 'Find it');
  await eventually(() => expect(transcriptOf(session)).toContain('task_notification'));
  await eventually(() => expect(session.sessionState).toBe('idle'));

  // Holds up the helper, whose conversation does not contain the user's "Find it". The main
  // agent's requests contain both texts and go through.
  app.model.intercept(({ raw }) =>
    raw.includes('And the attic') && !raw.includes('Find it') ? [stall()] : undefined,
  );
  // The helper is addressed by the id in the notification of its first end, and the same id has to
  // be listed again below.
  const to = session.entries.map(getTaskNotificationTaskId).find(Boolean);
  app.model.script(toolUse('SendMessage', { to, message: 'And the attic', summary: 'The attic' }));
  await app.manager.sendMessage(session.id, 'Go on');
  await eventually(() => expect(session.backgroundTasks).toMatchObject([{ id: to, type: 'agent' }]));
});

test('a command in the background neither sets the agent of an archived chat to work nor ends another one', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const run = (command: string) => toolUse('Bash', { command, run_in_background: true });
  // One command ends when the test says so, the other goes on. The second is there to show whether
  // dealing with the first takes it down too.
  app.model.script([run('until [ -e go ]; do sleep 0.05; done'), run('tail -f /dev/null')], 'Started.');
  await app.turn(session, 'Run them in the background');
  // As where one ends before archiving has stopped it.
  session.isArchived = true;
  // If the agent of the archived chat were set to work, its request would stall here. The one with
  // the user's "And?" goes through.
  app.model.intercept(({ raw }) => (raw.includes('And?') ? undefined : [stall()]));
  const stop = vi.spyOn(session.agent!, 'forceAbort');
  writeFileSync(join(app.manager.getSessionPath(session.id)!, 'go'), '');
  // Waits for the abort that keeps the engine from going on by itself; the spy still lets the real
  // call happen.
  await eventually(() => expect(stop).toHaveBeenCalled());
  await app.turn(session, 'And?');
  // The first five rows are left out: the message, two calls and their two results.
  expect(transcriptOf(session).slice(5)).toEqual([
    'assistant: Started.',
    'task_notification',
    'user: And?',
    'assistant: Done.',
  ]);
  // The agent was not set to work by the end of its command, so it has to learn of it with the
  // message that follows.
  expect(app.model.turns.at(-1)?.raw).toContain('task-notification');
  expect(session.backgroundTasks).toHaveLength(1);
});

test('an agent that goes on after a failed turn, as its helper has finished, can be stopped', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const found = Promise.withResolvers<string>();
  app.model.intercept(({ raw }) =>
    raw.includes('Search high and low') && !raw.includes('toolu_') ? found.promise : undefined,
  );
  const helper = { description: 'Search', prompt: 'Search high and low', run_in_background: true };
  // The second reply fails the turn while the helper is still searching. The third is for the
  // request that the engine makes once the helper has finished.
  app.model.script(toolUse('Agent', helper), () => apiError(529, 'overloaded_error', 'Overloaded'), [
    text('So I will'),
    stall(),
  ]);
  expect(await app.turn(session, 'Find it')).toMatchObject({ reason: 'error' });
  found.resolve('In the cellar.');
  await eventually(() => expect(session.streamingText).toBe('So I will'));
  // The turn has its outcome already, but the agent is at work again. The session has to say so,
  // or the user would have no way to stop it.
  expect(session.sessionState).toBe('running');
  await app.manager.cancelProcessing(session.id);
  // The session's own state is not proof enough. This waits until the model's side has seen the
  // request close, so the stop has reached the engine.
  await app.model.turns.at(-1)?.closed;
});

test('a turn goes on while a sub-agent works in silence, and ends with the answer', async () => {
  const app = await startSessionManager();
  const session = await app.create();
  const found = Promise.withResolvers<string>();
  app.model.intercept(({ raw }) =>
    raw.includes('Search high and low') && !raw.includes('toolu_') ? found.promise : undefined,
  );
  app.model.script(
    toolUse('Agent', { description: 'Search', prompt: 'Search high and low' }),
    () => {
      // The helper answers one second after the quiet window's backstop would have run out. If
      // silence alone ended the turn, "Somebody is looking." would be the last row.
      setTimeout(found.resolve, QUIET_WINDOW_FAST_BACKSTOP_MS + 1000, 'In the cellar.');
      return 'Somebody is looking.';
    },
    'It is in the cellar.',
  );
  await app.turn(session, 'Find it');
  expect(transcriptOf(session).at(-1)).toBe('assistant: It is in the cellar.');
});

test('without its catalog an unattended send is declined, while the user and the heartbeat can go on', async () => {
  const unreachable = () => Promise.reject(new Error('Catalog fetch failed: 500'));
  const app = await startSessionManager({
    managedCatalog: {
      buildManagedMcpServers: unreachable,
      fetchIntegrationsCatalog: unreachable,
      isRetryableManagedCatalogError: () => true,
    },
  });
  const session = await app.create(SONNET);
  // Nobody is there to notice that the apps are missing, so the message is declined and not
  // answered with half the tools.
  await app.manager.sendMessage(session.id, 'Daily digest', undefined, undefined, { unattended: true });
  expect(transcriptOf(session).at(-1)).toContain(
    "Couldn't load your connected apps (temporary network issue)",
  );
  // Declined before a turn has begun: the session is idle, there is no outcome, and the model was
  // not asked.
  expect([session.sessionState, app.outcomes, app.model.turns]).toEqual(['idle', [], []]);

  expect(await app.turn(session, 'Hello')).toMatchObject({ reason: 'complete' });
  // A user who is present gets an answer, and the agent is told what it lacks, so that it does not
  // take the apps for not connected.
  expect(app.model.turns.at(-1)?.raw).toContain('could not be loaded for this message');

  const heartbeat = await app.create({ ...SONNET, label: HEARTBEAT_SESSION_LABEL, hidden: true });
  // Also unattended, yet it goes through, in contrast to the digest above. The empty object below
  // matches the outcome of "Hello", which came first.
  await app.manager.sendMessage(heartbeat.id, 'Run heartbeat check', undefined, undefined, {
    unattended: true,
    internalCaller: true,
    modelContextBlocks: [createOstralContextBlock('heartbeat', 'Look around')],
  });
  await eventually(() => expect(app.outcomes).toMatchObject([{}, { reason: 'complete' }]));
});

test('an armed outage fails one turn without reaching the engine', async () => {
  // Returns a run once and undefined after that, so the first turn fails and the second is an
  // ordinary one.
  const consumeApiOutageScenario = vi.fn().mockReturnValueOnce({ runId: 'run' });
  const app = await startSessionManager({
    testScenarios: { consumeApiOutageScenario, consumeAuthFailureScenario: () => null },
  });
  const session = await app.create(SONNET);
  perf.setEnabled(true);
  // The measurements are shared with other tests in the same process, so they are switched off
  // even when this test fails.
  onTestFinished(() => perf.setEnabled(false));
  expect(await app.turn(session, 'Hello')).toMatchObject({ reason: 'error', errorTitle: 'API Overloaded' });
  const span = perf.getRecentMetrics().findLast(({ name }) => name === 'session.sendMessage');
  expect(span?.marks.at(-1)?.name).toBe('chat.injected_error');
  expect(span?.metadata).toMatchObject({ injected_scenario: 'api_outage_529' });
  // The error is made before the engine is reached, so the model has not seen a request.
  expect(app.model.turns).toEqual([]);
  expect(await app.turn(session, 'Hello')).toMatchObject({ reason: 'complete' });
});

test('the instructions and tools of a new chat are those of the chat before, so that they cost little', async () => {
  const app = await startSessionManager();
  for (const text of ['One', 'Another']) await app.turn(await app.create(SONNET), text);
  const [first, second] = app.model.turns.map(({ body: { system, tools } }) => ({ system, tools }));
  // The provider can reuse what it has cached only for a beginning that is exactly the same. A
  // date, an id or another order of the tools in here would make each new chat pay for all of it
  // again.
  expect(second).toEqual(first);
});

test('a compaction is counted and shown, keeps the earlier rows, and says so when there is nothing to do', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  await app.turn(session, '/compact');
  await app.turn(session, 'One');
  await app.turn(session, 'Two');
  expect(await app.turn(session, '/compact')).toMatchObject({ reason: 'complete' });
  // The first "/compact" found nothing to do and must not be counted, although it was a turn too.
  expect(session.compactionCount).toBe(1);
  // The figure was that of the conversation before.
  expect(session.tokenUsage?.inputTokens).toBe(0);
  // The reload is begun but not awaited, so the notice is added while it is reading. A reload that
  // simply put its result in place of the entries would lose that row.
  const reload = reloadAuthoritativeSession(app.manager.context, session);
  emitOstralNotice(app.manager.context, session, { message: 'Meanwhile', level: 'info' });
  await reload;
  expect(transcriptOf(session).at(-1)).toBe('ostral_notice: Meanwhile');
  await app.turn(session, 'Three');
  expect(session.tokenUsage?.inputTokens).toBeGreaterThan(0);
  // The rows from before the boundary are still shown to the user, even though the agent goes on
  // with a summary of them.
  expect(transcriptOf(session).filter((row) => !row.startsWith('assistant'))).toEqual([
    'user: /compact',
    'ostral_notice: No messages to compact',
    'user: One',
    'user: Two',
    'compact_boundary',
    'ostral_notice: Meanwhile',
    'user: Three',
  ]);
});

test('only our own commands reach the engine as commands; any other "/word" is text, and the chat goes on', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // The engine has commands of its own by the names of the second and third text. Run as such,
  // they would empty the conversation or change the model instead of getting an answer; the last
  // is a path that merely begins with a slash.
  const texts = ['One', '/clear', '/model haiku', '/home/me/notes.txt'];
  for (const text of texts) await app.turn(session, text);
  const rows = texts.flatMap((text) => [`user: ${text}`, 'assistant: Done.']);
  expect(transcriptOf(session)).toEqual(rows);

  await app.turn(session, '/goal ship it');
  // This one does reach the engine as a command, and the row with the state of the goal comes
  // above the user's message. The rows before it are untouched.
  expect(transcriptOf(session)).toEqual([...rows, 'goal_status', 'user: /goal ship it', 'assistant: Done.']);
});
