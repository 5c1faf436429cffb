import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { MAX_TCP_PORT, MIN_EXPLICIT_PORT } from '@ostral/shared/auth/return-ports';
import { atomicWriteJsonSync } from '@ostral/shared/files/atomic-write';
import { z } from 'zod';

const storedPorts = z.object({
  version: z.literal(1),
  localMcpOAuthCallbackPorts: z.object({ appReturn: z.int(), claudeCodeMcp: z.int() }),
});

type StoredDevCallbackPorts = z.infer<typeof storedPorts>;

/** The file in which a development build remembers a moved callback port, for whatever launches it next. */
export function getDevLocalMcpOAuthCallbackPortsPath(env: NodeJS.ProcessEnv): string {
  const dir = env.OSTRAL_CONFIG_DIR?.trim() || join(homedir(), '.ostral-dev');
  return join(dir, 'dev-local-mcp-oauth-callback-ports.json');
}

function assertInRange(label: string, port: number): void {
  if (port >= MIN_EXPLICIT_PORT && port <= MAX_TCP_PORT) return;
  throw new Error(`${label} port ${port} is outside the valid range (${MIN_EXPLICIT_PORT}-${MAX_TCP_PORT})`);
}

/** Null for a missing file or another shape. Throws for text that is not JSON and for a port out of range. */
export function readStoredDevLocalMcpOAuthCallbackPorts(path: string): StoredDevCallbackPorts | null {
  if (!existsSync(path)) return null;
  const text = readFileSync(path, 'utf8');
  let json: unknown;
  try {
    json = JSON.parse(text);
  } catch (error) {
    throw new Error(`Could not parse ${path}: ${toErrorMessage(error)}`);
  }
  const stored = storedPorts.safeParse(json).data;
  if (!stored) return null;
  assertInRange('Stored local MCP app-return callback', stored.localMcpOAuthCallbackPorts.appReturn);
  assertInRange(
    'Stored local MCP Claude Code OAuth callback',
    stored.localMcpOAuthCallbackPorts.claudeCodeMcp,
  );
  return stored;
}

export function writeStoredDevLocalMcpOAuthCallbackPorts(record: StoredDevCallbackPorts, path: string): void {
  atomicWriteJsonSync(path, record, { createParents: true });
}
