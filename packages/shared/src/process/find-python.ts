import { type CommandOptions, type CommandRunner, runCommand } from './command-runner';

/** On a Mac without Apple's developer tools, the system's "python3" only asks the user to install them, in a window. */
async function withoutPlaceholder(options: CommandOptions, run: CommandRunner): Promise<CommandOptions> {
  const tools = await run('xcode-select', ['-p'], options).catch(() => undefined);
  if (tools?.exitCode === 0) return options;
  const { env = process.env } = options;
  const folders = env.PATH?.split(':').filter((folder) => folder !== '/usr/bin') ?? [];
  return { ...options, env: { ...env, PATH: folders.join(':') } };
}

/**
 * The name by which Python 3 starts; undefined where there is none. Python's own installer for Windows provides no
 * "python3", and a "python" that Windows came with only names the Microsoft Store.
 */
export async function findPython(
  options: CommandOptions,
  run = runCommand,
  platform = process.platform,
): Promise<string | undefined> {
  const asked = platform === 'darwin' ? await withoutPlaceholder(options, run) : options;
  for (const name of platform === 'win32' ? ['python', 'python3', 'py'] : ['python3']) {
    const answer = await run(name, ['--version'], asked).catch(() => undefined);
    if (answer?.stdout.startsWith('Python 3')) return name;
  }
  return undefined;
}
