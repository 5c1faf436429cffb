import { spawn } from 'node:child_process';
import { killProcessTree } from './kill-process-tree';

const DEFAULT_MAX_OUTPUT_BYTES = 64 * 1024 * 1024;

export interface CommandOptions {
  cwd?: string;
  /** Replaces the environment; the default is this process's. */
  env?: NodeJS.ProcessEnv;
  /** Written to standard input, which is closed either way. */
  input?: string | Uint8Array;
  timeoutMs?: number;
  signal?: AbortSignal;
  /** How standard output is decoded; "base64" carries binary output. Defaults to UTF-8. */
  encoding?: BufferEncoding;
  maxOutputBytes?: number;
  /** Starts a process group, so that stopping also ends the children that have outlived the command. */
  ownGroup?: boolean;
}

export interface CommandResult {
  stdout: string;
  stderr: string;
  /** Null when the command was ended by a signal or by the time limit. */
  exitCode: number | null;
  timedOut: boolean;
}

/**
 * Runs a program without a shell. A failing exit code and a time-out are results; it rejects only when the
 * program cannot be started (code "ENOENT" when it is missing), is aborted, or prints too much.
 * Code that drives operating-system tools takes one of these, so that it can be tested on any platform.
 */
export type CommandRunner = (
  command: string,
  args: readonly string[],
  options?: CommandOptions,
) => Promise<CommandResult>;

export const runCommand: CommandRunner = (command, args, options = {}) =>
  new Promise((resolve, reject) => {
    const {
      cwd,
      env,
      input,
      timeoutMs,
      signal,
      encoding,
      maxOutputBytes = DEFAULT_MAX_OUTPUT_BYTES,
    } = options;
    signal?.throwIfAborted();
    const detached = Boolean(options.ownGroup) && process.platform !== 'win32';
    const child = spawn(command, args, { cwd, env, detached, windowsHide: true });
    const stdout: Buffer[] = [];
    const stderr: Buffer[] = [];
    let outputBytes = 0;
    let timedOut = false;
    let failure: unknown;

    const killTree = () => {
      // A process id is not used again while its group lives.
      if (detached || (child.exitCode === null && child.signalCode === null)) killProcessTree(child.pid);
    };
    const stop = (reason?: unknown) => {
      failure ??= reason;
      killTree();
      // A daemon that the command left behind may hold the pipes open for ever.
      child.stdout.destroy();
      child.stderr.destroy();
    };
    const collectInto = (chunks: Buffer[]) => (chunk: Buffer) => {
      outputBytes += chunk.length;
      if (outputBytes <= maxOutputBytes) chunks.push(chunk);
      else stop(new Error(`${command} printed more than ${maxOutputBytes} bytes`));
    };
    const onAbort = () => stop(signal?.reason);
    const onTimeout = () => {
      timedOut = true;
      stop();
    };
    const timer = timeoutMs === undefined ? undefined : setTimeout(onTimeout, timeoutMs);

    signal?.addEventListener('abort', onAbort);
    const release = killAtExit(killTree);
    child.stdout.on('data', collectInto(stdout));
    child.stderr.on('data', collectInto(stderr));
    child.on('error', (error) => {
      failure ??= error;
    });
    child.on('close', (exitCode) => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', onAbort);
      release();
      if (failure !== undefined) return reject(failure);
      resolve({
        stdout: Buffer.concat(stdout).toString(encoding),
        stderr: Buffer.concat(stderr).toString(),
        exitCode: timedOut ? null : exitCode,
        timedOut,
      });
    });
    // A command may exit without reading its input; its exit code tells the rest.
    child.stdin.on('error', () => undefined).end(input);
  });

const running = new Set<() => void>();

function killRunning(): void {
  for (const kill of running) kill();
}

function killAtExit(kill: () => void): () => void {
  if (running.size === 0) process.on('exit', killRunning);
  running.add(kill);
  return () => {
    running.delete(kill);
    if (running.size === 0) process.off('exit', killRunning);
  };
}
