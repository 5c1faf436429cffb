/*
 * Runs readClipboard for each platform against a fake command runner, so no real clipboard is
 * touched. The file paths and pictures are real, as the code under test reads the one and converts
 * the other.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { type CommandRunner, runCommand } from '../process/command-runner';
import { readClipboard } from './read-clipboard';

/** A machine on which only the command line that contains `marker` succeeds. */
function answering(marker: string, stdout: string): CommandRunner {
  return async (command, args) => {
    const isKnown = [command, ...args].join(' ').includes(marker);
    return { stdout: isKnown ? stdout : '', stderr: '', exitCode: isKnown ? 0 : 1, timedOut: false };
  };
}

// The file that is gone is left out without losing the others, and a path listed twice arrives
// twice. On Linux xclip fails here, so the answer must come from xsel.
test.each([
  [
    'linux',
    'xsel',
    (path: string) => ['/gone', path, path].map((each) => `file://${encodeURI(each)}\r\n`).join(''),
  ],
  ['darwin', 'NSFilenames', (path: string) => JSON.stringify(['/gone', path, path])],
  ['win32', 'GetFileDropList', (path: string) => `${path}\r\n${path}\r\n`],
] as const)('reads copied files on %s', async (platform, marker, output) => {
  const path = join(tempDir(), 'é b.txt');
  writeFileSync(path, 'hi');
  expect(await readClipboard(answering(marker, output(path)), platform)).toMatchObject([{ path }, { path }]);
});

test('a TIFF on the macOS pasteboard arrives as a real PNG', async () => {
  const tiff = await sharp({ create: { width: 2, height: 2, channels: 3, background: 'red' } })
    .tiff()
    .toBuffer();
  // The marker occurs in the picture script but not in the file list script, so the file step and
  // pngpaste both fail first.
  const [picture] = await readClipboard(answering('TIFF', tiff.toString('base64')), 'darwin');
  expect((await sharp(Buffer.from(picture!.base64!, 'base64')).metadata()).format).toBe('png');
});

test('is empty when no clipboard tool is installed', async () => {
  // The search path is an empty folder, so neither xclip nor xsel nor wl-paste can be found.
  const withoutTools: CommandRunner = (command, args) =>
    runCommand(command, args, { env: { PATH: tempDir() } });
  expect(await readClipboard(withoutTools, 'linux')).toEqual([]);
});
