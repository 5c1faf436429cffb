/*
 * Tells whether a command could be started, by looking for an executable file and without running
 * anything. A command that contains a slash is tested as a path, any other in each folder of the
 * search path.
 */
import { access, constants, stat } from 'node:fs/promises';
import { delimiter, join } from 'node:path';

async function isExecutableFile(path: string): Promise<boolean> {
  try {
    await access(path, constants.X_OK);
    // Folders usually carry the execute permission too, so access alone is not enough.
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}

export const isCommandPath = (command: string) => /[/\\]/.test(command);

export async function commandExists(command: string, searchPath: string): Promise<boolean> {
  const extensions =
    process.platform === 'win32' ? (process.env.PATHEXT ?? '.EXE;.CMD;.BAT;.COM').split(';') : [];
  const folders = searchPath.split(delimiter).filter(Boolean);
  for (const base of isCommandPath(command) ? [command] : folders.map((folder) => join(folder, command))) {
    // The bare name is tried first, then on Windows each extension: "git", "git.EXE", "git.CMD"
    // and so on, before the next folder.
    for (const extension of ['', ...extensions]) if (await isExecutableFile(base + extension)) return true;
  }
  return false;
}
