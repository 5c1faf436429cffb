/*
 * Tests how chat sessions are saved, reopened, deleted and tied to their engine transcripts,
 * working on real files. Many tests start from storedConversation, which leaves a session, its
 * transcript and its sidecar in agreement; they then disturb one of these, reopen the session
 * through restart and check what comes back. The recovery group covers both the whole path through
 * the service and the choice among handmade candidates. The last tests cover the engine's working
 * folder when it is missing, moved, copied or reached through a link.
 */
import { chmodSync, existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { deriveSessionPreview, visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import { putConfig, workspaceEntry } from '@ostral/shared/config/config-folder.fixture';
import { sessionLog } from '@ostral/shared/logging/logger';
import type { CreateStoredSessionOptions } from '@ostral/shared/sessions/create-session';
import { findSdkSessionStoreFilesForCwd } from '@ostral/shared/sessions/engine/sdk-session-store';
import {
  assistantEntry,
  noticeEntry,
  userEntry,
  writeRecords,
} from '@ostral/shared/sessions/entries.fixture';
import { sessionPersistenceQueue } from '@ostral/shared/sessions/persistence-queue';
import {
  getSessionPath,
  OSTRAL_SIDECAR_FILENAME,
  ostralSidecarPath,
} from '@ostral/shared/sessions/session-paths';
import { type OstralSidecar, readOstralSidecar } from '@ostral/shared/sessions/sidecar';
import { buildLocalSdkTranscriptConvergenceSignature } from '@ostral/shared/sessions/transcript/convergence-signature';
import { buildOstralTranscriptInsertions } from '@ostral/shared/sessions/transcript/insertions';
import { getWorkspacePath } from '@ostral/shared/workspaces/workspace-paths';
import { linkFolder } from '@ostral/testkit/link-folder';
import { needs } from '@ostral/testkit/needs';
import { tempDir } from '@ostral/testkit/temp-dir';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import {
  localClaudeSdkSidecarBindingFields,
  resolveLocalClaudeSdkTranscriptPath,
  retargetRuntimeBindingForWorkingDirectory,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import { ensureLocalClaudeSdkCwdBinding } from '../../session-runtime/local/sdk-cwd-integrity';
import { recoverSdkSessionBindingFromCandidates } from './recovery/recovery-pass';
import { SidecarStore } from './sidecar-store';
import { setUpStore, writeEngineTranscript } from './store.fixture';

/**
 * The length matters: later tests expect a count of 2 and look for added rows from index 2 on.
 */
const conversation = [userEntry('u', 'Question'), assistantEntry('a', 'Answer')];
const attachment: StoredAttachment = {
  id: 'f',
  type: 'text',
  name: 'a',
  mimeType: 'text/plain',
  size: 1,
  storedPath: '/a',
  wasResized: false,
};

/**
 * The order counts: the transcript is written first because its id goes into the binding, and the
 * sidecar is saved last so that it records both the binding and the rows.
 */
async function storedConversation(options?: CreateStoredSessionOptions) {
  const store = setUpStore();
  const session = await store.create(options);
  const { sdkCwd } = localClaudeSdkSidecarBindingFields(session);
  const sdkSessionId = writeEngineTranscript(sdkCwd!, conversation);
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId, sdkCwd });
  // A copy, so that a test which adds rows to the session does not change the shared conversation.
  session.entries = [...conversation];
  store.service.persistSidecar(session);
  const address = { workspaceRootPath: store.workspace.rootPath, sessionId: session.id };
  // Edits the stored sidecar without touching the session object. A field given as undefined
  // replaces the stored value, which is how a test takes the engine id away.
  const change = (fields: Partial<OstralSidecar>) =>
    new SidecarStore(sessionPersistenceQueue).update(address, (stored) => ({ ...stored, ...fields }));
  return { ...store, session, sdkSessionId, address, change };
}

test('a transcript that differs from the last run is reported on opening, not when a turn is read back', async () => {
  const { service, session, address, restart } = await storedConversation();
  const warn = vi.spyOn(sessionLog, 'warn');
  onTestFinished(() => warn.mockRestore());
  // Same wording, but the last id is "live" where the transcript has "a", so the signature saved
  // next no longer fits the file.
  session.entries = [userEntry('u', 'Question'), assistantEntry('live', 'Answer')];
  service.persistSidecar(session);
  await service.readHydratedProductTranscript(address);
  // Gives deferred work a turn; without it the check for no warning could pass before a late one
  // was made.
  await setImmediate();
  expect(warn).not.toHaveBeenCalled();

  // Opening the session is the step that must report the difference, and exactly once.
  await service.ensureMessagesLoaded(await restart(session));
  await setImmediate();
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining('signature differs'),
    expect.anything(),
  );
});

