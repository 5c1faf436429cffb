import { basename } from 'node:path';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { PLAYWRIGHT_PROFILE_PROXY } from '@ostral/core/local-mcp/server-key';

/**
 * The Playwright server itself, in place of the proxy that leases its browser profile. Listing tools opens no
 * browser, and a check that asked for the lease would find it held by the very session whose turn it prepares.
 */
export function withoutProfileLease(config: McpServerConfig): McpServerConfig {
  if (config.type !== 'stdio') return config;
  const [script = '', ...rest] = config.args ?? [];
  if (basename(script) !== PLAYWRIGHT_PROFILE_PROXY || !rest.includes('--')) return config;
  const [command, ...args] = rest.slice(rest.indexOf('--') + 1);
  return command ? { ...config, command, args } : config;
}
