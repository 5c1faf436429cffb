import type { LocalMcpRpc } from '@ostral/contract/rpc/local-mcp';
import type { Handlers } from '../../ipc/handlers';
import { createLocalMcpConfigRpcs } from './config-rpc';
import { createLocalMcpConnectionRpcs } from './connection-rpc';
import { createLocalMcpCredentialRpcs } from './credential-rpc';
import type { LocalMcpRpcDeps } from './rpc-deps';

/** The settings' way to the user's MCP servers. Parameters may hold secrets, so none is logged. */
export function createLocalMcpRpcs(deps: LocalMcpRpcDeps): Handlers<LocalMcpRpc> {
  return {
    ...createLocalMcpConfigRpcs(deps),
    ...createLocalMcpCredentialRpcs(deps),
    ...createLocalMcpConnectionRpcs(deps),
  };
}
