import { execFileSync } from 'node:child_process';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { killProcessTree } from '@ostral/shared/process/kill-process-tree';
import { log } from './log';

export const CHILD_STOP_GRACE_MS = 1500;
const POLL_MS = 25;

/** Lease work is synchronous, so that no signal or heartbeat can come between its steps. */
export function pause(): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, POLL_MS);
}

export function isLiveProcess(pid: unknown): pid is number {
  if (typeof pid !== 'number' || !Number.isInteger(pid) || pid <= 0) return false;
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return getErrorCode(error) === 'EPERM';
  }
}

/** Tells a process from a later one that was given its id. Undefined when the system does not say. */
export function processStartTime(pid: number): string | undefined {
  const [command, args] =
    process.platform === 'win32'
      ? ['powershell', ['-NoProfile', '-Command', `(Get-Process -Id ${pid}).StartTime.ToFileTimeUtc()`]]
      : ['ps', ['-o', 'lstart=', '-p', String(pid)]];
  try {
    const env = { ...process.env, LC_ALL: 'C', TZ: 'UTC' };
    const options = { env, encoding: 'utf8', timeout: 5000, windowsHide: true } as const;
    return execFileSync(command, args, { ...options, stdio: 'pipe' }).trim() || undefined;
  } catch {
    return undefined;
  }
}

function endsOn(signal: NodeJS.Signals, pid: number): boolean {
  killProcessTree(pid, signal);
  const deadline = Date.now() + CHILD_STOP_GRACE_MS;
  while (isLiveProcess(pid) && Date.now() < deadline) pause();
  return !isLiveProcess(pid);
}

/** Stops the child of a stale lease, and only if that id still names it: after a reboot it names a stranger. */
export function stopChildPid(pid: unknown, startedAt: unknown, reason: string): void {
  if (!isLiveProcess(pid) || pid === process.pid) return;
  if (!startedAt || processStartTime(pid) !== startedAt) return;
  if (endsOn('SIGTERM', pid)) {
    log(`Stopped orphan Playwright MCP child pid=${pid} reason=${reason}`);
    return;
  }
  log(`Orphan Playwright MCP child pid=${pid} ignored SIGTERM; sending SIGKILL`);
  if (endsOn('SIGKILL', pid)) log(`Killed orphan Playwright MCP child pid=${pid} reason=${reason}`);
}
