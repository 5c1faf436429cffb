/*
 * Checks attachments against the real file system, from byte-exact reading, the size limit and
 * type detection to taking paths out of a message. The files lie in temporary folders, or in the
 * home folder for paths that start with a tilde.
 */
import { truncateSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { identifyFile } from '@ostral/core/files/file-type';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { processInputWithFiles } from './paths-in-message';
import { readFileAttachment } from './read-file-attachment';

function file(name: string, content: string | Uint8Array, dir = tempDir()): string {
  writeFileSync(join(dir, name), content);
  return join(dir, name);
}

test('reads every byte of a file, refuses a huge file and skips a folder', async () => {
  // Written as latin1 this is 153,600 bytes of 0xFC, which is not valid UTF-8, so content decoded
  // as text on the way would come back changed.
  const long = 'ü'.repeat(150 * 1024);
  const log = file('a.log', Buffer.from(long, 'latin1'));
  expect(Buffer.from((await readFileAttachment(log))?.base64 ?? '', 'base64').toString('latin1')).toBe(long);
  expect(await readFileAttachment(file('a.PNG', 'png'))).toMatchObject({
    type: 'image',
    mimeType: 'image/png',
    base64: 'cG5n',
  });
  const pdf = file('big.pdf', '');
  // Sets the length without writing 21 MB of content; the limit is checked against the size from
  // stat, before any reading.
  truncateSync(pdf, 21 * 1024 ** 2);
  await expect(readFileAttachment(pdf)).rejects.toThrow('File too large: big.pdf (21MB > 20MB limit)');
  expect(await readFileAttachment(tempDir())).toBeNull();
});

test.each([
  ['poster.psd', 'image/vnd.adobe.photoshop', 'text'],
  ['app.ico', 'image/vnd.microsoft.icon', 'image'],
  ['photo', 'image/png', 'image'],
])('%s, declared as %s, is attached as %s', (name, declared, type) => {
  expect(identifyFile(name, new Uint8Array([1]), declared).type).toBe(type);
});

// Each spelling needs a pattern of its own: quotes, escaped spaces, and a separate line for a path
// with plain spaces.
test.each(['read "~/a b.txt" please', 'read ~/a\\ b.txt please', 'read\n~/a b.txt\nplease'])(
  'attaches the file in %j',
  async (input) => {
    // The folder has to be the one that resolvePath puts in place of the tilde, or nothing is
    // found.
    const path = file('a b.txt', 'hi', homedir());
    expect(await processInputWithFiles(input)).toMatchObject({
      text: 'read please',
      attachments: [{ path, base64: 'aGk=' }],
      errors: [],
    });
  },
);
