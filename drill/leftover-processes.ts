import { execFileSync } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';

const GRACE_MS = 15_000;

/** Whatever the application started has its temporary home in its arguments or its environment. */
function processesOf(home: string): { pid: number; command: string }[] {
  const table = execFileSync('ps', ['axeww', '-o', 'pid=,command='], {
    encoding: 'utf8',
    maxBuffer: 2 ** 28,
  });
  return table
    .split('\n')
    .filter((line) => line.includes(home))
    .map((line) => ({
      pid: Number.parseInt(line, 10),
      command: line
        .trim()
        .replace(/ [A-Z_]+=.*/, '')
        .slice(0, 160),
    }));
}

/** Fails when a process outlives the application by more than a moment, and ends it. */
export async function requireNoProcessLeft(home: string): Promise<void> {
  const deadline = Date.now() + GRACE_MS;
  let left = processesOf(home);
  while (left.length > 0 && Date.now() < deadline) {
    await delay(200);
    left = processesOf(home);
  }
  if (left.length === 0) return;
  for (const { pid } of left) {
    try {
      process.kill(pid, 'SIGKILL');
    } catch {
      // It went with its parent.
    }
  }
  throw new Error(`Left running: ${left.map(({ command }) => command).join('; ')}`);
}
