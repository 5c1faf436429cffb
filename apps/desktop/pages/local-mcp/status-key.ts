import type { LocalMcpServerEntry } from '@ostral/core/local-mcp/server-records';

type Identity = Pick<LocalMcpServerEntry, 'scope' | 'path' | 'key' | 'configFingerprint'>;

/** Names one exact configuration of a server, for its row and for a status taken of it. */
export function statusKey({ scope, path, key, configFingerprint }: Identity): string {
  return `${scope}:${path}:${key}:${configFingerprint}`;
}
