import type { LocalMcpStarterCandidate } from '@ostral/core/local-mcp/candidates';
import type { McpServerConfig, RemoteMcpServerConfig } from '@ostral/core/local-mcp/mcp-config';

export interface LocalMcpStarter extends LocalMcpStarterCandidate {
  /** May hold placeholders. */
  config: McpServerConfig;
}

interface StarterText {
  id: string;
  defaultKey?: string;
  displayName: string;
  description: string;
  setupRequirements?: string[];
}

type HostedStarter = StarterText & { url: string; transport?: RemoteMcpServerConfig['type'] };

function starter(text: StarterText, defaultRequirements: string[], config: McpServerConfig): LocalMcpStarter {
  const { id, defaultKey = id, displayName, description, setupRequirements = defaultRequirements } = text;
  return { id, defaultKey, displayName, description, transport: config.type, setupRequirements, config };
}

export const BROWSER_SIGN_IN = 'Browser sign-in when the server asks for auth';

function browserSignInRequirements(displayName: string): string[] {
  return [`${displayName} account access`, BROWSER_SIGN_IN];
}

export function hostedOAuthStarter({ url, transport = 'http', ...text }: HostedStarter): LocalMcpStarter {
  return starter(text, browserSignInRequirements(text.displayName), {
    type: transport,
    url,
    authType: 'oauth',
  });
}

/** For a starter whose address or package is a setting with no default: it is offered only where that is set. */
export function whereSet(variable: string, build: (value: string) => LocalMcpStarter): LocalMcpStarter[] {
  const value = process.env[variable]?.trim();
  return value ? [build(value)] : [];
}

export function hostedBearerStarter({
  url,
  transport = 'http',
  tokenPlaceholder,
  ...text
}: HostedStarter & { tokenPlaceholder: string }): LocalMcpStarter {
  return starter(text, [`${text.displayName} account access`, 'Bearer token for the MCP server'], {
    type: transport,
    url,
    headers: { Authorization: `Bearer ${tokenPlaceholder}` },
    authType: 'bearer',
  });
}

export function stdioStarter({
  command,
  args,
  env,
  ...text
}: StarterText & {
  command: string;
  args?: string[];
  env?: Record<string, string>;
  setupRequirements: string[];
}): LocalMcpStarter {
  return starter(text, [], { type: 'stdio', command, ...(args && { args }), ...(env && { env }) });
}
