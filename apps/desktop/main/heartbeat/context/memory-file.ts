import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';

const SEED = '# Heartbeat Memory\n\nThis file is maintained by the Heartbeat agent across runs.\n';

/** Without a workspace it is the single file of older versions. */
export function getHeartbeatMemoryPath(workspaceId?: string): string {
  return join(getMemoryDir(), workspaceId ? `heartbeat-${workspaceId}.md` : 'heartbeat.md');
}

export function ensureHeartbeatMemoryFile(path: string): void {
  if (!existsSync(path)) atomicWriteFileSync(path, SEED, { createParents: true });
}
