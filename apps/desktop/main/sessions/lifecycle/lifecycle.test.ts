/*
 * Runs a whole session manager against a scripted model and checks what chats leave on disk, in
 * memory and in the requests sent to the model. Tests queue replies with `app.model.script`, run
 * turns, and read `app.model.turns` to see what the engine really passed on. `app.restart()` makes
 * the state come back from disk, so whatever is expected after it must have been stored. Where a
 * test moves, copies or removes folders by hand, it first waits for `flushAllSessions`, because
 * writes are still pending when a turn ends.
 */
import {
  chmodSync,
  cpSync,
  existsSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { answerDraftId } from '@ostral/core/sessions/answer-draft';
import { followRenamedFolder } from '@ostral/core/sessions/renamed-folders';
import { getOstralSdkConfigDir } from '@ostral/shared/agent/launch/sdk-config';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { getAllDraftFiles, setDraftFiles, writeDraftFile } from '@ostral/shared/config/draft-files';
import { getAllSessionDrafts, setSessionDraft } from '@ostral/shared/config/drafts';
import { removeWorkspace } from '@ostral/shared/config/remove-workspace';
import { setSetting } from '@ostral/shared/config/settings';
import { ensureBackendWorkspacesLocal } from '@ostral/shared/config/workspace-sync';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { loadWorkspaceConfig, saveWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import { needs } from '@ostral/testkit/needs';
import { inRaw, lastToolResults, stall, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { resolveLocalClaudeSdkTranscriptPath } from '../../session-runtime/local/runtime-binding';
import { destroyManagedAgents } from '../connections/agent-credentials';
import { renameSession } from '../metadata/session-settings';
import { upsertTaskInputRequest } from '../prompts/task-requests';
import { eventually, startSessionManager, transcriptOf } from '../session-manager.fixture';
import { getSessionHydrationPayload } from './read-sessions';

test('a session is answered, titled, forked, reopened and deleted in mid-turn', async () => {
  const app = await startSessionManager();
  const session = await app.create();
  app.model.script('First answer.', 'Second answer.');
  await app.turn(session, 'First question');
  // The title comes apart from the answer, so it is polled for. The fork below takes its name from
  // it.
  await eventually(() => expect(session.name).toBe('Scripted reply'));
  await app.turn(session, 'Second question');

  // `entries[0]` is the user's question, and a chat can be forked only at a final answer.
  await expect(app.manager.forkSessionAtMessage(session.id, session.entries[0]!.uuid)).rejects.toThrow(
    'non-final',
  );
  // `entries[1]` is the first answer. The second question and its answer already exist and must
  // stay behind.
  const fork = await app.manager.forkSessionAtMessage(session.id, session.entries[1]!.uuid);
  expect(fork).toMatchObject({ name: 'Fork: Scripted reply', connectionBinding: { kind: 'bound' } });
  expect(transcriptOf(fork)).toEqual(['user: First question', 'assistant: First answer.']);

  await app.restart();
  expect(app.manager.getSessions(app.workspace.id).map(({ id }) => id)).toEqual([fork.id, session.id]);
  await app.turn(fork, 'Another way');
  // The engine's own history has to be cut at the same point as the visible transcript, and the
  // restart in between must not bring the rest back.
  expect(app.model.turns.at(-1)?.raw).toContain('First answer.');
  expect(app.model.turns.at(-1)?.raw).not.toContain('Second question');

  // Taken now because the path is still needed once the session is gone.
  const folder = app.manager.getSessionPath(fork.id)!;
  app.model.script(stall());
  await app.manager.sendMessage(fork.id, 'Take your time');
  await app.manager.sendMessage(fork.id, 'Never sent');
  // Two turns of the session, "Another way" and the stalled one make four. "Never sent" arrives
  // while the fourth is held open.
  await eventually(() => expect(app.model.turns).toHaveLength(4));
  await app.manager.deleteSession(fork.id);
  // Only when the stalled request has closed and late writes are flushed does a missing folder
  // prove anything: a write after the deletion could create it again.
  await app.model.turns[3]?.closed;
  await app.manager.flushAllSessions();
  expect(existsSync(folder)).toBe(false);
  expect(app.pushed.at(-1)).toMatchObject({ patch: { kind: 'session_deleted' } });
  expect(app.outcomes.at(-1)).toMatchObject({ reason: 'interrupted', interruptedBy: 'silent_stop' });

  // The engine keeps its transcripts outside the session folders, so their removal has to be
  // checked separately.
  const transcripts = () =>
    readdirSync(join(getOstralSdkConfigDir(), 'projects'), { recursive: true, encoding: 'utf8' }).filter(
      (path) => path.endsWith('.jsonl'),
    );
  // Two chats have run and one was deleted, so one transcript is left until the workspace closes.
  expect(transcripts()).toHaveLength(1);
  await app.manager.closeWorkspace(app.workspace);
  expect(transcripts()).toEqual([]);
});

// After a move the chat's id exists in one workspace, after a copy in two. Closing the first
// workspace must spare the chat in both cases.
test.each([renameSync, (from: string, to: string) => cpSync(from, to, { recursive: true })])(
  'a chat that was moved or copied to another workspace by hand outlives its first one',
  async (bring) => {
    const app = await startSessionManager();
    const session = await app.create();
    app.model.script('First answer.');
    await app.turn(session, 'First question');
    // The agent is ended and the writes flushed before the folder is touched, so that what is
    // brought over is the complete chat.
    await destroyManagedAgents(app.manager.context);
    await app.manager.flushAllSessions();
    ensureBackendWorkspacesLocal([app.workspace, { id: 'other', name: 'Other' }]);
    const other = getWorkspaces()[1]!;
    // Windows moves no folder in which a program works, and the agent takes a moment to go.
    await eventually(() =>
      bring(app.manager.getSessionPath(session.id)!, getSessionPath(other.rootPath, session.id)),
    );
    const receipt = { type: 'text', name: 'a.txt', path: 'a.txt', mimeType: 'text/plain', size: 1 } as const;
    // Draft files are stored under the session id alone. That id now lives on in the other
    // workspace, so closing the first must not take them.
    setDraftFiles(session.id, [{ ...receipt, keptAs: await writeDraftFile('Receipt') }]);
    await app.manager.closeWorkspace(app.workspace);
    await removeWorkspace(app.workspace.id);
    expect(getAllDraftFiles()).toHaveProperty(session.id);

    await app.restart();
    await app.turn(session, 'Second question');
    expect(app.model.turns.at(-1)?.raw).toContain('First answer.');
  },
);

test('a letter that a chat has handed over outlives the chat in whose folder it lay, with its corrections', async () => {
  const app = await startSessionManager();
  const [older, newer] = [await app.create(), await app.create()];
  // The letter lies in the older chat's folder, while the newer chat is the one that presents it.
  const letter = join(app.manager.getSessionPath(older.id)!, 'letter.md');
  writeFileSync(letter, 'Dear');
  app.model.script(toolUse('mcp__session__present_work_result', { filePath: letter }));
  await app.turn(newer, 'Where is my letter?');
  const fork = () => app.manager.forkSessionAtMessage(newer.id, newer.entries.at(-1)!.uuid);
  const earlierFork = await fork();
  // Changed after the handover and after the first fork. What survives the deletion must therefore
  // be the text as it stood then, not a copy from the time of the handover.
  writeFileSync(letter, 'Dear Ada');
  await app.manager.deleteSession(older.id);

  // The last fork is made here, after the deletion, and so starts from a chat whose file has
  // already moved.
  for (const { id } of [newer, earlierFork, await fork()]) {
    // The old path is resolved through the chat's own list of folders, and has to end in that
    // chat's folder rather than a shared place.
    const place = followRenamedFolder(letter, app.manager.context.sessions.require(id).folders);
    expect(place).toContain(app.manager.getSessionPath(id));
    expect(readFileSync(place, 'utf8')).toBe('Dear Ada');
  }
  // These two existed before the letter was corrected, so their next request must tell the model
  // of the change.
  for (const chat of [newer, earlierFork]) {
    await app.turn(chat, 'Shorten it');
    expect(app.model.turns.at(-1)!.raw).toMatch(/changed these files.*letter\.md/);
  }
});

test('a restored backup goes on with its own files while the original is still there', async () => {
  const app = await startSessionManager();
  const { id } = await app.create({ workingDirectory: 'none' });
  // A function, because the same session has another path once the configuration folder is
  // switched. `original` keeps the first one.
  const report = () => join(app.manager.getSessionPath(id)!, 'report.md');
  const original = report();
  app.model.script(toolUse('Write', { file_path: original, content: 'Good' }), text('Written.'));
  await app.turn({ id }, 'Write the report');
  // Which notes where the configuration lies.
  setSetting('zoomLevel', 1);
  await app.manager.flushAllSessions();
  const backup = join(tempDir(), 'backup');
  cpSync(getConfigDir(), backup, { recursive: true, preserveTimestamps: true });
  // From here the original differs from the backup in both its file and its history, so any mix-up
  // of the two shows below.
  writeFileSync(original, 'Spoilt since');
  await app.turn({ id }, 'Shorten it');

  // The restart reads this variable and opens the copy, while the original folder stays where it
  // was.
  vi.stubEnv('OSTRAL_CONFIG_DIR', backup);
  await app.restart();
  app.model.script(toolUse('Bash', { command: 'cat report.md' }), text('Read.'));
  await app.turn({ id }, 'Read it to me');
  const sent = app.model.turns.at(-1)!;
  expect(lastToolResults(sent).join()).toContain('Good');
  // The earlier `Write` call named the file by its absolute path, so the history would still point
  // to the original folder if it were sent unchanged.
  expect(sent.raw).not.toContain(inRaw(dirname(original)));
  expect(sent.raw).not.toContain('Shorten it');
  expect([original, report()].map((path) => readFileSync(path, 'utf8'))).toEqual(['Spoilt since', 'Good']);
});

test('a new default folder is for chats that are made later', async () => {
  const app = await startSessionManager();
  const { rootPath } = app.workspace;
  const earlier = await app.create();
  await app.turn(earlier, 'Plan the trip');
  const folder = tempDir();
  const config = loadWorkspaceConfig(rootPath)!;
  saveWorkspaceConfig(rootPath, { ...config, defaults: { workingDirectory: folder } });
  const later = await app.create();
  // Loading hands the workspace's current default to the sessions it builds. This is where the new
  // folder could slip into the earlier chat, which was made without one.
  await app.restart();
  const folders = [earlier, later].map(({ id }) => app.manager.context.sessions.require(id).workingDirectory);
  expect(folders).toEqual([undefined, folder]);
});

test('a chat goes on after a stop that came before the engine had written anything', async () => {
  const app = await startSessionManager();
  const session = await app.create();
  // Only requests that carry tools are stalled; others are answered as usual. Calling the returned
  // function ends this.
  const answer = app.model.intercept(({ body }) => (body.tools?.length ? [stall()] : undefined));
  await app.manager.sendMessage(session.id, 'First question');
  const transcript = await eventually(async () => {
    const path = await resolveLocalClaudeSdkTranscriptPath(session);
    if (!path) throw new Error('Not written yet');
    return path;
  });
  await app.manager.cancelProcessing(session.id);
  // An engine that is still running could write the transcript again after it is removed.
  await session.agent?.hasLeft;
  rmSync(transcript);
  answer();
  await app.turn(session, 'Second question');
  expect(transcriptOf(session).at(-1)).toBe('assistant: Done.');
});

test('a reload keeps live sessions and drops those whose folder is gone', async () => {
  const app = await startSessionManager();
  const [kept, gone] = [await app.create({ llmConnection: 'ostral' }), await app.create()];
  // Both folders must be on disk first, since the reload drops a session without one.
  await app.manager.flushAllSessions();
  rmSync(app.manager.getSessionPath(gone.id)!, { recursive: true });
  renameSession(app.manager.context, kept.id, 'Before');
  const reload = app.manager.reloadSessions();
  // The reload is not awaited yet, so this name is set while it is under way and must win over the
  // "Before" it may read from disk.
  renameSession(app.manager.context, kept.id, 'Meanwhile');
  await reload;
  expect(app.manager.context.sessions.list()).toEqual([kept]);
  expect(kept.name).toBe('Meanwhile');
  expect(kept.connectionBinding).toEqual({ kind: 'preferred', slug: 'ostral' });
});

test('a folder that cannot be deleted or listed loses no session', async () => {
  needs('files that are closed to their owner');
  const app = await startSessionManager();
  const session = await app.create();
  await app.manager.flushAllSessions();
  const sessionsFolder = dirname(app.manager.getSessionPath(session.id)!);
  // Restores access even when an assertion fails, so that the temporary folder can be removed.
  onTestFinished(() => chmodSync(sessionsFolder, 0o700));

  // Read and enter but not write: the session's folder can be seen but not removed.
  chmodSync(sessionsFolder, 0o500);
  await expect(app.manager.deleteSession(session.id)).rejects.toThrow('Could not delete');
  // Enter only: listing fails, and an unlistable workspace must not count as one whose sessions
  // have vanished.
  chmodSync(sessionsFolder, 0o100);
  await app.manager.reloadSessions();
  expect(app.manager.getSessions()).toHaveLength(1);
  await expect(app.restart()).resolves.toBeUndefined();
});

test("what was begun outlives a restart: an answer with its question, or in the chat's draft where that has gone", async () => {
  const app = await startSessionManager();
  const { id: sessionId } = await app.create({ todoTaskId: 'task' });
  const ask = (message: string, earlierId?: string) => {
    const request = { sessionId, taskId: 'task', requestId: earlierId, message };
    const asked = upsertTaskInputRequest(app.manager.context, request);
    return asked.ok ? asked.requestId : '';
  };
  const requestId = ask('Which day?');
  const open = answerDraftId({ sessionId, requestId }, { id: 'question_1' });
  setSessionDraft(sessionId, 'Later');
  setSessionDraft(open, 'Friday');
  // Same request id with new wording, so the draft "Friday" still belongs to it.
  ask('Which day, and for how many?', requestId);
  setSessionDraft('task without a chat', 'For forty');
  // No request "ended" exists, so this answer moves to the chat's draft. The slash in the
  // question's id is also the separator within draft ids.
  setSessionDraft(answerDraftId({ sessionId, requestId: 'ended' }, { id: 'tea/coffee' }), 'Green tea');
  // The second restart shows that the joining is not repeated: "Green tea" must appear once.
  for (const _ of [1, 2]) {
    await app.restart();
    const { drafts } = getSessionHydrationPayload(app.manager.context, app.workspace.id);
    expect(drafts).toEqual({
      [sessionId]: 'Later\n\nGreen tea',
      [open]: 'Friday',
      'task without a chat': 'For forty',
    });
  }
});

test("what was typed into a question is in the chat's draft once the turn is stopped", async () => {
  const app = await startSessionManager();
  const session = await app.create();
  const options = ['Red', 'Teal'].map((label) => ({ label, description: label }));
  const questions = [{ question: 'Which one?', header: 'Colour', options, multiSelect: false }];
  app.model.script(toolUse('AskUserQuestion', { questions }));
  await app.manager.sendMessage(session.id, 'Pick a colour');
  await eventually(() => expect(session.pendingUserActionRequests).toHaveLength(1));
  const { requestId = '' } = session.pendingUserActionRequests[0] ?? {};
  setSessionDraft(answerDraftId({ sessionId: session.id, requestId }, { id: 'question_1' }), 'Green');
  await app.manager.cancelProcessing(session.id);
  await eventually(() =>
    expect(app.pushed).toContainEqual(
      expect.objectContaining({ patch: expect.objectContaining({ kind: 'draft_joined', text: 'Green' }) }),
    ),
  );
  // The answer's own entry is gone, so the text is not kept twice.
  expect(getAllSessionDrafts()).toEqual(new Map([[session.id, 'Green']]));
});

test('what was typed in a workspace and never sent goes with it, and that of others stays', async () => {
  const app = await startSessionManager();
  const { id } = await app.create();
  // The forms a draft id can take for this workspace: the chat, a question in it, and two that
  // name the workspace itself.
  const own = [
    id,
    `${id}/request/question_1`,
    `ask-agent:${app.workspace.id}`,
    `add-task:${app.workspace.id}:/home:My`,
  ];
  for (const draftId of [...own, 'ask-agent:other', 'chat']) setSessionDraft(draftId, 'Unsent');
  await app.manager.closeWorkspace(app.workspace);
  expect([...getAllSessionDrafts().keys()]).toEqual(['ask-agent:other', 'chat']);
});
