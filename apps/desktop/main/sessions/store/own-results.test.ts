/*
 * Follows a result that the chat holds as a copy while the agent's call names the user's own file.
 * Loading the session records where that file lies, and from then on the lookup chooses between
 * file and copy. The small numbers given to write are modification times, which decide that
 * choice.
 */
import { mkdirSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { putConfig, useFreshConfigFolder } from '@ostral/shared/config/config-folder.fixture';
import { assistantEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { expect, test } from 'vitest';
import { findFileToOpen, findOwnFile } from '../../attachments/own-file';
import {
  localClaudeSdkSidecarBindingFields,
  setLocalClaudeSdkRuntimeBinding,
} from '../../session-runtime/local/runtime-binding';
import { setUpStore, writeEngineTranscript } from './store.fixture';

useFreshConfigFolder();

const write = (path: string, text: string, time: number) => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
  utimesSync(path, time, time);
};

test('a result of an earlier version leads to the file itself, and its copy stays within reach', async () => {
  const { workspace, service, create, restart } = setUpStore();
  putConfig({ workspaces: [workspace] });
  const session = await create();
  const folder = getSessionPath(workspace.rootPath, session.id);
  const offer = join(process.env.HOME ?? '', 'Documents', 'offer.md');
  const copy = join(folder, 'downloads', 'offer.md');
  write(copy, 'Sum: 100', 2);
  // The chat's folder was copied here from another disk.
  const [notes, formerNotes] = [folder, join(process.env.HOME ?? '', 'Backup', session.id)].map((place) =>
    join(place, 'downloads', 'notes.md'),
  ) as [string, string];
  for (const path of [notes, formerNotes]) write(path, 'Call Ann', 1);
  // The id is the bare file name, so the call in the engine's transcript and the one in the
  // session's entries share it although their paths differ. The copies are looked up by this id.
  const present = (...paths: string[]) =>
    assistantEntry(
      'a',
      paths.map((filePath) => ({
        type: 'tool_use',
        id: basename(filePath),
        name: 'mcp__session__present_work_result',
        input: { filePath },
      })),
    );

  const { sdkCwd = '' } = localClaudeSdkSidecarBindingFields(session);
  const sdkSessionId = writeEngineTranscript(sdkCwd, [present(offer, formerNotes)]);
  setLocalClaudeSdkRuntimeBinding(session, { sdkSessionId, sdkCwd });
  // The session's entries name the copies by relative path, while the transcript above has the
  // absolute paths.
  session.entries = [present('downloads/offer.md', 'downloads/notes.md')];
  service.persistSidecar(session);
  // Whoever has only the copy, or has gone on in it, still can.
  await service.ensureMessagesLoaded(await restart(session));
  expect(await findFileToOpen(copy)).toBe(copy);

  // The user's file exists now, so this load can record it. The notes still lead to the chat's own
  // folder, because the path in their call contains the session's id and so counts as a former
  // folder.
  write(offer, 'Sum: 100', 1);
  await service.ensureMessagesLoaded(await restart(session));
  expect([await findOwnFile(copy), await findOwnFile(notes)]).toEqual([offer, notes]);

  // The file at 3 is newer than the copy at 2, so it opens. The copy then moves to 4 with other
  // text and wins.
  write(offer, 'Sum: 120', 3);
  expect(await findFileToOpen(copy)).toBe(offer);
  write(copy, 'Sum: 130, paid', 4);
  expect(await findFileToOpen(copy)).toBe(copy);
});
