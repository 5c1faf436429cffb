/*
 * Exercises runCommand with real Node child processes, and findPython with fake runners that stand
 * in for Windows and macOS. The runCommand tests tell outcomes that resolve, such as a failing
 * exit code or a time-out, from those that reject. The findPython tests pass the platform as an
 * argument, so they give the same answer on any machine.
 */
import { watchProcess } from '@ostral/testkit/watched-process';
import { expect, test } from 'vitest';
import { type CommandOptions, type CommandRunner, runCommand } from './command-runner';
import { findPython } from './find-python';

const runScript = (script: string, options?: CommandOptions) =>
  runCommand(process.execPath, ['-e', script], options);

test('reports output and exit code, and rejects only for a missing program', async () => {
  // Setting process.exitCode instead of calling process.exit lets the pipe finish echoing standard
  // input before the child ends.
  const script = 'process.stdin.pipe(process.stdout); console.error("no"); process.exitCode = 3';
  expect(await runScript(script, { input: 'é' })).toEqual({
    stdout: 'é',
    stderr: 'no\n',
    exitCode: 3,
    timedOut: false,
  });
  await expect(runCommand('no-such-program', [])).rejects.toMatchObject({ code: 'ENOENT' });
});

test('a time limit or too much output ends the command', async () => {
  expect(await runScript('setInterval(() => {}, 1000)', { timeoutMs: 20 })).toMatchObject({
    exitCode: null,
    timedOut: true,
  });
  // Each line is 301 bytes with its newline, so the fourth brings the total to 1204 and passes the
  // limit of 1000.
  const endless = 'setInterval(() => console.log("yes".repeat(100)))';
  await expect(runScript(endless, { maxOutputBytes: 1000 })).rejects.toThrow('more than 1000 bytes');
});

test('aborting ends the grandchildren too', async () => {
  const grandchild = await watchProcess();
  const args = JSON.stringify(['-e', grandchild.script]);
  const abort = new AbortController();
  const running = runScript(`child_process.spawn(process.execPath, ${args})`, { signal: abort.signal });
  // Aborting before the grandchild runs would leave no descendant to end, and the test would prove
  // nothing.
  await grandchild.started;
  abort.abort(new Error('stopped'));
  await expect(running).rejects.toThrow('stopped');
  await grandchild.ended;
});

test.each([
  [{ python: 'Python 3.13.1' }, 'python'],
  [{ python: 'Python was not found; run without arguments to install', py: 'Python 3.13.1' }, 'py'],
  [{ python: 'Python was not found; run without arguments to install' }, undefined],
])('on Windows, Python is what answers as Python 3: %j', async (programs: Record<string, string>, name) => {
  const run = async (command: string) => {
    if (!programs[command]) throw new Error(`spawn ${command} ENOENT`);
    return { stdout: programs[command], stderr: '', exitCode: 0, timedOut: false };
  };
  expect(await findPython({}, run, 'win32')).toBe(name);
});

test.each([
  ['with developer tools', 0, '/usr/bin:/bin', 'python3'],
  ['without them', 2, '/usr/bin:/bin', undefined],
  ['with a Python of its own', 2, '/opt/homebrew/bin:/usr/bin', 'python3'],
])("on a Mac %s, the system's placeholder is not taken for Python", async (_title, exitCode, PATH, name) => {
  const run: CommandRunner = async (command, _args, options) => {
    const answer = { stdout: 'Python 3.13.1', stderr: '', exitCode: 0, timedOut: false };
    if (command === 'xcode-select') return { ...answer, exitCode };
    // Without the tools, "/usr/bin:/bin" is cut to "/bin", where no python3 is left; with
    // Homebrew's folder in front, the search still succeeds.
    if (options?.env?.PATH === '/bin') throw new Error('spawn python3 ENOENT');
    return answer;
  };
  expect(await findPython({ env: { PATH } }, run, 'darwin')).toBe(name);
});
