import { mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { isLiveProcess, pause } from './processes';

const ownerPath = (mutex: string) => join(mutex, 'owner.json');
const remove = (directory: string) => rmSync(directory, { recursive: true, force: true });

function tryCreate(directory: string): boolean {
  try {
    mkdirSync(directory, { mode: 0o700 });
    return true;
  } catch (error) {
    if (getErrorCode(error) === 'EEXIST') return false;
    throw error;
  }
}

function readOwnerPid(mutex: string): unknown {
  try {
    return JSON.parse(readFileSync(ownerPath(mutex), 'utf8')).pid;
  } catch {
    return undefined;
  }
}

/** One without an owner record may be a moment old, so only its age counts. */
function mutexIsStale(mutex: string, staleMs: number): boolean {
  const owner = readOwnerPid(mutex);
  if (owner !== undefined && !isLiveProcess(owner)) return true;
  const stats = statSync(mutex, { throwIfNoEntry: false });
  return stats !== undefined && Date.now() - stats.mtimeMs > staleMs;
}

/** One waiter at a time judges and removes, or the second would remove the mutex that the first has just taken. */
function breakIfStale(mutex: string, staleMs: number): void {
  const breaker = `${mutex}.break`;
  if (!tryCreate(breaker)) {
    if (mutexIsStale(breaker, staleMs)) remove(breaker);
    return;
  }
  try {
    if (mutexIsStale(mutex, staleMs)) remove(mutex);
  } finally {
    remove(breaker);
  }
}

export function withLeaseMutex<Result>(leasePath: string, staleMs: number, operation: () => Result): Result {
  const mutex = `${leasePath}.mutex`;
  mkdirSync(dirname(leasePath), { recursive: true, mode: 0o700 });
  while (!tryCreate(mutex)) {
    breakIfStale(mutex, staleMs);
    pause();
  }
  const owner = { pid: process.pid, acquiredAt: new Date().toISOString() };
  writeFileSync(ownerPath(mutex), `${JSON.stringify(owner)}\n`, { mode: 0o600 });
  try {
    return operation();
  } finally {
    // A holder that took too long has lost it to another.
    if (readOwnerPid(mutex) === process.pid) remove(mutex);
  }
}
