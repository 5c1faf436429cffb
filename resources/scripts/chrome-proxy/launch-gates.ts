import { existsSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { sleep } from '@ostral/core/async/delay';
import { parseJsonObject } from '@ostral/core/json/parse-json-object';
import { LEASE_FILE_POLL_MS } from '@ostral/shared/chrome/lease-files';
import { signalProcess } from '@ostral/shared/process/signal-process';
import { log } from './log';

const READINESS_TIMEOUT_MS = 15_000;
/** Longer than any start may take. */
const LOCK_STALE_MS = 120_000;
/** A lock is created empty and then written, so an empty one this young is still being taken. */
const LOCK_WRITE_GRACE_MS = 1000;

/** Whether the broker announced a running browser in time. */
export async function waitForBrowser(readinessFile: string): Promise<boolean> {
  const deadline = Date.now() + READINESS_TIMEOUT_MS;
  while (!existsSync(readinessFile)) {
    if (Date.now() > deadline) {
      log(`ERROR: browserUrlFile not written after ${READINESS_TIMEOUT_MS}ms`);
      return false;
    }
    await sleep(LEASE_FILE_POLL_MS);
  }
  return true;
}

function tryCreateLock(lockFile: string): boolean {
  try {
    writeFileSync(lockFile, JSON.stringify({ pid: process.pid, acquiredAt: Date.now() }), {
      flag: 'wx',
      mode: 0o600,
    });
    return true;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST') return false;
    throw error;
  }
}

function tryBreakStaleBootstrapLock(lockFile: string): void {
  try {
    const text = readFileSync(lockFile, 'utf8');
    if (!text && Date.now() - statSync(lockFile).mtimeMs < LOCK_WRITE_GRACE_MS) return;
    const lock = parseJsonObject(text);
    const pid = Number(lock?.pid);
    if (Date.now() - Number(lock?.acquiredAt) <= LOCK_STALE_MS && signalProcess(pid, 0)) return;
    rmSync(lockFile);
    log(
      lock ? `Cleared stale bootstrap lock (pid=${pid || 'unknown'})` : 'Cleared unreadable bootstrap lock',
    );
  } catch {
    // Its holder has just released it.
  }
}

/** Lets one session at a time start its server and open its tab, however long the others take. Answers the release. */
export async function acquireBootstrapLock(lockFile: string): Promise<() => void> {
  while (!tryCreateLock(lockFile)) {
    tryBreakStaleBootstrapLock(lockFile);
    await sleep(LEASE_FILE_POLL_MS);
  }
  return () => rmSync(lockFile, { force: true });
}
