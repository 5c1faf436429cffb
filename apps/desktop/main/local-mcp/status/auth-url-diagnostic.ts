import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { isPrivateEndpointHost } from '@ostral/shared/local-mcp/review/risk-facts';

/**
 * A sign-in address with what the user should know before opening it. An outside host is expected only of an
 * address that the OAuth flow itself produced.
 */
export function authUrlDiagnostic(
  url: string,
  config: McpServerConfig,
  { allowExternalAuthServer = false } = {},
): { url: string; warnings: string[] } {
  const parsed = URL.parse(url);
  if (!parsed) return { url, warnings: ['Destination is not a valid URL.'] };
  const { protocol, username, password, hostname } = parsed;
  const warnings: string[] = [];
  if (protocol !== 'https:') warnings.push('Destination is not HTTPS.');
  if (username || password) warnings.push('Destination URL contains embedded credentials.');
  if (hostname.includes('xn--')) warnings.push('Destination uses an internationalized domain label.');
  if (isPrivateEndpointHost(hostname)) warnings.push('Destination points to a local or private host.');
  if (config.type !== 'stdio' && !allowExternalAuthServer) {
    const configured = new URL(config.url).hostname;
    if (hostname !== configured && !hostname.endsWith(`.${configured}`))
      warnings.push(`Destination host ${hostname} differs from configured MCP host ${configured}.`);
  }
  return { url, warnings };
}
