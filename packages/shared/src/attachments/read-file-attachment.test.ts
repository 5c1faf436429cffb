import { truncateSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { processInputWithFiles } from './paths-in-message';
import { readFileAttachment } from './read-file-attachment';

function file(name: string, content: string, dir = tempDir()): string {
  writeFileSync(join(dir, name), content);
  return join(dir, name);
}

test('cuts a long text, encodes an image, refuses a huge file and skips a folder', () => {
  expect(readFileAttachment(file('a.log', 'x'.repeat(300 * 1024)))?.text).toBe(
    `${'x'.repeat(102_400)}\n\n[File truncated - showing first 100KB of 300KB]`,
  );
  expect(readFileAttachment(file('a.PNG', 'png'))).toMatchObject({
    type: 'image',
    mimeType: 'image/png',
    base64: 'cG5n',
  });
  const pdf = file('big.pdf', '');
  truncateSync(pdf, 21 * 1024 ** 2);
  expect(() => readFileAttachment(pdf)).toThrow('File too large: big.pdf (21MB > 20MB limit)');
  expect(readFileAttachment(tempDir())).toBeNull();
});

test.each(['read "~/a b.txt" please', 'read ~/a\\ b.txt please', 'read\n~/a b.txt\nplease'])(
  'attaches the file in %j',
  (input) => {
    const path = file('a b.txt', 'hi', homedir());
    expect(processInputWithFiles(input)).toMatchObject({
      text: 'read please',
      attachments: [{ path, text: 'hi' }],
      errors: [],
    });
  },
);
