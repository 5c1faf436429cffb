import { percentDecode } from '@ostral/core/links/percent-decode';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';

type Replace = (location: string, value: string) => string;

function mapEntries(
  prefix: string,
  values: Record<string, string>,
  replace: Replace,
): Record<string, string> {
  return Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, replace(`${prefix}.${name}`, value)]),
  );
}

/** Replaces the decoded user name, password and query values. What is not replaced keeps its encoding. */
export function mapUrlValues(text: string, replace: Replace): string {
  const url = URL.parse(text);
  if (!url) return text;
  for (const part of ['username', 'password'] as const) {
    if (!url[part]) continue;
    const value = percentDecode(url[part]);
    const replaced = replace(`url.${part}`, value);
    if (replaced !== value) url[part] = encodeURIComponent(replaced);
  }
  const query = new URLSearchParams();
  for (const [name, value] of url.searchParams) query.append(name, replace(`url.query.${name}`, value));
  if (query.toString() !== url.searchParams.toString()) url.search = query.toString();
  return url.href;
}

/**
 * A copy of the entry in which every value that could hold a credential went through `replace`: the environment
 * of a command, or the headers and then the URL of a remote server.
 */
export function mapCredentialValues(config: McpServerConfig, replace: Replace): McpServerConfig {
  if (config.type === 'stdio')
    return { ...config, ...(config.env && { env: mapEntries('env', config.env, replace) }) };
  return {
    ...config,
    ...(config.headers && { headers: mapEntries('headers', config.headers, replace) }),
    url: mapUrlValues(config.url, replace),
  };
}

export function listCredentialValues(config: McpServerConfig): { location: string; value: string }[] {
  const values: { location: string; value: string }[] = [];
  mapCredentialValues(config, (location, value) => {
    values.push({ location, value });
    return value;
  });
  return values;
}
