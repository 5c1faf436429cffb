import { cpSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findSdkSessionStoreFilePath } from '@ostral/shared/sessions/engine/sdk-session-store';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { storeAttachmentToDisk } from '../../attachments/store-attachment';
import {
  localClaudeSdkRuntimeBindingFromSession,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import { updateWorkingDirectory } from '../metadata/session-settings';
import { startSessionManager, transcriptOf } from '../session-manager.fixture';
import { emitOstralNotice } from '../turn/transcript-rows';

test.each([
  ["the original's folder", false],
  ['a chosen folder', true],
])('a fork in %s outlives the original, and the two leave nothing', async (_, isChosen) => {
  const app = await startSessionManager();
  const { context } = app.manager;
  const original = await app.create({ workingDirectory: isChosen ? tempDir() : 'none' });
  const attachment = await storeAttachmentToDisk(
    createMemoryHost().app,
    app.workspace.rootPath,
    original.id,
    {
      type: 'text',
      name: 'brief.txt',
      mimeType: 'text/plain',
      size: 5,
      text: 'Hello',
    },
  );
  await app.manager.sendMessage(original.id, 'Read this', undefined, [attachment]);
  await app.settled(1);
  emitOstralNotice(context, original, { level: 'info', message: 'In between' });
  await app.turn(original, 'And then');
  emitOstralNotice(context, original, { level: 'info', message: 'Too late' });

  const answer = original.entries.findLast(({ type }) => type === 'assistant')!;
  const fork = context.sessions.require(
    (await app.manager.forkSessionAtMessage(original.id, answer.uuid)).id,
  );
  const rows = transcriptOf(original).slice(0, -1);
  expect(transcriptOf(fork)).toEqual(rows);
  const workFolder = localClaudeSdkRuntimeBindingFromSession(fork).sdkCwd!;
  writeFileSync(join(workFolder, 'work.txt'), 'In progress');

  const folders = [original, fork].map(({ id }) => app.manager.getSessionPath(id)!);
  const picture = join(folders[0]!, 'data/picture.png');
  writeFileSync(picture, 'Named in a tool result');
  const transcripts = await Promise.all(
    [original, fork].map((session) =>
      findSdkSessionStoreFilePath(localClaudeSdkRuntimeBindingFromSession(session).sdkSessionId!),
    ),
  );
  await app.manager.deleteSession(original.id);
  await app.restart();
  const reopened = (await app.manager.getSession(fork.id))!;
  expect(app.manager.getSessions()).toHaveLength(1);
  expect(transcriptOf(reopened)).toEqual(rows);
  const stored = reopened.entries.flatMap(
    (entry) => (entry.type === 'user' && entry.ostral?.attachments) || [],
  );
  expect(stored.map(({ storedPath }) => readFileSync(storedPath, 'utf8'))).toEqual(['Hello']);
  expect(readFileSync(join(workFolder, 'work.txt'), 'utf8')).toBe('In progress');
  expect(existsSync(picture)).toBe(true);

  await app.manager.deleteSession(fork.id);
  expect([...folders, ...transcripts].filter((path) => existsSync(path!))).toEqual([]);
});

test('a folder that is chosen before the engine names its session leaves the conversation where it is', async () => {
  const app = await startSessionManager();
  const session = await app.create();
  await app.manager.sendMessage(session.id, 'Remember this');
  updateWorkingDirectory(app.manager.context, session.id, tempDir());
  await app.settled(1);
  await app.restart();
  await app.turn(session, 'And then');
  expect(app.model.turns.at(-1)?.raw).toContain('Remember this');
  await app.manager.forkSessionAtMessage(session.id, session.entries.at(-1)!.uuid);
});

test('a fork keeps its files, and can be forked, after the configuration folder has moved', async () => {
  const app = await startSessionManager();
  const original = await app.create({ workingDirectory: 'none' });
  await app.turn(original, 'Remember this');
  const answer = original.entries.at(-1)!.uuid;
  const { id } = await app.manager.forkSessionAtMessage(original.id, answer);
  const fork = app.manager.context.sessions.require(id);
  const formerFolder = join(tempDir(), 'sessions', original.id);
  setLocalClaudeSdkRuntimeBinding(fork, {
    ...localClaudeSdkRuntimeBindingFromSession(fork),
    sdkCwd: formerFolder,
  });
  fork.originalFolders = [formerFolder];

  const folder = app.manager.getSessionPath(original.id)!;
  await app.manager.deleteSession(original.id);
  expect(existsSync(folder)).toBe(true);
  const second = await app.manager.forkSessionAtMessage(id, answer);
  await app.manager.deleteSession(id);
  await app.manager.deleteSession(second.id);
  expect(existsSync(folder)).toBe(false);
});

test("a copy of a chat's folder goes on as a chat of its own", async () => {
  const app = await startSessionManager();
  const { id } = await app.create({ workingDirectory: 'none' });
  await app.turn({ id }, 'Plan the trip');
  await app.restart();
  const folder = app.manager.getSessionPath(id)!;
  cpSync(folder, `${folder} copy`, { recursive: true });
  await app.restart();

  const copyId = `${id} copy`;
  await app.turn({ id: copyId }, 'By train');
  await app.turn({ id }, 'By boat');
  await app.turn({ id: copyId }, 'First class');
  await app.manager.deleteSession(copyId);
  await app.restart();
  const answered = (message: string) => [`user: ${message}`, 'assistant: Done.'];
  expect(transcriptOf((await app.manager.getSession(id))!)).toEqual(
    ['Plan the trip', 'By boat'].flatMap(answered),
  );
  expect(app.model.turns.at(-1)?.raw).toMatch(/Plan the trip.*By train.*First class/);
});
