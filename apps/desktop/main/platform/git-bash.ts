/*
 * Finds the bash.exe of a Git for Windows and names it to the agent engine through an environment
 * variable of this process. That variable is the shared state: the steps write to it, and a later
 * step does nothing once it has a value. A path that was chosen or discovered is also saved in the
 * settings, so later starts can adopt it without a search. On other platforms nothing is looked
 * for.
 */
import { statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { GitBashPathOutcome, GitBashStatus } from '@ostral/contract/git-bash';
import { getSetting, setSetting } from '@ostral/shared/config/settings';
import { mainLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import { findRuntimePath, type RunningBuild } from '../runtime/runtime-paths';

// On Windows the agent engine runs its commands in the Git Bash that this variable names.
const ENGINE_VARIABLE = 'CLAUDE_CODE_GIT_BASH_PATH';
const WHERE_TIMEOUT_MS = 5000;

export const DEFAULT_GIT_BIN = 'C:\\Program Files\\Git\\bin';

function validateGitBashPath(
  candidate: string,
): { valid: true; path: string } | { valid: false; error: string } {
  const path = candidate.trim();
  // The whole file name has to be bash.exe, in any case and after either kind of slash:
  // C:\Git\bin\BASH.EXE passes, C:\Git\notbash.exe does not.
  if (!/(^|[/\\])bash\.exe$/i.test(path)) return { valid: false, error: 'Path must point to bash.exe' };
  try {
    return statSync(path).isFile()
      ? { valid: true, path }
      : { valid: false, error: 'Path must point to a file' };
  } catch {
    return { valid: false, error: 'File does not exist at the specified path' };
  }
}

/**
 * Setting and variable change only after the check, so a refused candidate leaves the former
 * choice in force. The search below uses this too, which is how a discovered path gets saved.
 */
export function chooseGitBash(candidate: string): GitBashPathOutcome {
  const checked = validateGitBashPath(candidate);
  if (!checked.valid) return { success: false, error: checked.error };
  setSetting('gitBashPath', checked.path);
  process.env[ENGINE_VARIABLE] = checked.path;
  return { success: true };
}

function adoptSavedPath(): void {
  const saved = getSetting('gitBashPath');
  // A value that is already in the environment wins over the saved one.
  if (process.env[ENGINE_VARIABLE] || !saved) return;
  const checked = validateGitBashPath(saved);
  if (checked.valid) {
    process.env[ENGINE_VARIABLE] = checked.path;
    return;
  }
  // The saved file is gone or no longer fits. Forgetting it keeps the same path from being tried
  // and refused at each start.
  setSetting('gitBashPath', undefined);
  mainLog.warn(`Cleared invalid persisted Git Bash path: ${saved}`);
}

async function discover(run: CommandRunner): Promise<void> {
  const { LOCALAPPDATA, PROGRAMFILES } = process.env;
  const usualFolders = [
    DEFAULT_GIT_BIN,
    'C:\\Program Files (x86)\\Git\\bin',
    LOCALAPPDATA && join(LOCALAPPDATA, 'Programs/Git/bin'),
    PROGRAMFILES && join(PROGRAMFILES, 'Git/bin'),
  ];
  // The order of the folders is the order of preference: the first one with a valid bash.exe is
  // saved and ends the search. Folders whose variable is not set are skipped.
  if (usualFolders.some((folder) => folder && chooseGitBash(join(folder, 'bash.exe')).success)) return;
  // `where` prints one match per line, the first on the search path at the top. A command that
  // cannot be run counts as no match.
  async function firstOnPath(name: string): Promise<string> {
    const found = await run('where', [name], { timeoutMs: WHERE_TIMEOUT_MS }).catch(() => null);
    return found?.stdout.split('\n')[0]?.trim() ?? '';
  }
  const bash = await firstOnPath('bash');
  // The bash of the Linux subsystem has the same name, and will not do.
  if (/git/i.test(bash) && chooseGitBash(bash).success) return;
  // Wherever Git was installed, its installer puts only "cmd" on the search path.
  const git = await firstOnPath('git');
  // For example, C:\Tools\cmd\git.exe leads to C:\Tools\bin\bash.exe.
  if (git) chooseGitBash(join(dirname(git), '../bin/bash.exe'));
}

export async function checkGitBash(
  platform: NodeJS.Platform,
  run: CommandRunner = runCommand,
): Promise<GitBashStatus> {
  if (platform !== 'win32') return { found: true, path: null, platform };
  adoptSavedPath();
  // The search returns nothing; its result is read from the variable in the next line.
  if (!process.env[ENGINE_VARIABLE]) await discover(run);
  const path = process.env[ENGINE_VARIABLE] || null;
  return { found: path !== null, path, platform };
}

/** At start-up: the shipped Git, else the one that the user chose. */
export function prepareGitBash(build: RunningBuild): void {
  if (build.platform !== 'win32') return;
  const shipped = build.isPackaged && findRuntimePath(build, 'gitBash');
  if (shipped) {
    // Filling the variable first makes the call at the end leave it alone. The shipped path is not
    // saved, so the user's own choice stays in the settings.
    process.env[ENGINE_VARIABLE] = shipped;
    const commands = findRuntimePath(build, 'gitCmdDir');
    // Put in front, so that the shipped git is found before another one on the search path.
    if (commands) process.env.PATH = `${commands};${process.env.PATH ?? ''}`;
  }
  adoptSavedPath();
}
