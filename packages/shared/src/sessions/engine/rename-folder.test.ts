import { expect, test } from 'vitest';
import { renameFolderInTranscript } from './rename-folder';

test('a transcript names the new folder, but for signed thoughts and folders of a longer name', () => {
  const linesFor = (folder: string) => [
    JSON.stringify({ cwd: folder, text: `See ${folder}/a.md, and ${'/chats/old-two'}` }),
    JSON.stringify({ content: [{ type: 'thinking', thinking: 'In /chats/old', signature: 's' }] }),
    '',
  ];
  expect(renameFolderInTranscript(linesFor('/chats/old').join('\n'), '/chats/old', '/chats/"new"')).toBe(
    linesFor('/chats/"new"').join('\n'),
  );
});
