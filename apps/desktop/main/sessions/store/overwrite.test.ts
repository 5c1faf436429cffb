/*
 * Checks that binding a restored session to its own folder does not overwrite files there with
 * those of the folder it came from. Both folders exist and hold a report.md, and the one in the
 * original is newer.
 */
import { mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { assistantEntry, userEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test, vi } from 'vitest';
import { setLocalClaudeSdkRuntimeBinding } from '../../session-runtime/local/runtime-binding';
import { ensureLocalClaudeSdkCwdBinding } from '../../session-runtime/local/sdk-cwd-integrity';
import { setUpStore, writeEngineTranscript } from './store.fixture';

test('a backup that is opened while its original is still there keeps its files', async () => {
  const { create } = setUpStore();
  const session = await create();
  const backup = getSessionPath(session.workspace.rootPath, session.id);
  const original = getSessionPath(join(tempDir(), 'original'), session.id);
  // The ages are in seconds. The original's file is 990 seconds newer, so a copy that let the
  // newer file win would replace Good.
  for (const [folder, text, age] of [
    [backup, 'Good', 1000],
    [original, 'Spoilt since', 10],
  ] as const) {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'report.md'), text);
    const at = Date.now() / 1000 - age;
    utimesSync(join(folder, 'report.md'), at, at);
  }
  const sdkSessionId = writeEngineTranscript(original, [userEntry('u', 'Hi'), assistantEntry('a', 'Yes')]);
  // The binding still names the original, as after a restore, while the session's own folder is
  // the backup.
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId, sdkCwd: original });
  await ensureLocalClaudeSdkCwdBinding(session, { log: { warn: vi.fn() } });
  expect(readFileSync(join(backup, 'report.md'), 'utf8')).toBe('Good');
});
