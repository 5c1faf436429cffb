/*
 * Seeds a workspace's memory file on first use, and leaves an existing one as it is.
 */
import { existsSync } from 'node:fs';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';

const SEED = '# Heartbeat Memory\n\nThis file is maintained by the Heartbeat agent across runs.\n';

export function ensureHeartbeatMemoryFile(path: string): void {
  if (!existsSync(path)) atomicWriteFileSync(path, SEED, { createParents: true });
}
