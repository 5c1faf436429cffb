import type { McpServerMap } from '@ostral/shared/agent/launch/mcp-servers';
import type { AdditionalMcpServers } from './additional-servers';

/** In code mode the agent reaches the apps of these backend types through the sandbox instead. */
const SANDBOXED_BACKEND_TYPES = new Set<string | undefined>(['composio', 'direct', 'mcp']);

type ServerGroups = Pick<AdditionalMcpServers, 'builtInServers' | 'userServers' | 'managedServers'>;
type Build = ServerGroups & Pick<AdditionalMcpServers, 'managedServerBackendTypes'>;

function keepKeys(servers: McpServerMap, keep: (key: string) => boolean): McpServerMap {
  return Object.fromEntries(Object.entries(servers).filter(([key]) => keep(key)));
}

function loadedUpFront(servers: McpServerMap): McpServerMap {
  return Object.fromEntries(
    Object.entries(servers).map(([key, server]) => [key, { ...server, alwaysLoad: true }]),
  );
}

function forCodeMode({ builtInServers, managedServers, managedServerBackendTypes }: Build): ServerGroups {
  const direct = keepKeys(
    managedServers,
    (key) => !SANDBOXED_BACKEND_TYPES.has(managedServerBackendTypes[key]),
  );
  return {
    builtInServers: loadedUpFront(builtInServers),
    userServers: {},
    managedServers: loadedUpFront(direct),
  };
}

/** A chat, a task or an automation may be limited to some of the user's apps and servers. */
export function mayUseSource(
  { sourceOverrides }: { sourceOverrides?: readonly string[] },
  key: string,
): boolean {
  return !sourceOverrides?.length || sourceOverrides.includes(key);
}

/** Where keys collide, a managed server wins over a user's, and a user's over a built-in one. */
export function filterAdditionalMcpServers(
  additional: Build,
  sourceOverrides?: readonly string[],
  { codeModeManagedConnectorsOnly }: { codeModeManagedConnectorsOnly?: boolean } = {},
): { merged: McpServerMap } {
  const { builtInServers, userServers, managedServers } = codeModeManagedConnectorsOnly
    ? forCodeMode(additional)
    : additional;
  const isChosen = (key: string) => mayUseSource({ sourceOverrides }, key);
  return { merged: { ...builtInServers, ...keepKeys({ ...userServers, ...managedServers }, isChosen) } };
}