test("the end of a long transcript is read alone, with those of the application's rows that lie in it", async () => {
  const { service, session, restart } = await storedConversation();
  // For the short transcript of two rows, the end is expected to come back empty.
  expect(await service.readTranscriptEnd(session)).toEqual([]);

  // "é" takes two bytes in UTF-8, so this row fills about 2,000,000 bytes with 1,000,000
  // characters.
  const long = userEntry('long', 'é'.repeat(1_000_000));
  const recent = Array.from({ length: 20 }, (_, index) => userEntry(`recent ${index}`, 'Hi'));
  // A bulky record between the recent rows and the conversation. It is not among the session's
  // entries and must not show up in the result.
  const request = { type: 'api-request', messages: 'x'.repeat(300_000) };
  const { sdkCwd } = localClaudeSdkSidecarBindingFields(session);
  const sdkSessionId = writeEngineTranscript(sdkCwd!, [long, ...recent, request, ...conversation]);
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId, sdkCwd });
  const [early, late] = ['early', 'late'].map((uuid) => noticeEntry(uuid, 'unknown'));
  // One application row sits right after the long row and one at the very end, so only the second
  // lies in the part that is read.
  session.entries = [long, early!, ...recent, ...conversation, late!];
  service.persistSidecar(session);
  const reopened = await restart(session);
  // The 20 recent rows, the 2 of the conversation and the late notice make 23 ids; the long row
  // and the early notice are left out.
  expect((await service.readTranscriptEnd(reopened)).map(({ uuid }) => uuid)).toEqual(
    [...recent, ...conversation, late!].map(({ uuid }) => uuid),
  );
  // Reading the end must not mark the session as loaded, or the earlier rows would seem to be
  // present.
  expect(reopened.messagesLoaded).toBe(false);
});

test('a queued message with its attachments and a fresh rename survive restarts, loaded or not', async () => {
  const { service, session, address, restart } = await storedConversation();
  const queued = {
    id: 'q',
    content: 'Next',
    queuedAt: 1,
    priority: 'next' as const,
    storedAttachments: [attachment],
  };
  session.pendingInputs.push(queued);
  service.persistSidecar(session);
  // Renames through the metadata patch rather than the session object, so the name has to survive
  // the later saves as well.
  await service.persistSessionMetadataPatch({ ...address, updates: { name: 'Renamed' } });

  // Saves a reopened session whose messages were never loaded; the queue and the name must come
  // through that too.
  service.persistSidecar(await restart(session));
  const reopened = await restart(session);
  await service.ensureMessagesLoaded(reopened);
  expect(reopened).toMatchObject({
    name: 'Renamed',
    preview: 'Answer',
    pendingInputs: [queued],
    entries: conversation,
  });

  // An emptied queue has to be stored as empty, not mistaken for one that was not loaded and
  // refilled from disk.
  reopened.pendingInputs = [];
  service.persistSidecar(reopened);
  expect(service.readSessionSidecar(address.workspaceRootPath, session.id)?.pendingInputs).toEqual([]);
});

test('the fields of a session survive a restart and a load, and a cleared one stays cleared', async () => {
  const { service, session, address, restart } = await storedConversation({ label: 'l', todoTaskId: 't' });
  const fields = { scheduledAt: 1, imageModel: 'i', isArchived: true, description: 'Done', todoTaskId: 't' };
  service.persistSidecar(Object.assign(session, fields));
  const reopened = await restart(session);
  // The patch comes after the session was reopened, so that object was built from the older
  // values. Both fields are passed as undefined, yet the checks differ: the label must be gone,
  // while isArchived must still be true as listed in fields.
  await service.persistSessionMetadataPatch({
    ...address,
    updates: { label: undefined, isArchived: undefined },
  });
  await service.ensureMessagesLoaded(reopened);
  service.persistSidecar(reopened);
  expect(await restart(reopened)).toMatchObject(fields);
  expect(reopened.label).toBeUndefined();
});

