/*
 * Remembers check results in memory, in two maps under one key of server and configuration
 * fingerprint, so an edited configuration finds nothing old. One map holds statuses by credential
 * version, with an age limit applied on reading; the other keeps successful checks without a
 * limit.
 */
import type { LocalMcpServerStatus } from '@ostral/core/local-mcp/server-records';
import type { ServerIdentity } from './check-target';

const STATUS_CACHE_TTL_MS = 5 * 60_000;

function statusCacheKey({ workspaceId, scope, path, key, configFingerprint }: ServerIdentity): string {
  return [workspaceId, scope, path, key, configFingerprint].join('\0');
}

/** For each configuration of each server, the last status under every version of its credentials. */
export class StatusCache {
  private readonly statuses = new Map<string, Map<string | undefined, LocalMcpServerStatus>>();

  /** The last successful check of each configuration. It outlives `clear`, for what runs cannot be checked again. */
  private readonly checked = new Map<string, LocalMcpServerStatus>();

  keepChecked(status: LocalMcpServerStatus): void {
    if (status.status === 'connected') this.checked.set(statusCacheKey(status), status);
  }

  findChecked(identity: ServerIdentity): LocalMcpServerStatus | undefined {
    return this.checked.get(statusCacheKey(identity));
  }

  store(status: LocalMcpServerStatus): LocalMcpServerStatus {
    const key = statusCacheKey(status);
    const byVersion = this.statuses.get(key) ?? new Map<string | undefined, LocalMcpServerStatus>();
    this.statuses.set(key, byVersion.set(status.credentialVersion, status));
    return status;
  }

  findFresh(
    identity: ServerIdentity,
    credentialVersion: string | undefined,
  ): LocalMcpServerStatus | undefined {
    const status = this.statuses.get(statusCacheKey(identity))?.get(credentialVersion);
    // The limit is 5 * 60,000 = 300,000 ms: a status 299,999 ms old is reused, one of exactly
    // 300,000 ms is not. A stale one stays in the map, where findLatest still sees it.
    return status && Date.now() - status.checkedAt < STATUS_CACHE_TTL_MS ? status : undefined;
  }

  findLatest(identity: ServerIdentity): LocalMcpServerStatus | undefined {
    return [...(this.statuses.get(statusCacheKey(identity))?.values() ?? [])].sort(newestFirst)[0];
  }

  /**
   * Drops the statuses under all credential versions, but not the successful check in the other
   * map.
   */
  forget(identity: ServerIdentity): void {
    this.statuses.delete(statusCacheKey(identity));
  }

  clear(): void {
    this.statuses.clear();
  }
}

export function newestFirst(a: LocalMcpServerStatus, b: LocalMcpServerStatus): number {
  // With a at 2000 and b at 1000 the result is -1000, which sorts a first.
  return b.checkedAt - a.checkedAt;
}
