import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { withRetry } from '@ostral/core/async/with-retry';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { z } from 'zod';

const PROBE_TIMEOUT_MS = 1000;

const versionBody = z.object({ webSocketDebuggerUrl: z.url() });

export interface DevtoolsEndpoint {
  port: number;
  debuggingUrl: string;
  /** Its path is unique to one run of the browser. */
  webSocketUrl: URL;
}

export async function fetchEndpoint(port: number): Promise<DevtoolsEndpoint> {
  const debuggingUrl = `http://127.0.0.1:${port}`;
  const response = await fetch(`${debuggingUrl}/json/version`, {
    signal: AbortSignal.timeout(PROBE_TIMEOUT_MS),
  });
  if (!response.ok) throw new Error(`/json/version returned ${response.status}`);
  const body = versionBody.safeParse(await response.json());
  if (!body.success) throw new Error('Chrome /json/version missing webSocketDebuggerUrl');
  return { port, debuggingUrl, webSocketUrl: new URL(body.data.webSocketDebuggerUrl) };
}

/** Nothing unless a browser answers there: any program may listen on a port that Chrome once had. */
export function probeDevToolsResponsive(port: number): Promise<DevtoolsEndpoint | undefined> {
  return withRetry(() => fetchEndpoint(port), { maxAttempts: 3, delay: 250 }).catch(() => undefined);
}

const portFileOf = (profileDir: string) => join(profileDir, 'DevToolsActivePort');

/** The DevTools MCP server finds the browser through this file. */
export function writeDevToolsActivePort(profileDir: string, { port, webSocketUrl }: DevtoolsEndpoint): void {
  atomicWriteFileSync(portFileOf(profileDir), `${port}\n${webSocketUrl.pathname}\n`, { mode: 0o600 });
}

export function readPortFromFile(profileDir: string): { port: number; path: string } | undefined {
  try {
    const [port, path = ''] = readFileSync(portFileOf(profileDir), 'utf8').trim().split('\n');
    return Number(port) > 0 ? { port: Number(port), path } : undefined;
  } catch {
    return undefined;
  }
}