test('a change made during a load is not undone by it', async () => {
  const { service, session, restart } = await storedConversation();
  const reopened = await restart(session);
  // Deliberately not awaited, so the rename and the save happen while the load is still under way.
  const loading = service.ensureMessagesLoaded(reopened);
  reopened.name = 'Meanwhile';
  service.persistSidecar(reopened);
  await loading;
  expect(reopened.name).toBe('Meanwhile');
});

test('a missing transcript gives the retry notice, and keeps the counts and what is sent meanwhile', async () => {
  const { service, session, restart } = await storedConversation();
  // The path is resolved and the bytes are kept before the file is removed, because the last part
  // of the test puts it back.
  const transcriptPath = (await resolveLocalClaudeSdkTranscriptPath(session))!;
  const transcript = readFileSync(transcriptPath);
  rmSync(transcriptPath);
  const reopened = await restart(session);
  await service.ensureMessagesLoaded(reopened);
  // The notice is the only entry and messagesLoaded stays false, so a later attempt can still load
  // the transcript.
  expect(reopened).toMatchObject({
    messagesLoaded: false,
    entries: [{ message: expect.stringContaining('expected 2 entries') }],
  });
  const sentMeanwhile = userEntry('v', 'Hello?');
  reopened.entries.push(sentMeanwhile);
  // A second failed load must not replace the entries wholesale, or the message added in between
  // would be lost.
  await service.ensureMessagesLoaded(reopened);
  expect(reopened.entries).toContain(sentMeanwhile);
  service.persistSidecar(reopened);
  // This copy claims to be loaded and has no rows. Saving it must not bring the stored count down
  // from 2.
  service.persistSidecar({ ...reopened, messagesLoaded: true, entries: [] });
  const again = await restart(session);
  expect(again.messageCount).toBe(2);
  // A send that fails before the load leaves only its error.
  again.entries.push(noticeEntry('error'));
  service.persistSidecar(again);
  await service.ensureMessagesLoaded(again);
  // Just one entry without visible text is left, followed by the message sent meanwhile, which was
  // restored from what had been saved.
  expect(again.entries.map(visibleSessionEntryText)).toEqual(['', 'Hello?']);

  // With the file back, the two stored rows return, and the message the engine never received
  // follows them marked as unsent.
  writeFileSync(transcriptPath, transcript);
  const found = await restart(again);
  await service.ensureMessagesLoaded(found);
  expect(found.entries).toEqual([...conversation, { ...sentMeanwhile, isUnsent: true }]);
});

describe('recovery', () => {
  test.each([
    ['its own', false],
    ['a shared', true],
  ])('finds a lost transcript in %s folder and stores the link', async (_, isShared) => {
    // A temporary folder makes the shared case; 'none' is the setting for the session's own
    // folder.
    const store = await storedConversation({ workingDirectory: isShared ? tempDir() : 'none' });
    // Only the engine id is removed. The saved working folder stays, since recovery needs it to
    // know where to look.
    await store.change({ sdkSessionId: undefined });
    const { entries } = await store.service.readHydratedProductTranscript(store.address);
    expect(entries).toEqual(conversation);
    // The recovery functions only return a binding, so finding the id in the sidecar again shows
    // that the service stored it.
    expect(readOstralSidecar(store.workspace.rootPath, store.session.id)?.sdkSessionId).toBe(
      store.sdkSessionId,
    );
  });

  test('a second session in the same folder opens empty', async () => {
    const workingDirectory = tempDir();
    const { service, create, restart } = await storedConversation({ workingDirectory });
    // The folder already holds one transcript, that of the first session. Being alone there must
    // not make it the second session's.
    const second = await restart(await create({ workingDirectory }));
    await service.ensureMessagesLoaded(second);
    expect(second).toMatchObject({ messagesLoaded: true, entries: [] });
  });

  // Ends with an application row that the engine transcripts below do not contain.
  const live = [...conversation, noticeEntry('n', 'unknown')];
  const other = [userEntry('x', 'Other'), assistantEntry('y', 'Chat')];
  // The same texts under other ids, so the last row's id cannot match and the preview has to
  // decide.
  const sameWords = [userEntry('x', 'Question'), assistantEntry('y', 'Answer')];
  // Each case gives the expected reason, the rows the sidecar is made from and the candidate
  // transcripts. Two copies of the conversation tie at the exact level. Rows with ids "u" and "a"
  // but new texts keep only the durable shape. The same words under new ids agree in count, last
  // kind and preview. Three rows against an expected two, ending in a user row, pass as tail drift
  // because they are the only candidate.
  test.each([
    ['exact_signature', live, [other, conversation]],
    ['exact_signature_ambiguous', live, [conversation, conversation]],
    ['durable_shape', conversation, [other, [userEntry('u', 'Edited'), assistantEntry('a', 'Too')]]],
    ['sidecar_metadata', conversation, [other, sameWords]],
    ['ostral_only_tail_drift', conversation, [[...sameWords, userEntry('z', 'More')]]],
    ['all_candidates_rejected', live, [other]],
    ['candidate_import_empty', live, [[]]],
  ])('answers %s', async (reason, entries, transcripts) => {
    const sdkCwd = tempDir();
    // There is no lastMessageAt, so the time gives no verdict and the preview decides. For tail
    // drift the preview is "Question", matching the first user row; "Answer" would fit neither
    // that row nor the grown transcript's last message, "More".
    const sidecar = {
      sidecarVersion: 1,
      sessionId: 's',
      preview: deriveSessionPreview(reason === 'ostral_only_tail_drift' ? entries.slice(0, 1) : entries),
      ostralTranscriptInsertions: buildOstralTranscriptInsertions(entries),
      runtimeTranscriptSignature: buildLocalSdkTranscriptConvergenceSignature(entries),
    };
    const candidates = transcripts.map((rows) => ({
      sdkCwd,
      sdkSessionId: writeEngineTranscript(sdkCwd, rows),
    }));
    // The stale metadata and preview superset fallbacks stay off, so those levels cannot answer in
    // place of the expected one.
    const result = await recoverSdkSessionBindingFromCandidates(sidecar, candidates, {
      allowOstralOnlyTailDriftFallback: true,
    });
    expect(result.reason).toBe(reason);
  });
});

