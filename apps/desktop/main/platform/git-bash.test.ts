/*
 * Tests how the Git Bash of a Windows computer is found, remembered and preferred, on any system
 * that runs the tests. The platform is passed in as "win32", the `where` command is replaced by a
 * function with a fixed answer, and the programs are files written to the test's home folder. The
 * result is read from the returned status or from the environment variable, which the tests reset
 * to imitate a new start.
 */
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { CommandRunner } from '@ostral/shared/process/command-runner';
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { expect, test, vi } from 'vitest';
import { findGitBash } from '../bootstrap/steps/git-bash';
import { checkGitBash, chooseGitBash, DEFAULT_GIT_BIN, prepareGitBash } from './git-bash';

/**
 * The default folder is tried before the search path, so on a computer with a real Git there the
 * prepared files would not be reached.
 */
const FOUND_FIRST = 'The Git of this computer is found first';

/**
 * Windows ends lines with a carriage return too, so the code has to trim the path before it checks
 * it.
 */
const whereFinds = (path: string) => async () => ({
  exitCode: 0,
  stdout: `${path}\r\n`,
  stderr: '',
  timedOut: false,
});

test('takes only a bash.exe that exists, and remembers it', async ({ skip }) => {
  skip(existsSync(DEFAULT_GIT_BIN), FOUND_FIRST);
  setUpWorkspace();
  vi.stubEnv('CLAUDE_CODE_GIT_BASH_PATH', '');
  writeFiles(homedir(), { 'Git/bash.exe': '', 'System32/bash.exe': '' });
  const path = join(homedir(), 'Git/bash.exe');
  const other = whereFinds(join(homedir(), 'System32/bash.exe'));

  // The home folder exists but is refused by its name, before the disk is asked.
  expect(chooseGitBash(homedir())).toEqual({ success: false, error: 'Path must point to bash.exe' });
  expect(await checkGitBash('win32', whereFinds(join(homedir(), 'missing/bash.exe')))).toMatchObject({
    found: false,
  });
  expect(await checkGitBash('win32', whereFinds(path))).toMatchObject({ found: true, path });
  // Only the variable is reset, not the saved setting. The saved path is therefore adopted first,
  // and the search that would ask `other` does not run.
  vi.stubEnv('CLAUDE_CODE_GIT_BASH_PATH', '');
  expect(await checkGitBash('win32', other)).toMatchObject({ path });
});

test('finds the bash of a Git in an unusual folder', async ({ skip }) => {
  skip(existsSync(DEFAULT_GIT_BIN), FOUND_FIRST);
  setUpWorkspace();
  vi.stubEnv('CLAUDE_CODE_GIT_BASH_PATH', '');
  writeFiles(homedir(), { 'System32/bash.exe': '', 'Tools/cmd/git.exe': '', 'Tools/bin/bash.exe': '' });
  // The bash found first exists, but its path is not that of a Git. The code then goes from
  // Tools/cmd/git.exe to the sibling folder and takes Tools/bin/bash.exe.
  const places = { bash: 'System32/bash.exe', git: 'Tools/cmd/git.exe' };
  const where: CommandRunner = (_command, [name]) =>
    whereFinds(join(homedir(), places[name === 'git' ? 'git' : 'bash']))();
  expect(await checkGitBash('win32', where)).toMatchObject({ path: join(homedir(), 'Tools/bin/bash.exe') });
});

test('a start without Git says what to install', async ({ skip }) => {
  skip(existsSync(DEFAULT_GIT_BIN), FOUND_FIRST);
  setUpWorkspace();
  vi.stubEnv('CLAUDE_CODE_GIT_BASH_PATH', '');
  const host = createMemoryHost({ platform: 'win32' });
  // The answer has to be queued first, since the dialog opens and is awaited inside the call
  // below.
  host.desktop.answerNextDialog('Get Git');
  await findGitBash(host);
  expect(host.desktop).toMatchObject({
    shownDialogs: [{ detail: expect.stringContaining('Install Git for Windows') }],
    openedUrls: ['https://git-scm.com/downloads/win'],
  });
  // Once a path is chosen, the next start finds it and asks nothing, so the count of dialogs stays
  // at one.
  writeFiles(homedir(), { 'Git/bash.exe': '' });
  chooseGitBash(join(homedir(), 'Git/bash.exe'));
  await findGitBash(host);
  expect(host.desktop.shownDialogs).toHaveLength(1);
});

test('a packaged Windows build prefers the Git that it ships to the saved one', () => {
  setUpWorkspace();
  const saved = join(homedir(), 'Git/bash.exe');
  const shipped = join(homedir(), 'runtime/vendor/portable-git');
  const paths = { ...createMemoryHost().app.paths, packageResources: homedir() };
  // Both variables are reset on each call, so the result shows what a single start sets and no
  // addition to PATH is carried over.
  const environmentAfterStart = () => {
    vi.stubEnv('CLAUDE_CODE_GIT_BASH_PATH', '');
    vi.stubEnv('PATH', 'system');
    prepareGitBash({ paths, platform: 'win32', isPackaged: true });
    return [process.env.CLAUDE_CODE_GIT_BASH_PATH, process.env.PATH];
  };
  vi.stubEnv('CLAUDE_CODE_GIT_BASH_PATH', '');
  writeFiles(homedir(), { 'Git/bash.exe': '' });
  chooseGitBash(saved);
  // Nothing is shipped yet: the saved path is used and PATH stays as it was.
  expect(environmentAfterStart()).toEqual([saved, 'system']);

  writeFiles(shipped, { 'bin/bash.exe': '', 'cmd/git.exe': '' });
  // The saved path is still in the settings, but it no longer counts once the shipped one has
  // filled the variable.
  expect(environmentAfterStart()).toEqual([join(shipped, 'bin/bash.exe'), `${join(shipped, 'cmd')};system`]);
});
