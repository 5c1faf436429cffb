/*
 * Opens links and files, and shows items in their folder, through each platform's own opener.
 * Paths are checked for existence before a command is built, so a missing file rejects with the
 * file system's error instead of an opener's. The launcher is a parameter, which lets tests catch
 * the commands.
 */
import { access } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ShellFacet } from '../facets/shell';
import { launchCommand, powerShell, type SystemCommand } from './system-command';

function openCommand(platform: NodeJS.Platform, target: string): SystemCommand {
  if (platform === 'darwin') return { command: '/usr/bin/open', args: [target] };
  if (platform !== 'win32') return { command: 'xdg-open', args: [target] };
  // The script reads the target from the environment as a value, so PowerShell does not parse its
  // characters as code.
  return powerShell('[void][Diagnostics.Process]::Start($env:OSTRAL_TARGET)', { OSTRAL_TARGET: target });
}

function revealCommand(platform: NodeJS.Platform, path: string): SystemCommand {
  if (platform === 'darwin') return { command: '/usr/bin/open', args: ['-R', path] };
  if (platform === 'win32') {
    // {0} is a double quote and {1} the path, giving /select,"C:\a b.pdf"; the quotes keep a path
    // with spaces in one piece.
    const script = "Start-Process explorer.exe ('/select,{0}{1}{0}' -f [char]34, $env:OSTRAL_TARGET)";
    return powerShell(script, { OSTRAL_TARGET: path });
  }
  const fileManager = 'org.freedesktop.FileManager1';
  // gdbus parses each argument as a typed value: the JSON array serves as a list of addresses, and
  // the quoted empty text is the startup id that the method requires.
  return {
    command: 'gdbus',
    args: [
      ...['call', '--session', '--dest', fileManager, '--object-path', '/org/freedesktop/FileManager1'],
      ...['--method', `${fileManager}.ShowItems`, JSON.stringify([pathToFileURL(path).href]), '""'],
    ],
  };
}

export function createSystemShell(platform: NodeJS.Platform, launch = launchCommand): ShellFacet {
  return {
    // Parsing first keeps a text that begins with a dash from being read as an option.
    openExternal: async (url) => launch(openCommand(platform, new URL(url).href)),
    async openPath(path) {
      await access(path);
      await launch(openCommand(platform, path));
    },
    async showItemInFolder(path) {
      await access(path);
      // Not every file manager can select an item.
      await launch(revealCommand(platform, path)).catch(() => launch(openCommand(platform, dirname(path))));
    },
  };
}