test('hidden drafts are announced once', async () => {
  const { service, address } = await storedConversation();
  writeRecords(join(getSessionPath(address.workspaceRootPath, address.sessionId), 'drafts', 'a.json'), {
    status: 'draft',
  });
  // The result of the first read is ignored; what counts is that the second still has a single
  // notice after the two rows.
  await service.readHydratedProductTranscript(address);
  const { entries } = await service.readHydratedProductTranscript(address);
  expect(entries.slice(2)).toMatchObject([{ message: expect.stringMatching(/^1 pending draft /) }]);
});

test('a damaged sidecar is kept beside the rebuilt one', async () => {
  const { service, workspace, create } = setUpStore();
  const session = await create();
  // An opening brace alone is not valid JSON, so the save meets a sidecar it cannot parse and has
  // to set it aside before writing a new one.
  writeFileSync(ostralSidecarPath(workspace.rootPath, session.id), '{');
  service.persistSidecar(session);
  expect(readdirSync(getSessionPath(workspace.rootPath, session.id)).join()).toContain('.corrupt-');
});

test('a sidecar that cannot be opened just now stays', async () => {
  // A mode of 0 does not stop a superuser from reading, so the test depends on an account that
  // file modes bind.
  needs('files that are closed to their owner');
  const { service, workspace, create } = setUpStore();
  const session = await create();
  const address = { workspaceRootPath: workspace.rootPath, sessionId: session.id };
  const path = ostralSidecarPath(workspace.rootPath, session.id);
  const written = readFileSync(path, 'utf8');
  chmodSync(path, 0);
  // A file that cannot be read is not a damaged one: both ways of saving must fail with the
  // system's error instead of rebuilding the sidecar.
  expect(() => service.persistSidecar(session)).toThrow('EACCES');
  await expect(service.persistSessionMetadataPatch({ ...address, updates: {} })).rejects.toThrow('EACCES');
  // Access is given back so the content can be compared with what was there before.
  chmodSync(path, 0o600);
  expect(readFileSync(path, 'utf8')).toBe(written);
});

test('a deleted session stays deleted, and a deletion that fails says so', async () => {
  const { service, session, address, restart } = await storedConversation();
  await service.discardSessionPersistence({ ...address, deleteFromDisk: true });
  expect(await restart(session)).toBeUndefined();

  // No file system takes such a name.
  const blocked = { ...address, sessionId: 'x\0', deleteFromDisk: true };
  // The failure must reach the caller, who would otherwise take the session for deleted.
  await expect(service.discardSessionPersistence(blocked)).rejects.toThrow('Could not delete');
});

