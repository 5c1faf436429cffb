import { homedir } from 'node:os';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { AppFacet } from '@ostral/host/facets/app';
import { mainLog } from '@ostral/shared/logging/logger';
import { type CommandRunner, runCommand } from '@ostral/shared/process/command-runner';
import { recordError } from '@ostral/shared/telemetry/record-error';

const MARKER = '__ENV_START__';
const TIMEOUT_MS = 5000;
const SYSTEM_PATH = '/usr/bin:/bin:/usr/sbin:/sbin';

async function readLoginEnvironment(env: NodeJS.ProcessEnv, run: CommandRunner): Promise<[string, string][]> {
  const shell = env.SHELL || '/bin/zsh';
  mainLog.info(`[shell-env] Loading environment from ${shell}`);
  // Separated by NUL, because a value may span lines.
  const { stdout, exitCode } = await run(shell, ['-l', '-i', '-c', `printf ${MARKER}; /usr/bin/env -0`], {
    timeoutMs: TIMEOUT_MS,
    // An interactive shell takes the terminal for its own group, and Ctrl+C would no longer reach the application.
    ownGroup: true,
    // The last two keep a profile that calls Git from opening an install dialog or a prompt.
    env: {
      HOME: env.HOME,
      USER: env.USER,
      TMPDIR: env.TMPDIR,
      SHELL: shell,
      TERM: 'xterm-256color',
      APPLE_SUPPRESS_DEVELOPER_TOOL_POPUP: '1',
      GIT_TERMINAL_PROMPT: '0',
    },
  });
  const start = stdout.indexOf(MARKER);
  if (exitCode !== 0 || start < 0)
    throw new Error(`${shell} did not print its environment (exit code ${exitCode})`);
  // What follows the last NUL was printed by the shell's logout script.
  const entries = stdout
    .slice(start + MARKER.length)
    .split('\0')
    .slice(0, -1);
  return entries.flatMap((entry): [string, string][] => {
    const split = entry.indexOf('=');
    return split > 0 && !entry.startsWith('VITE_') ? [[entry.slice(0, split), entry.slice(split + 1)]] : [];
  });
}

/** An application opened from the Finder lacks the user's PATH and locale, which the agent and MCP servers need. */
export async function loadShellEnv(
  app: Pick<AppFacet, 'platform' | 'devServerUrl'>,
  env = process.env,
  run: CommandRunner = runCommand,
): Promise<void> {
  if (app.platform !== 'darwin') return;
  if (app.devServerUrl) {
    mainLog.info('[shell-env] Skipping in dev mode (already have shell environment)');
    return;
  }
  try {
    const variables = await readLoginEnvironment(env, run);
    Object.assign(env, Object.fromEntries(variables));
    mainLog.info(`[shell-env] Loaded ${variables.length} environment variables`);
    if (env.PATH) mainLog.info(`[shell-env] PATH has ${env.PATH.split(':').length} entries`);
  } catch (error) {
    mainLog.warn(`[shell-env] Failed to load shell environment: ${toErrorMessage(error)}`);
    mainLog.warn('[shell-env] Adding common paths as fallback');
    recordError(error, { 'error.type': 'shell_env_load_failure' });
    const personal = ['.local/bin', '.bun/bin', '.cargo/bin'].map((folder) => join(homedir(), folder));
    const common = [
      '/opt/homebrew/bin',
      '/opt/homebrew/sbin',
      '/usr/local/bin',
      '/usr/local/sbin',
      ...personal,
    ];
    env.PATH = [...new Set([...common, ...(env.PATH || SYSTEM_PATH).split(':')])].join(':');
  }
  // Only a terminal sets a locale. Without one, `pbcopy` takes what it reads for an old Mac encoding.
  if (!env.LC_ALL && !env.LC_CTYPE && !env.LANG) env.LC_CTYPE = 'UTF-8';
}
