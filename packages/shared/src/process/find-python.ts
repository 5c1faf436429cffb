import { type CommandOptions, runCommand } from './command-runner';

/**
 * The name by which Python 3 starts; undefined where there is none. Python's own installer for Windows provides no
 * "python3", and a "python" that Windows came with only names the Microsoft Store.
 */
export async function findPython(
  options: CommandOptions,
  run = runCommand,
  platform = process.platform,
): Promise<string | undefined> {
  for (const name of platform === 'win32' ? ['python', 'python3', 'py'] : ['python3']) {
    const answer = await run(name, ['--version'], options).catch(() => undefined);
    if (answer?.stdout.startsWith('Python 3')) return name;
  }
  return undefined;
}
