/*
 * Drives a whole session manager with a scripted model through forks, deletions and restarts, then
 * compares what is left on disk and what the model is sent. A restart makes the manager rely on
 * what was stored, so a check after it covers persistence as well. The concern behind many of the
 * cases is that a conversation and its files stay reachable after the folder they came from was
 * deleted, moved or copied.
 */
import { cpSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { blocksOf, toolResultsOf } from '@ostral/core/transcript/entry-blocks';
import { findSdkSessionStoreFilePath } from '@ostral/shared/sessions/engine/sdk-session-store';
import { sessionPersistenceQueue } from '@ostral/shared/sessions/persistence-queue';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { needs } from '@ostral/testkit/needs';
import { inRaw, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { storeAttachmentToDisk } from '../../attachments/store-attachment';
import { refileConversation } from '../../session-runtime/local/refile-conversation';
import {
  localClaudeSdkRuntimeBindingFromSession,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import { updateWorkingDirectory } from '../metadata/session-settings';
import { startSessionManager, transcriptOf } from '../session-manager.fixture';
import { SidecarStore } from '../store/sidecar-store';
import { emitOstralNotice } from '../turn/transcript-rows';

test.each([
  ['its own folder', false],
  ['a chosen folder', true],
])('a fork in %s has files of its own, outlives the original and leaves nothing', async (_, isChosen) => {
  const app = await startSessionManager();
  const { context } = app.manager;
  const chosen = tempDir();
  const original = await app.create({ workingDirectory: isChosen ? chosen : 'none' });
  const file = { type: 'text', name: 'brief.txt', mimeType: 'text/plain', size: 5, text: 'Hello' } as const;
  const attachment = await storeAttachmentToDisk(
    createMemoryHost().app,
    app.workspace.rootPath,
    original.id,
    file,
  );
  const report = join(app.manager.getSessionPath(original.id)!, 'data/report.md');
  // The path stands both in the tool call and in the answer, so the fork needs it rewritten in
  // both places.
  app.model.script(toolUse('Write', { file_path: report, content: 'First' }), text(`It is in ${report}`));
  await app.manager.sendMessage(original.id, 'Read this', undefined, [attachment]);
  await app.settled(1);
  // A notice is a row that the application adds. This one precedes the last answer and must reach
  // the fork, while the one emitted after that answer must not.
  emitOstralNotice(context, original, { level: 'info', message: 'In between' });
  await app.turn(original, 'And then');
  emitOstralNotice(context, original, { level: 'info', message: 'Too late' });

  const answer = original.entries.findLast(({ type }) => type === 'assistant')!;
  const fork = context.sessions.require(
    (await app.manager.forkSessionAtMessage(original.id, answer.uuid)).id,
  );
  // The expected rows are the original's without the last, which is the late notice, and with the
  // original's folder replaced by the fork's.
  const folders = [original, fork].map(({ id }) => app.manager.getSessionPath(id)!) as [string, string];
  const rows = transcriptOf(original)
    .slice(0, -1)
    .map((row) => row.replace(folders[0], folders[1]));
  expect(transcriptOf(fork)).toEqual(rows);

  // The relative path lands in the fork's working directory: its own folder in the first case, the
  // chosen one in the second, which has no data folder yet.
  app.model.script(toolUse('Bash', { command: 'mkdir -p data; echo Second > data/report.md' }));
  await app.turn(fork, 'Shorten it');
  const sent = app.model.turns.at(-1)!;
  // The request carries the copied history, so a path left over from the original would show up
  // here.
  expect(sent.raw).not.toContain(inRaw(folders[0]));
  expect(sent.raw).not.toContain('changed these files');
  expect(sent.raw).toContain('forked this chat');
  // The original's report must keep its text although the fork wrote to the same relative path.
  // The line break in the second text comes from echo.
  const written = [report, join(isChosen ? chosen : folders[1], 'data/report.md')];
  expect(written.map((path) => readFileSync(path, 'utf8'))).toEqual(['First', 'Second\n']);

  // Looked up while both transcripts exist, for the check at the end that they are gone.
  const transcripts = await Promise.all(
    [original, fork].map((session) =>
      findSdkSessionStoreFilePath(localClaudeSdkRuntimeBindingFromSession(session).sdkSessionId!),
    ),
  );
  await app.manager.deleteSession(original.id);
  expect(existsSync(folders[0])).toBe(false);
  await app.restart();
  const reopened = (await app.manager.getSession(fork.id))!;
  // The fork has had a turn of its own since, so just its first rows are compared.
  expect(transcriptOf(reopened).slice(0, rows.length)).toEqual(rows);
  const stored = reopened.entries.flatMap(
    (entry) => (entry.type === 'user' && entry.ostral?.attachments) || [],
  );
  // Read after the original's folder has gone, so the stored path has to lead to the fork's own
  // copy.
  expect(stored.map(({ storedPath }) => readFileSync(storedPath, 'utf8'))).toEqual(['Hello']);

  await app.manager.deleteSession(fork.id);
  expect([...folders, ...transcripts].filter((path) => existsSync(path!))).toEqual([]);
});

// In both cases the fork has to leave the shared folder before that is deleted: through its own
// next turn, or through evictSessionInstance, which moves such forks out before it discards the
// folder.
test.each(['its next message', 'the deletion of the original'])(
  "a fork that worked in the original's folder takes its files along with %s",
  async (moment) => {
    const app = await startSessionManager();
    const original = await app.create({ workingDirectory: 'none' });
    await app.turn(original, 'Plan the trip');
    const { id } = await app.manager.forkSessionAtMessage(original.id, original.entries.at(-1)!.uuid);
    const [shared, own] = [original.id, id].map((each) => app.manager.getSessionPath(each)!) as [
      string,
      string,
    ];
    // As an earlier version left it.
    await refileConversation(app.manager.context.sessions.require(id), { from: own, to: shared });
    // route.md exists in the shared folder alone and has to come along, while costs.md exists in
    // both, and the fork's own version must win.
    writeFileSync(join(shared, 'route.md'), 'By train');
    writeFileSync(join(shared, 'costs.md'), 'Old');
    writeFileSync(join(own, 'costs.md'), 'New');

    if (moment === 'its next message') await app.turn({ id }, 'And back');
    await app.manager.deleteSession(original.id);
    expect(['route.md', 'costs.md'].map((name) => readFileSync(join(own, name), 'utf8'))).toEqual([
      'By train',
      'New',
    ]);
    await app.turn({ id }, 'Thanks');
    expect(app.model.turns.at(-1)?.raw).toContain('Plan the trip');
  },
);

test('a folder that is chosen before the engine names its session leaves the conversation where it is', async () => {
  const app = await startSessionManager();
  const session = await app.create();
  await app.manager.sendMessage(session.id, 'Remember this');
  // The first turn has not been waited for, so the folder changes while the engine may still be
  // starting. The conversation must be found again after the restart all the same.
  updateWorkingDirectory(app.manager.context, session.id, tempDir());
  await app.settled(1);
  await app.restart();
  await app.turn(session, 'And then');
  expect(app.model.turns.at(-1)?.raw).toContain('Remember this');
  // No expectation follows, because a rejected fork fails the test.
  await app.manager.forkSessionAtMessage(session.id, session.entries.at(-1)!.uuid);
});

test('a chat can be forked after the configuration folder has moved', async () => {
  const app = await startSessionManager();
  const original = await app.create({ workingDirectory: 'none' });
  await app.turn(original, 'Remember this');
  // Points the binding at a folder that was not created, as if the sessions had lain elsewhere
  // when the agent last worked.
  setLocalClaudeSdkRuntimeBinding(original, {
    ...localClaudeSdkRuntimeBindingFromSession(original),
    sdkCwd: join(tempDir(), 'sessions', original.id),
  });
  const { id } = await app.manager.forkSessionAtMessage(original.id, original.entries.at(-1)!.uuid);
  await app.turn({ id }, 'And then');
  expect(app.model.turns.at(-1)?.raw).toContain('Remember this');
  // The fork must be bound to its own folder and not take over the outdated path.
  expect(localClaudeSdkRuntimeBindingFromSession(app.manager.context.sessions.require(id)).sdkCwd).toBe(
    app.manager.getSessionPath(id),
  );
});

test('a chat that is deleted while it is forked leaves its files to the fork', async () => {
  const app = await startSessionManager();
  const original = await app.create({ workingDirectory: 'none' });
  await app.turn(original, 'Plan the trip');
  const folder = app.manager.getSessionPath(original.id)!;
  writeFileSync(join(folder, 'route.md'), 'By train');
  // Not awaited, so that the deletion starts while the fork is in the making. The eviction has to
  // wait for the source's forks promise, or route.md could be gone before it is copied.
  const forking = app.manager.forkSessionAtMessage(original.id, original.entries.at(-1)!.uuid);
  await app.manager.deleteSession(original.id);
  const fork = await forking;
  expect(readFileSync(join(app.manager.getSessionPath(fork.id)!, 'route.md'), 'utf8')).toBe('By train');
  expect(existsSync(folder)).toBe(false);
});

test('a chat whose folder is gone keeps what is said in it after it was forked', async () => {
  needs('folders that can go while a process works in them');
  const app = await startSessionManager();
  const workingDirectory = tempDir();
  const original = await app.create({ workingDirectory });
  await app.turn(original, 'Plan the trip');
  // The chosen working directory disappears, while the session's own folder in the workspace
  // stays.
  rmSync(workingDirectory, { recursive: true });
  await app.manager.forkSessionAtMessage(original.id, original.entries.at(-1)!.uuid);
  await app.turn(original, 'And back');
  // Without the restart, the message could be in memory and yet be missing from what was stored.
  await app.restart();
  expect(transcriptOf((await app.manager.getSession(original.id))!)).toContain('user: And back');
});

test("a copy of a chat's folder goes on as a chat of its own", async () => {
  const app = await startSessionManager();
  const { id } = await app.create({ workingDirectory: 'none' });
  await app.turn({ id }, 'Plan the trip');
  await app.restart();
  const folder = app.manager.getSessionPath(id)!;
  // The copy brings the same stored conversation along, and after the restart it is addressed by
  // the name of its folder.
  cpSync(folder, `${folder} copy`, { recursive: true });
  await app.restart();

  const copyId = `${id} copy`;
  // The relative file name shows which folder the copy's agent works in.
  app.model.script(toolUse('Bash', { command: 'echo > here' }), text('Done.'));
  await app.turn({ id: copyId }, 'By train');
  expect(existsSync(join(`${folder} copy`, 'here'))).toBe(true);
  await app.turn({ id }, 'By boat');
  await app.turn({ id: copyId }, 'First class');
  // Both chats began with one conversation, so deleting the copy must not take away what the
  // original still needs.
  await app.manager.deleteSession(copyId);
  await app.restart();
  const answered = (message: string) => [`user: ${message}`, 'assistant: Done.'];
  expect(transcriptOf((await app.manager.getSession(id))!)).toEqual(
    ['Plan the trip', 'By boat'].flatMap(answered),
  );
  // The copy's last request holds its history in order: the message that it shares with the
  // original, then the two of its own.
  expect(app.model.turns.at(-1)?.raw).toMatch(/Plan the trip.*By train.*First class/);
});

test('a result that an earlier version showed as a copy leads a fork to its own file', async () => {
  const app = await startSessionManager();
  const original = await app.create({ workingDirectory: 'none' });
  const report = join(app.manager.getSessionPath(original.id)!, 'report.md');
  writeFileSync(report, 'First');
  app.model.script(toolUse('mcp__session__present_work_result', { filePath: report, title: 'Report' }));
  await app.turn(original, 'Show me the report');
  const [call = ''] = toolResultsOf(original.entries).keys();
  // Writes the older form of reference straight into the sidecar, and the restart makes the
  // manager load it. The test puts no file at downloads/report.md.
  await new SidecarStore(sessionPersistenceQueue).update(
    { workspaceRootPath: app.workspace.rootPath, sessionId: original.id },
    (stored) => ({ ...stored, sessionFileRefsByToolUseId: { [call]: { ref: 'downloads/report.md' } } }),
  );
  await app.restart();
  const { entries } = (await app.manager.getSession(original.id))!;
  const fork = await app.manager.forkSessionAtMessage(original.id, entries.at(-1)!.uuid);
  // The tool call must name report.md in the fork's folder, neither the original's path nor the
  // stored reference.
  expect(fork.entries.flatMap(blocksOf).find(({ type }) => type === 'tool_use')).toMatchObject({
    input: { originalPath: join(app.manager.getSessionPath(fork.id)!, 'report.md') },
  });
});
