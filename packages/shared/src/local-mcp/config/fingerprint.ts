import { createHash } from 'node:crypto';
import { isRecord } from '@ostral/core/json/is-record';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';

/** The SHA-256 of the parts joined by NUL characters, in hexadecimal. */
export function hashParts(...parts: string[]): string {
  return createHash('sha256').update(parts.join('\0')).digest('hex');
}

export function stableJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableJson).join(',')}]`;
  if (!isRecord(value)) return JSON.stringify(value);
  const members = Object.keys(value)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${stableJson(value[key])}`);
  return `{${members.join(',')}}`;
}

export function fingerprintMcpConfig(value: unknown): string {
  return hashParts(stableJson(value));
}

/** What of an entry reaches the agent engine. */
export function sdkMcpConfigFromLocalMcpConfig(config: McpServerConfig): McpServerConfig {
  const loading = config.alwaysLoad !== undefined && { alwaysLoad: config.alwaysLoad };
  if (config.type === 'stdio') {
    const { type, command, args, env } = config;
    return { type, command, ...(args && { args }), ...(env && { env }), ...loading };
  }
  const { type, url, headers } = config;
  return { type, url, ...(headers && { headers }), ...loading };
}

/** Ties statuses and approvals to one configuration. The edit-tools switch and `authType` do not change it. */
export function fingerprintLocalMcpRuntimeConfig(config: McpServerConfig): string {
  return fingerprintMcpConfig(sdkMcpConfigFromLocalMcpConfig(config));
}
