/*
 * Drives the RPC handlers against a scripted model and checks what the pages, the disk and the
 * model get to see. Each test starts its own manager through startSessionHandlers, opens sessions
 * on it and scripts the model before it sends. A send answers before its turn has ended, so later
 * effects are awaited with eventually, while direct checks hold for effects that must be complete
 * when a call resolves.
 */
import { spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getSessionDraft } from '@ostral/shared/config/drafts';
import { getSessionPath, ostralSidecarPath } from '@ostral/shared/sessions/session-paths';
import { writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { watchEngines } from '@ostral/testkit/engines';
import { lastingCommand } from '@ostral/testkit/lasting-command';
import { needs } from '@ostral/testkit/needs';
import { dataOf } from '@ostral/testkit/response-data';
import { stall, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { archiveSession } from '../metadata/flag-and-archive';
import { upsertTaskInputRequest } from '../prompts/task-requests';
import { eventually } from '../session-manager.fixture';
import { startSessionHandlers } from './session-rpc.fixture';

test('a send to an unknown session is refused rather than lost', async () => {
  const { rpc } = await startSessionHandlers();
  // The refusal has to come in the answer itself: once a send is handed over, its failure no
  // longer reaches the caller.
  expect(await rpc['session.sendMessage']({ sessionId: 'nobody', message: 'Hi' })).toMatchObject({
    error: { category: 'resource_not_found' },
  });
});

test('a draft stays until its chat has the message on disk, and the next one is not taken for it', async () => {
  const { rpc, open } = await startSessionHandlers();
  const { sessionId, session, send } = await open();
  await rpc['session.setDraft']({ sessionId, text: 'Plan the trip' });
  // Not awaited, so the delete is called while the send may still be under way. The sidecar is
  // read straight after the delete, without eventually, so the message must be on disk by the time
  // the delete answers.
  void send('Plan the trip');
  await rpc['session.deleteDraft']({ sessionId });
  const stored = readFileSync(ostralSidecarPath(session.workspace.rootPath, sessionId), 'utf8');
  expect([getSessionDraft(sessionId), stored]).toEqual([null, expect.stringContaining('Plan the trip')]);

  // The delete is begun but awaited only after the new draft is set. It may therefore come to its
  // work when 'And' is already stored, and has to leave that text alone.
  const deleted = rpc['session.deleteDraft']({ sessionId });
  await rpc['session.setDraft']({ sessionId, text: 'And' });
  await deleted;
  expect(getSessionDraft(sessionId)).toBe('And');
});

test('the folder shows and reports the files of the user, not the records of the application', async () => {
  const { rpc, open, filesChanged } = await startSessionHandlers();
  const { sessionId, session } = await open();
  await rpc['session.watchFiles']({ sessionId });
  await rpc['session.setNotes']({ sessionId, content: 'Remember' });
  writeFiles(getSessionPath(session.workspace.rootPath, sessionId), {
    'data/table.csv': 'a,b',
    '.secret': '',
  });

  await eventually(() => expect(filesChanged).toHaveBeenCalledWith(sessionId));
  expect(dataOf(await rpc['session.getNotes']({ sessionId }))).toBe('Remember');
  // Folders sort before files, and 'a,b' is 3 bytes. toMatchObject compares the length of arrays
  // too, so .secret or a session record in the list would fail here.
  expect(dataOf(await rpc['session.getFiles']({ sessionId }))).toMatchObject([
    { name: 'data', children: [{ name: 'table.csv', size: 3 }] },
    { name: 'notes.md' },
  ]);
});

test("the agent's question is answered once", async () => {
  const { rpc, open, model } = await startSessionHandlers();
  const { sessionId, session, send } = await open();
  const options = ['Tea', 'Coffee'].map((label) => ({ label, description: label }));
  model.script(
    toolUse('AskUserQuestion', {
      questions: [{ question: 'Which?', header: 'Drink', multiSelect: false, options }],
    }),
  );
  await send('Ask me');
  // Throwing makes eventually try again until the tool call of the model has become a pending
  // request.
  const { requestId, questions } = await eventually(() => {
    const [prompt] = session.pendingUserActionRequests;
    if (prompt?.type !== 'ask_user_question') throw new Error('Not asked yet');
    return prompt.request;
  });

  // Answers are keyed by question id. 'Oolong' is neither of the two options, so this also covers
  // an answer in the user's own words.
  const respond = () =>
    rpc['session.respondToUserInput']({
      sessionId,
      requestId,
      response: { answers: { [questions[0]!.id]: { answers: ['Oolong'] } } },
    });
  // As in a run that the user has retried. With the answer it is theirs, and no clean-up deletes it.
  session.triggeredBy = { automationId: 'digest' };
  expect(dataOf(await respond())).toBe(true);
  expect([session.pendingUserActionRequests, session.triggeredBy]).toEqual([[], undefined]);
  // The request is gone after the first answer, so the same call now yields false rather than an
  // error.
  expect(dataOf(await respond())).toBe(false);
  // Turn 0 asked the question; turn 1 is the request that carries the answer back to the model.
  await eventually(() => expect(model.turns[1]?.raw).toContain('Oolong'));
});

test("a task's question needs no running agent: its answer resumes the task", async () => {
  const { rpc, open, model, context } = await startSessionHandlers();
  const { sessionId, session } = await open({ todoTaskId: 'task' });
  // The input is spread last, so a case can replace the task id or add a request id. The first two
  // calls below are refused, and only the plain one leaves a pending request.
  const ask = (input: object) =>
    upsertTaskInputRequest(context, { sessionId, taskId: 'task', message: 'Which account?', ...input });
  expect(ask({ taskId: 'other' })).toMatchObject({ message: expect.stringContaining('not attached') });
  expect(ask({ requestId: 'unknown' })).toMatchObject({ message: expect.stringContaining('is stale') });
  ask({});

  const requestId = session.pendingUserActionRequests[0]?.requestId;
  expect(
    dataOf(
      await rpc['session.respondToUserInput']({
        sessionId,
        requestId,
        response: { answers: { q: { answers: [' '] } } },
      }),
    ),
  ).toBe(true);
  // No message was sent in this test, so turn 0 can only have been started by the answer.
  await eventually(() => expect(model.turns[0]?.raw).toContain('task_input_response'));
  expect(model.turns[0]?.raw).toContain('(No answer provided.)');
  expect(session.pendingUserActionRequests).toEqual([]);
});

test('a stop takes the background tasks off the list', async () => {
  const { open, model, manager } = await startSessionHandlers();
  const { sessionId, session, send } = await open();
  // The stalled second reply keeps the turn open after the shell has started, so the cancel meets
  // a running turn.
  model.script(toolUse('Bash', { command: 'sleep 600', run_in_background: true }), stall());
  await send('Start it');
  await eventually(() => expect(session.backgroundTasks).toHaveLength(1));
  await manager.cancelProcessing(sessionId);
  // Checked without eventually: the list must be empty as soon as cancelProcessing has resolved.
  expect(session.backgroundTasks).toEqual([]);
});

test('so does a crash of the engine between turns', async () => {
  const engines = watchEngines();
  const { open, model, manager } = await startSessionHandlers();
  const { session, send } = await open({ name: 'Named, so that no second engine is started for a title' });
  model.script(toolUse('Bash', { command: lastingCommand(), run_in_background: true }));
  await send('Start it');
  // Waits for an idle session that still has its shell, so that the crash falls between turns and
  // not within one.
  await eventually(() =>
    expect(session).toMatchObject({ sessionState: 'idle', backgroundTasks: [{ type: 'shell' }] }),
  );
  // A background task counts as work even while the session is idle.
  expect(manager.hasWorkUnderWay()).toBe(true);
  // SIGKILL cannot be handled by the process, so the engine gets no chance to report that its
  // tasks have ended.
  engines.at(-1)?.kill('SIGKILL');
  await eventually(() => expect(session.backgroundTasks).toEqual([]));
  expect(manager.hasWorkUnderWay()).toBe(false);
});

test('what runs in the background outlasts the archiving of its chat, and ends when the user stops it', async () => {
  const { open, model, manager, rpc } = await startSessionHandlers();
  const { sessionId, session, send } = await open();
  model.script(toolUse('Bash', { command: lastingCommand(), run_in_background: true }));
  await send('Start it');
  await eventually(() => expect(session).toMatchObject({ sessionState: 'idle', backgroundTasks: [{}] }));
  await archiveSession(manager.context, sessionId);
  // The task must still be listed once archiving has resolved; only the stop below takes it off.
  expect(session.backgroundTasks).toHaveLength(1);
  await rpc['session.stopTask']({ sessionId, taskId: session.backgroundTasks[0]?.id });
  await eventually(() => expect(session.backgroundTasks).toEqual([]));
});

test('killing a background shell spares a stranger with the same command', async () => {
  needs('/bin/sh');
  const { rpc, open, model } = await startSessionHandlers();
  const { sessionId, session, send } = await open();
  const pidFile = join(tempDir(), 'pid');
  // Both shells run the same text, but only the agent's writes its pid, because STRANGER is set
  // for the other. The closing true means that sleep is not the last command, so the shell cannot
  // replace itself with it and stays alive under the recorded pid.
  const command = `[ -n "$STRANGER" ] || echo $$ > ${pidFile}; sleep 600; true`;
  // A detached child leads its own process group, so the negative pid in the clean-up ends the
  // shell together with its sleep.
  const stranger = spawn('sh', ['-c', command], { env: { ...process.env, STRANGER: '1' }, detached: true });
  onTestFinished(() => void process.kill(-stranger.pid!));

  model.script(toolUse('Bash', { command, run_in_background: true }));
  await send('Start it');
  await eventually(() => expect(session.backgroundTasks.length > 0 && existsSync(pidFile)).toBe(true));
  expect(
    dataOf(await rpc['session.killShell']({ sessionId, shellId: session.backgroundTasks[0]?.id })),
  ).toEqual({ success: true });

  // Signal 0 delivers nothing and only tests whether the pid exists; kill throws once the shell is
  // gone.
  await eventually(() => expect(() => process.kill(Number(readFileSync(pidFile, 'utf8')), 0)).toThrow());
  expect(session.backgroundTasks).toEqual([]);
  // Both fields are null while a process runs. exitCode also stays null after a death by signal,
  // so signalCode has to be looked at as well.
  expect(stranger.exitCode ?? stranger.signalCode).toBeNull();
});
