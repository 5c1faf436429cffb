import { execFileSync } from 'node:child_process';

const TOOL_TIMEOUT_MS = 5000;

function childrenByParent(): Map<number, number[]> {
  const children = new Map<number, number[]>();
  try {
    const table = execFileSync('ps', ['-A', '-o', 'pid=,ppid='], {
      encoding: 'utf8',
      timeout: TOOL_TIMEOUT_MS,
    });
    for (const [, pid, parent] of table.matchAll(/(\d+)\s+(\d+)/g)) {
      children.set(Number(parent), [...(children.get(Number(parent)) ?? []), Number(pid)]);
    }
  } catch {
    // Without `ps` the process itself and its group can still be reached.
  }
  return children;
}

function signalIfAlive(pid: number, signal: NodeJS.Signals): void {
  try {
    process.kill(pid, signal);
  } catch {
    // Already gone, or not the leader of a group.
  }
}

function killWindowsTree(pid: number): void {
  try {
    execFileSync('taskkill', ['/pid', String(pid), '/t', '/f'], {
      stdio: 'ignore',
      windowsHide: true,
      timeout: TOOL_TIMEOUT_MS,
    });
  } catch {
    // Already gone.
  }
}

/**
 * Signals a process, its descendants and, when it leads one, its process group. It is synchronous so that
 * exit handlers can use it, and never throws. Call it before ending the parent any other way: once the
 * parent is gone its children can no longer be traced to it.
 */
export function killProcessTree(pid: number | undefined, signal: NodeJS.Signals = 'SIGKILL'): void {
  // To `kill`, 0 and -1 mean our own group and every process of the user.
  if (pid === undefined || !Number.isInteger(pid) || pid <= 1) return;
  if (process.platform === 'win32') {
    killWindowsTree(pid);
    return;
  }
  const children = childrenByParent();
  const tree = new Set([pid]);
  for (const member of tree) {
    for (const child of children.get(member) ?? []) tree.add(child);
  }
  for (const member of tree) signalIfAlive(member, signal);
  signalIfAlive(-pid, signal);
}
