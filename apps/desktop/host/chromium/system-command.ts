import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { text } from 'node:stream/consumers';

/** Outside text goes into `args` or `env` only, and so never through a shell or into a script's source. */
export interface SystemCommand {
  command: string;
  args: string[];
  env?: Record<string, string>;
}

export type RunCommand = (command: SystemCommand) => Promise<{ exitCode: number | null; output: string }>;

export function powerShell(script: string, env?: Record<string, string>): SystemCommand {
  return {
    command: 'powershell.exe',
    args: ['-NoProfile', '-NonInteractive', '-STA', '-Command', script],
    env,
  };
}

/** Runs a command to its end, which comes at the latest with this process's. */
export const runCommand: RunCommand = async ({ command, args, env }) => {
  const child = spawn(command, args, {
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const end = () => child.kill();
  process.on('exit', end);
  try {
    const [output, [exitCode]] = await Promise.all([text(child.stdout), once(child, 'exit')]);
    return { exitCode, output };
  } finally {
    process.off('exit', end);
  }
};

/** An opener may stay for as long as the program it started. One that has not failed by then has worked. */
const OPENER_GRACE_MS = 2000;

/** Starts a command whose effects are to outlive the application. */
export async function launchCommand({ command, args, env }: SystemCommand): Promise<void> {
  const child = spawn(command, args, {
    env: { ...process.env, ...env },
    stdio: 'ignore',
    detached: process.platform !== 'win32',
    windowsHide: true,
  });
  child.unref();
  const exitCode = await new Promise<number | null>((resolve, reject) => {
    child.once('exit', resolve).once('error', reject);
    setTimeout(resolve, OPENER_GRACE_MS, 0).unref();
  });
  if (exitCode) throw new Error(`No application could open it (${command} ended with code ${exitCode})`);
}
