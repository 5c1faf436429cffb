import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { put, putConfig, workspaceEntry } from '@ostral/shared/config/config-folder.fixture';
import type { LoopbackServer } from '@ostral/testkit/loopback-server';
import { onTestFinished } from 'vitest';
import { createLocalMcp } from './local-mcp';
import type { LocalMcpStatusOptions } from './status/status-service';

export function succeeded<Result extends { ok: boolean }>(result: Result): Extract<Result, { ok: true }> {
  if (!result.ok) throw new Error(JSON.stringify(result));
  return result as Extract<Result, { ok: true }>;
}

export async function untilTestEnds<Server extends LoopbackServer>(
  starting: Promise<Server>,
): Promise<Server> {
  const server = await starting;
  onTestFinished(() => server.close());
  return server;
}

export function putGlobalServers(mcpServers: Record<string, unknown>): void {
  put('mcp.json', { mcpServers });
}

export function filesContaining(text: string, folder = getConfigDir()): string[] {
  function contains(path: string): boolean {
    try {
      return readFileSync(path).includes(text);
    } catch {
      // A running engine removes files of its own.
      return false;
    }
  }
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && contains(join(entry.parentPath, entry.name)))
    .map(({ name }) => name);
}

/** The services over a workspace "w" and a global "mcp.json" with these servers. */
export function setUpLocalMcp(mcpServers: Record<string, unknown>, options?: LocalMcpStatusOptions) {
  putConfig({ workspaces: [workspaceEntry('w')] });
  putGlobalServers(mcpServers);
  const localMcp = createLocalMcp(options);
  const address = (key: string) =>
    ({ workspaceId: 'w', scope: 'global', targetScope: 'global', key }) as const;
  const inspect = () => localMcp.inspectLocalMcpConfigForWorkspace('w');
  return {
    ...localMcp,
    address,
    inspect,
    row: (key: string) => inspect().servers.find((row) => row.key === key)!,
    check: async (key: string, options: { force?: boolean; timeoutMs?: number } = { force: true }) =>
      succeeded(await localMcp.statusService.checkServer({ ...address(key), timeoutMs: 45_000, ...options }))
        .status,
    launch: async (key: string) =>
      succeeded(await localMcp.statusService.prepareServerForLaunch({ ...address(key), timeoutMs: 45_000 })),
  };
}
