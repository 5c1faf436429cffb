/*
 * Grants one proxy at a time the use of a Chrome profile, through a JSON file that holds the
 * owner's process id, its lock id and a heartbeat. acquire() comes first and replaces a stale
 * lease; renew() and release() act only while the file still carries this instance's lock id. Each
 * of the three runs under the mutex from reading the file to changing it.
 */
import { createHash, randomUUID } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { getErrorCode } from '@ostral/core/errors/error-code';
import { isRecord } from '@ostral/core/json/is-record';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { log } from './log';
import { withLeaseMutex } from './mutex';
import type { ProxyOptions } from './options';
import { isLiveProcess, stopChildPid } from './processes';

/** Another process wrote it, so no field is taken on trust. */
type StoredLease = Record<string, unknown>;

/** Why a lease no longer holds. Undefined for a live one. */
function classifyLease({ ownerPid, heartbeatAt }: StoredLease, staleMs: number): string | undefined {
  if (!isLiveProcess(ownerPid)) return 'owner_pid_dead';
  const time = typeof heartbeatAt === 'number' ? heartbeatAt : Date.parse(String(heartbeatAt));
  if (Number.isNaN(time)) return 'heartbeat_invalid';
  // With a limit of 15000, a heartbeat 15000 ms old still holds and one of 15001 ms is stale.
  return Date.now() - time > staleMs ? 'heartbeat_stale' : undefined;
}

/** The right to run Chrome on one profile, kept as a file that every proxy of that profile shares. */
export class PlaywrightProfileLease {
  /**
   * Ownership is judged by this and not by the process id, which the system may reuse.
   */
  private readonly lockId = randomUUID();
  private readonly path: string;

  constructor(private readonly options: ProxyOptions) {
    this.path = join(
      options.lockRoot,
      `${createHash('sha256').update(options.profilePath).digest('hex')}.json`,
    );
  }

  /** Throws while another proxy has the profile. */
  acquire(): void {
    const { workspaceId, profilePath } = this.options;
    // Judging and writing share one hold of the mutex, or two proxies could both find the lease
    // stale and both take it.
    this.exclusively(() => {
      const current = this.read();
      if (current) this.cleanupStaleLease(current);
      // The child's id is absent here because the child starts later; renew() adds it.
      this.write({
        workspaceId,
        profilePath,
        sessionId: process.env.OSTRAL_SESSION_ID || null,
        ownerPid: process.pid,
        lockId: this.lockId,
        startedAt: new Date().toISOString(),
      });
    });
  }

  /** A heartbeat. False when the lease has passed to another proxy. */
  renew(child?: { childPid: number; childStartedAt?: string }): boolean {
    // Spreading the stored lease keeps the child's id through heartbeats that pass no child.
    return this.whileOwned((lease) => this.write({ ...lease, ...child }));
  }

  release(): void {
    this.whileOwned(() => rmSync(this.path, { force: true }));
  }

  private cleanupStaleLease(lease: StoredLease | 'unreadable'): void {
    let reason = 'unreadable';
    if (lease !== 'unreadable') {
      const stale = classifyLease(lease, this.options.staleMs);
      if (!stale)
        throw new Error(
          `Playwright profile busy: profilePath=${this.options.profilePath} ownerPid=${lease.ownerPid} heartbeatAt=${lease.heartbeatAt}`,
        );
      reason = stale;
      // The old child must go before the lease is rewritten, since the new record no longer names
      // it.
      stopChildPid(lease.childPid, lease.childStartedAt, reason);
    }
    rmSync(this.path, { force: true });
    log(`Reclaimed stale Playwright profile lease reason=${reason}`);
  }

  private whileOwned(operation: (lease: StoredLease) => void): boolean {
    return this.exclusively(() => {
      const lease = this.read();
      if (!isRecord(lease) || lease.lockId !== this.lockId) return false;
      operation(lease);
      return true;
    });
  }

  /**
   * The operation must not call this again: it would wait for the mutex it holds itself.
   */
  private exclusively<Result>(operation: () => Result): Result {
    return withLeaseMutex(this.path, this.options.mutexStaleMs, operation);
  }

  private read(): StoredLease | 'unreadable' | undefined {
    try {
      const lease: unknown = JSON.parse(readFileSync(this.path, 'utf8'));
      return isRecord(lease) ? lease : 'unreadable';
    } catch (error) {
      // Only a missing file means a free profile. Other failures give 'unreadable', which
      // acquire() reclaims without stopping a child, as no id is known.
      return getErrorCode(error) === 'ENOENT' ? undefined : 'unreadable';
    }
  }

  private write(lease: StoredLease): void {
    atomicWriteJsonSync(this.path, { ...lease, heartbeatAt: new Date().toISOString() }, { mode: 0o600 });
  }
}
