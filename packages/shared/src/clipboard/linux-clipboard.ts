/*
 * Reads the Linux clipboard through command-line tools, with a second tool for when the first one
 * fails.
 */
import { type ClipboardSource, fromBase64, toLines } from './clipboard-source';

const FILE_SCHEME = 'file://';

function xclipArgs(target: string): string[] {
  return ['-selection', 'clipboard', '-t', target, '-o'];
}

export const linuxClipboard: ClipboardSource = {
  async readFilePaths(run) {
    // An empty answer from xclip stands; only null leads on to xsel.
    const output =
      (await run('xclip', xclipArgs('text/uri-list'))) ?? (await run('xsel', ['--clipboard', '--output']));
    if (!output?.startsWith(FILE_SCHEME)) return [];
    return toLines(output)
      .filter((line) => line.startsWith(FILE_SCHEME))
      .map((line) => decodeURIComponent(line.slice(FILE_SCHEME.length)));
  },

  async readPicture(run) {
    return fromBase64(
      (await run('xclip', xclipArgs('image/png'), 'base64')) ||
        (await run('wl-paste', ['--type', 'image/png'], 'base64')),
    );
  },
};