test("the engine folder follows the working directory at once before the first turn, and is the chat's once that is gone", async () => {
  const session = await setUpStore().create();
  // The path is never created, which is what the last part of the test relies on.
  const sdkCwd = join(tempDir(), 'gone');
  // No engine session id is bound yet, so the engine folder may follow the new working directory.
  expect(retargetRuntimeBindingForWorkingDirectory(session, sdkCwd).retargetRuntimeCwd).toBe(true);
  // Once an id is bound, its transcript belongs to a folder, and the next retarget has to be
  // refused.
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId: 'E', sdkCwd });
  expect(retargetRuntimeBindingForWorkingDirectory(session, '/other').retargetRuntimeCwd).toBe(false);
  await ensureLocalClaudeSdkCwdBinding(session, { log: { warn: vi.fn() } });
  // The check must fall back to the session's own folder, not create the missing one.
  expect(existsSync(sdkCwd)).toBe(false);
  const ownCwd = getSessionPath(session.workspace.rootPath, session.id);
  expect(session.runtimeBinding).toMatchObject({ sdkCwd: ownCwd });
});

// The columns are the former root, whether files are left in the former folder, and whether a
// sidecar there still names the engine session.
test.each([
  ['the configuration folder has moved', () => join(tempDir(), 'former'), false, false],
  ['the configuration folder was copied', () => join(tempDir(), 'former'), true, false],
  ['it was copied from another workspace', () => getWorkspacePath('former'), true, true],
])('a chat goes on, or begins, in its own folder after %s', async (_, formerRoot, isLeft, isOpenedHere) => {
  // Registers the other workspace in the configuration, which the third case needs for its former
  // root.
  putConfig({ workspaces: [workspaceEntry('former', getWorkspacePath('former'))] });
  const { create } = setUpStore();
  const [session, fresh] = [await create(), await create()];
  const sdkCwd = getSessionPath(session.workspace.rootPath, session.id);
  const formerCwd = getSessionPath(formerRoot(), session.id);
  if (isLeft) writeRecords(join(formerCwd, 'report.md'), 'Made since');
  const sdkSessionId = writeEngineTranscript(formerCwd, conversation);
  // This sidecar marks the original as a session still in use, with the same engine id as the
  // copy.
  if (isOpenedHere) writeRecords(join(formerCwd, OSTRAL_SIDECAR_FILENAME), { sdkSessionId });
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId, sdkCwd: formerCwd });
  session.workingDirectory = formerCwd;
  const freshCwd = getSessionPath(fresh.workspace.rootPath, fresh.id);
  // The fresh session has a former folder but no engine id, so only its folder has to change and
  // no transcript has to come along.
  setLocalClaudeSdkRuntimeBinding(fresh, { sdkCwd: join(tempDir(), 'former/sessions', fresh.id) });
  for (const each of [session, fresh]) await ensureLocalClaudeSdkCwdBinding(each, { log: { warn: vi.fn() } });
  expect(fresh.runtimeBinding).toMatchObject({ sdkCwd: freshCwd });
  expect(session).toMatchObject({ runtimeBinding: { sdkSessionId, sdkCwd }, workingDirectory: sdkCwd });
  expect(await findSdkSessionStoreFilesForCwd(sdkCwd)).toMatchObject([{ sdkSessionId }]);
  // The transcript is found under the new folder in every case. It also remains under the former
  // one only when a sidecar there still claims it, so the original chat keeps its history.
  expect(await findSdkSessionStoreFilesForCwd(formerCwd)).toHaveLength(isOpenedHere ? 1 : 0);
  // The files of the original are its own.
  expect(existsSync(join(sdkCwd, 'report.md'))).toBe(false);
});

test('a chat goes on when its folder is reached by another path, as through a link', async () => {
  const { create, workspace } = setUpStore();
  const session = await create();
  const link = join(tempDir(), 'link');
  linkFolder(workspace.rootPath, link);
  // Names the session's folder by way of the link, so the path differs as text while the folder is
  // the same.
  setLocalClaudeSdkRuntimeBinding(session, { sdkCwd: getSessionPath(link, session.id) });
  await ensureLocalClaudeSdkCwdBinding(session, { log: { warn: vi.fn() } });
  // The binding must end up with the direct path, the one under the workspace's own root.
  expect(session.runtimeBinding).toMatchObject({ sdkCwd: getSessionPath(workspace.rootPath, session.id) });
});
