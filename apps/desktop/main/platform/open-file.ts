import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { ShellFacet } from '@ostral/host/facets/shell';

/** What a system runs or installs when it is asked to open it. Some do so on one system only. */
const PROGRAMS = new Set(
  `action app appimage application applescript appref-ms appx appxbundle bash bat bin chm cmd com command cpl csh deb
  desktop diagcab exe fileloc fish gadget hta inetloc inf jar jnlp js jse ksh library-ms lnk mjs mpkg msc msi msix
  msixbundle msp osascript pif pkg pl prefpane ps1 psm1 py pyc pyw pyz rb reg rpm run scf scpt scptd scr sct search-ms
  service settingcontent-ms sh terminal tool url vb vbe vbs webloc workflow wsc wsf wsh xbap xll zsh`.split(
    /\s+/,
  ),
);

async function isProgram(path: string): Promise<boolean> {
  // Windows drops dots and blanks from the end of a name.
  const extension = extname(path.replace(/[. ]+$/, ''))
    .slice(1)
    .toLowerCase();
  if (extension) return PROGRAMS.has(extension);
  const stats = await stat(path).catch(() => undefined);
  return Boolean(stats?.isFile() && stats.mode & 0o111);
}

/**
 * Opens a file as the system would, but only shows a program or script in its folder: a link or a row may name it
 * anything, and it may come from a stranger.
 */
export async function openFile(shell: ShellFacet, path: string): Promise<void> {
  await ((await isProgram(path)) ? shell.showItemInFolder(path) : shell.openPath(path));
}
