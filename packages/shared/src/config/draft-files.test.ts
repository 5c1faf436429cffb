/*
 * Checks which draft contents survive the clean-up at the start and the one for a deleted chat.
 * The steps build on each other: the file "unsent" must outlive the first part to be deleted in
 * the second.
 */
import { expect, test } from 'vitest';
import { put, useFreshConfigFolder } from './config-folder.fixture';
import {
  deleteDraftFiles,
  deleteUnusedDraftFiles,
  readDraftFile,
  setDraftFiles,
  writeDraftFile,
} from './draft-files';

useFreshConfigFolder();

test('the next start deletes the files of sent messages, but none while it cannot tell which those are', async () => {
  const [sent, unsent] = [await writeDraftFile('sent'), await writeDraftFile('unsent')];
  const file = { type: 'text', path: 'a.txt', name: 'a.txt', mimeType: 'text/plain', size: 6 } as const;
  setDraftFiles('one', [{ ...file, keptAs: sent }]);
  setDraftFiles('two', [{ ...file, keptAs: unsent }]);
  setDraftFiles('one', []);
  await deleteUnusedDraftFiles();
  await expect(readDraftFile(sent)).rejects.toThrow();
  // The index is there but cut off, so the clean-up returns before it deletes anything.
  put('draft-files/index.json', '{ "two": [');
  await deleteUnusedDraftFiles();
  expect(String(await readDraftFile(unsent))).toBe('unsent');

  // Putting "unsent" back takes this name out of the index. The deletion finds it through the
  // names held in memory.
  const sentSince = await writeDraftFile('sent since');
  setDraftFiles('two', [{ ...file, keptAs: sentSince }]);
  setDraftFiles('two', [{ ...file, keptAs: unsent }]);
  await deleteDraftFiles('two');
  for (const name of [sentSince, unsent]) await expect(readDraftFile(name)).rejects.toThrow();
});
