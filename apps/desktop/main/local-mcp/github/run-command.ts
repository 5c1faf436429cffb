import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import {
  OWNER_DIR_MODE,
  OWNER_READ_WRITE_MODE,
  writeFileWithMode,
} from '@ostral/shared/local-mcp/config/owner-files';
import { isolatedEnvironment } from '@ostral/shared/local-mcp/install-environment';
import { mainLog } from '@ostral/shared/logging/logger';
import { killProcessTree } from '@ostral/shared/process/kill-process-tree';
import { spawn } from 'cross-spawn';

const MAX_COMMAND_OUTPUT_CHARS = 12_000;
const REDACTED = '[REDACTED]';
/** A daemon that a command leaves behind holds its pipes open for ever. */
const DRAIN_AFTER_EXIT_MS = 1000;

interface TrustedGithubCommandOptions {
  cwd?: string;
  /** The whole environment. Nothing else is inherited. */
  env: Record<string, string>;
  timeoutMs: number;
  logPath?: string;
  redactValues?: readonly string[];
}

interface CommandOutput {
  stdout: string;
  stderr: string;
}

export function boundOutput(text: string): string {
  return text.slice(-MAX_COMMAND_OUTPUT_CHARS);
}

/** One pass, longest value first, so that neither a value inside another nor a second pass leaves a trace. */
export function redactTrustedGithubMcpInstallLog(text: string, values: readonly string[]): string {
  const alternatives = [REDACTED, ...values]
    .filter(Boolean)
    .sort((a, b) => b.length - a.length)
    .map((value) => value.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&'));
  return text.replace(new RegExp(alternatives.join('|'), 'g'), REDACTED);
}

export function commandEnv(cacheDir?: string, inputEnv: Record<string, string> = {}): Record<string, string> {
  return { GIT_TERMINAL_PROMPT: '0', ...inputEnv, ...isolatedEnvironment(cacheDir) };
}

/** Answers what the command printed, and why it failed when it did. */
function execute(
  command: string,
  args: readonly string[],
  { cwd, env, timeoutMs }: TrustedGithubCommandOptions,
  redact: (text: string) => string,
): Promise<CommandOutput & { failure?: string }> {
  return new Promise((resolve) => {
    const child = spawn(command, args, { cwd, env, stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
    const output: CommandOutput = { stdout: '', stderr: '' };
    for (const stream of ['stdout', 'stderr'] as const) {
      child[stream]?.setEncoding('utf8').on('data', (chunk: string) => {
        // Redacted before it is cut: half a secret would no longer be recognised.
        output[stream] = boundOutput(redact(output[stream] + chunk));
      });
    }

    const kill = () => killProcessTree(child.pid);
    process.once('exit', kill);
    let timer = setTimeout(() => {
      kill();
      finish(`Command timed out after ${Math.ceil(timeoutMs / 1000)}s`);
    }, timeoutMs);

    function finish(failure?: string) {
      clearTimeout(timer);
      process.off('exit', kill);
      resolve({ ...output, failure });
    }

    function ended(code: number | null, signal: NodeJS.Signals | null) {
      const tail = boundOutput(`${output.stderr}\n${output.stdout}`).trim();
      finish(code === 0 ? undefined : `Command failed (${signal ?? code})${tail && `: ${tail}`}`);
    }

    child.on('error', (error) => finish(error.message));
    child.on('close', ended);
    child.on('exit', (code, signal) => {
      clearTimeout(timer);
      timer = setTimeout(ended, DRAIN_AFTER_EXIT_MS, code, signal);
    });
  });
}

async function writeLog(path: string, content: string): Promise<void> {
  try {
    await mkdir(dirname(path), { recursive: true, mode: OWNER_DIR_MODE });
    await writeFileWithMode(path, content, OWNER_READ_WRITE_MODE);
  } catch (error) {
    mainLog.warn(`[trusted-github] Could not write ${path}: ${toErrorMessage(error)}`);
  }
}

/** Runs a command without a shell, and throws when it fails. Its output, its log and its error are redacted. */
export async function runInstallCommand(
  command: string,
  args: readonly string[],
  options: TrustedGithubCommandOptions,
): Promise<CommandOutput> {
  const redact = (text: string) => redactTrustedGithubMcpInstallLog(text, options.redactValues ?? []);
  const { stdout, stderr, failure } = await execute(command, args, options, redact);
  if (options.logPath) {
    const parts = [`$ ${command} ${args.join(' ')}`, stdout, stderr];
    await writeLog(options.logPath, redact(parts.filter(Boolean).join('\n')));
  }
  if (failure) throw new Error(redact(failure));
  return { stdout, stderr };
}
