import { isRecord } from '@ostral/core/json/is-record';
import type { LocalMcpRiskFact, McpCandidateTrust } from '@ostral/core/local-mcp/change-review';
import type { McpServerConfig } from '@ostral/core/local-mcp/mcp-config';
import { addressRanges, withoutBrackets } from '../../network/address-ranges';
import { isSecretLikeKey, isSecretLikeStandaloneValue } from '../secrets/secret-rules';

const PACKAGE_LAUNCHER = /(?:^|[/\\])(?:npx|bunx|uvx|pnpx|yarn|npm)$/;
const BROAD_FILE_ACCESS_HINT = /^(?:\/|(?:~|\$HOME|\.\.)(?:\/|$)|--(?:mount|volume)(?:=|$)|-v$)/;

const isPrivateAddress = addressRanges(
  '0.0.0.0/8',
  '10.0.0.0/8',
  '127.0.0.0/8',
  '169.254.0.0/16',
  '172.16.0.0/12',
  '192.168.0.0/16',
  '::/127',
  'fc00::/7',
  'fe80::/10',
);

export function isPrivateEndpointHost(hostname: string): boolean {
  return (
    /(?:^localhost|\.(?:localhost|local|internal))$/i.test(hostname) ||
    isPrivateAddress(withoutBrackets(hostname))
  );
}

function collectUrlSecretLocations(text: string, path: string): string[] {
  const url = URL.parse(text);
  if (!url) return [];
  const query = [...url.searchParams.keys()].filter(isSecretLikeKey).map((name) => `${path}.query.${name}`);
  return url.username || url.password ? [`${path}.credentials`, ...query] : query;
}

function collectSecretLocations(value: unknown, parent?: string): string[] {
  const pathOf = (key: string | number) => (parent ? `${parent}.${key}` : `${key}`);
  if (Array.isArray(value)) {
    return value.flatMap((item, index) =>
      typeof item === 'string' && isSecretLikeStandaloneValue(item)
        ? pathOf(index)
        : collectSecretLocations(item, pathOf(index)),
    );
  }
  if (!isRecord(value)) return [];
  return Object.entries(value).flatMap(([key, member]) => {
    const path = pathOf(key);
    if (key === 'url' && typeof member === 'string') return collectUrlSecretLocations(member, path);
    if (key === 'env' || key === 'headers')
      return isRecord(member) ? Object.keys(member).map((name) => `${path}.${name}`) : path;
    return isSecretLikeKey(key) ? path : collectSecretLocations(member, path);
  });
}

function transportRisks(config: McpServerConfig): LocalMcpRiskFact[] {
  const facts: LocalMcpRiskFact[] = [];
  if (config.type === 'stdio') {
    const { command, args = [] } = config;
    facts.push({ kind: 'local_command_execution', command });
    if (PACKAGE_LAUNCHER.test(command)) facts.push({ kind: 'package_launcher', command });
    for (const value of [command, ...args])
      if (BROAD_FILE_ACCESS_HINT.test(value)) facts.push({ kind: 'broad_file_access', value });
    return facts;
  }
  const url = URL.parse(config.url);
  if (url) facts.push({ kind: 'network_endpoint', host: url.host });
  if (url && isPrivateEndpointHost(url.hostname)) facts.push({ kind: 'private_endpoint', host: url.host });
  return facts;
}

/** What the user should know before an entry is written: what it runs or reaches, and where it holds secrets. */
export function classifyMcpRisks(
  config: McpServerConfig,
  candidateTrust: McpCandidateTrust = 'manual',
): LocalMcpRiskFact[] {
  const facts = transportRisks(config);
  for (const location of collectSecretLocations(config)) facts.push({ kind: 'secret_value', location });
  if (candidateTrust === 'manual' || candidateTrust === 'community')
    facts.push({ kind: 'unverified_community_source' });
  return facts;
}
