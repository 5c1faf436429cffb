/*
 * Answers a page's questions about the machine: theme, home folder, credentials, Git branch,
 * files, and the bash.exe to use on Windows. Text arguments are parsed before use, so one of the
 * wrong type fails before a folder is read or a program is run.
 */
import { homedir } from 'node:os';
import type { Host } from '@ostral/host/host';
import { checkCredentialHealth } from '@ostral/shared/auth/credential-health';
import { findFolder, isOutOfReach } from '@ostral/shared/files/folder-reach';
import { isInGitRepository } from '@ostral/shared/files/git-repository';
import { ipcLog } from '@ostral/shared/logging/logger';
import { runCommand } from '@ostral/shared/process/command-runner';
import { z } from 'zod';
import { searchFiles } from './file-search';
import { checkGitBash, chooseGitBash, DEFAULT_GIT_BIN } from './git-bash';

const GIT_TIMEOUT_MS = 5000;
const text = z.string();

/**
 * Answers null when the folder is out of reach, holds no repository, or Git fails or runs past
 * five seconds.
 */
async function getGitBranch(folder: string): Promise<string | null> {
  // Awaited before isOutOfReach is asked about the same folder, the order that validateFilePath
  // keeps too.
  await findFolder(folder);
  // A Mac without developer tools asks the user to install them as soon as anything runs git.
  if (isOutOfReach(folder) || !isInGitRepository(folder)) return null;
  // Not run inside the folder, where Windows would first look for a git.exe.
  const result = await runCommand('git', ['-C', folder, 'rev-parse', '--abbrev-ref', 'HEAD'], {
    timeoutMs: GIT_TIMEOUT_MS,
  }).catch(() => null);
  // Output counts only with exit code 0, and blank output becomes null. On a detached commit Git
  // prints HEAD, which is answered as if it were a branch name.
  return (result?.exitCode === 0 && result.stdout.trim()) || null;
}

/** Questions about the user's machine. */
export function registerSystemChannels({ app, appearance, channels, dialogs, windows }: Host): void {
  channels.handle('GET_SYSTEM_THEME', () => appearance.isDark());
  channels.handle('GET_HOME_DIR', () => homedir());
  channels.handle('IS_DEBUG_MODE', () => !app.isPackaged);
  channels.handle('CREDENTIAL_HEALTH_CHECK', () => checkCredentialHealth());
  channels.handle('GET_GIT_BRANCH', (_sender, folder) => getGitBranch(text.parse(folder)));
  channels.handle('FS_SEARCH', (_sender, basePath, query) =>
    searchFiles(text.parse(basePath), text.parse(query)),
  );
  channels.handle('GITBASH_CHECK', () => checkGitBash(app.platform));
  channels.handle('GITBASH_SET_PATH', (_sender, path) => chooseGitBash(text.parse(path)));
  channels.handle('GITBASH_BROWSE', async ({ id }) => {
    // The asking window may have closed by now, and the dialog needs it as its parent.
    if (!windows.get(id)) return null;
    const [path] = await dialogs.openFiles({
      parentId: id,
      title: 'Select bash.exe',
      filters: [{ name: 'Executable', extensions: ['exe'] }],
      defaultPath: DEFAULT_GIT_BIN,
    });
    // An empty selection leaves path undefined, which the page receives as null.
    return path ?? null;
  });
  channels.on('DEBUG_LOG', (_sender, ...values) => ipcLog.info('[renderer]', ...values));
}
