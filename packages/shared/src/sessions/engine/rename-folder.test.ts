/*
 * Checks that renameFolderInRow rewrites a folder inside raw transcript rows; the quotation marks
 * in the new name put the JSON escaping to the test as well.
 */
import { expect, test } from 'vitest';
import { renameFolderInRow } from './rename-folder';

test('a transcript names the new folder, but for signed thoughts and folders of a longer name', () => {
  const linesFor = (folder: string) => [
    JSON.stringify({ cwd: folder, text: `See ${folder}/a.md, and ${'/chats/old-two'}` }),
    JSON.stringify({ content: [{ type: 'thinking', thinking: 'In /chats/old', signature: 's' }] }),
  ];
  const renamed = linesFor('/chats/old').map((line) => renameFolderInRow(line, '/chats/old', '/chats/"new"'));
  expect(renamed).toEqual(linesFor('/chats/"new"'));
});
