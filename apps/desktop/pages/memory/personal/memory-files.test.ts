/*
 * Checks that an edit, once flushed, reaches the list store shared with the sidebar.
 */
import { ok } from '@ostral/contract/envelope';
import { expect, test } from 'vitest';
import { useSidebarMemoryFiles } from '../../sidebar/pins/memory-files';
import { installMainProcess } from '../../stores/main-process.fixture';
import { fileDraft } from './memory-files';

test('the list in which the user searches has the text that they have just written', async () => {
  // Plays the part of the disk: memory.write sets it, and memory.read and memory.list answer from
  // it.
  let content = '';
  installMainProcess({
    'memory.read': () => ok({ content }),
    'memory.write': (params) => {
      ({ content } = Object(params));
      return ok({ content });
    },
    'memory.list': () => ok({ dirPath: '/memory', files: [{ filename: 'terms.md', content }] }),
  });
  const draft = fileDraft('/memory/terms.md');
  await draft.open();
  draft.edit('ενοίκιο → rental');
  await draft.flush();
  // Polled, because the write starts the refresh of the list without waiting for it, so flush can
  // resolve first.
  await expect.poll(() => useSidebarMemoryFiles.getState().files).toMatchObject([{ content }]);
  expect(content).toContain('rental');
});
