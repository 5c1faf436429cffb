/*
 * Checks how a session's live entries are brought in line with the transcript file that the engine
 * writes, with a real file on disk. setUp binds a new session to a file holding a question and an
 * answer while the live list is still empty, so the first refresh has two rows to take over. The
 * tests then change the session or append to the file around a refresh, and look at the entries
 * and at which of the two callbacks ran.
 */
import { appendFileSync } from 'node:fs';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { sessionLog } from '@ostral/shared/logging/logger';
import { assistantEntry, userEntry } from '@ostral/shared/sessions/entries.fixture';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  localClaudeSdkSidecarBindingFields,
  resolveLocalClaudeSdkTranscriptPath,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import { SessionRegistry } from '../session-registry';
import { setUpStore, writeEngineTranscript } from '../store/store.fixture';
import type { ToolDisplayDeps } from '../store/transcript-loader';
import { SessionTranscriptConvergenceService } from './transcript-convergence';

async function setUp(deps?: ToolDisplayDeps) {
  const { create, service } = setUpStore(deps);
  const session = await create();
  const { sdkCwd = '' } = localClaudeSdkSidecarBindingFields(session);
  setLocalClaudeSdkRuntimeBinding(session, {
    sdkCwd,
    sdkSessionId: writeEngineTranscript(sdkCwd, [userEntry('u', 'Go'), assistantEntry('a', 'Went')]),
  });
  const onEntriesReplaced = vi.fn();
  const onEntriesLost = vi.fn();
  const convergence = new SessionTranscriptConvergenceService({
    sessions: new SessionRegistry([[session.id, session]]),
    store: service,
    onEntriesReplaced,
    onEntriesLost,
    log: sessionLog,
  });
  // A goal that is still open would otherwise leave its file watcher and timers behind.
  onTestFinished(() => convergence.stop(session.id));
  const path = (await resolveLocalClaudeSdkTranscriptPath(session))!;
  const write = (row: object) => appendFileSync(path, `${JSON.stringify(row)}\n`);
  return { session, service, convergence, onEntriesReplaced, onEntriesLost, write };
}

test('a turn that starts during the read wins over the file, and equal entries are left alone', async () => {
  const { session, convergence, onEntriesReplaced } = await setUp();
  // Not awaited: the call runs up to its read and has noted the generation by then, so the next
  // line counts as a turn that started during the read.
  const refresh = convergence.refreshAfterComplete(session);
  session.processingGeneration += 1;
  await refresh;
  expect(session.entries).toEqual([]);

  await convergence.refreshAfterComplete(session);
  // This read finds the same two rows again, so the callback count below stays at one.
  await convergence.refreshAfterComplete(session);
  expect(session.entries).toHaveLength(2);
  expect(onEntriesReplaced).toHaveBeenCalledOnce();
});

test('what the engine could not write down stays, also for the next start', async () => {
  const { session, service, convergence, onEntriesReplaced, onEntriesLost } = await setUp();
  await convergence.refreshAfterComplete(session);
  // These rows are in the live list only. The latest answer is thus "a2", which the file does not
  // have.
  const lost = [userEntry('u2', 'And?'), assistantEntry('a2', 'Went on')];
  session.entries.push(...lost);
  // The first refresh filled the empty list and so has already called it.
  onEntriesReplaced.mockClear();
  await convergence.refreshAfterComplete(session);
  expect(onEntriesReplaced).not.toHaveBeenCalled();
  expect(onEntriesLost).toHaveBeenCalledOnce();

  // After this save, a fresh read has to join the two rows of the file with the two that were
  // kept, in their old order.
  service.persistSidecar(session);
  const { transcript } = await service.readCurrentTranscript(session);
  expect(transcript.entries.map(({ uuid }) => uuid)).toEqual(['u', 'a', 'u2', 'a2']);
});

test('the read after a turn does not share one that began before the turn had ended', async () => {
  const slow = Promise.withResolvers<SessionEntry[]>();
  // Only the first read hangs on the promise; later ones get their entries back at once.
  const attachToolDisplayMeta = vi
    .fn(async (entries: SessionEntry[]) => entries)
    .mockReturnValueOnce(slow.promise);
  const { session, service, convergence, write } = await setUp({ attachToolDisplayMeta });
  write(assistantEntry('call', [{ type: 'tool_use', id: 't', name: 'Bash', input: {} }]));
  const { workspace, id: sessionId } = session;
  const digest = service.readHydratedProductTranscript({ workspaceRootPath: workspace.rootPath, sessionId });
  // By now the first read has its rows in hand, without the answer that is written next.
  await expect.poll(() => attachToolDisplayMeta).toHaveBeenCalled();

  write(assistantEntry('answer', 'Finished'));
  // Sharing the hanging read would block here, as its promise is resolved only further down.
  await convergence.refreshAfterComplete(session);
  expect(session.entries.at(-1)?.uuid).toBe('answer');
  // Lets the first read finish before the test ends.
  slow.resolve([]);
  await digest;
});

test('an open goal is watched until the engine has written its outcome', async () => {
  const { session, convergence, onEntriesReplaced, write } = await setUp();
  const report = (uuid: string, fields: object) =>
    write({
      type: 'attachment',
      uuid,
      attachment: { type: 'goal_status', condition: 'Tests pass', ...fields },
    });
  // A goal that is not met yet, so the refresh that follows also starts the watch.
  report('set', { met: false, sentinel: true });
  await convergence.refreshAfterComplete(session);

  // No refresh is asked for after this write; the watch alone has to notice it.
  report('met', { met: true });
  await expect.poll(() => session.entries.at(-1)).toMatchObject({ goalKind: 'complete' });
  // The callback gets the list as it was before the outcome, which is everything but the last row.
  expect(onEntriesReplaced).toHaveBeenLastCalledWith(session, session.entries.slice(0, -1));
});
