import { isDeepStrictEqual } from 'node:util';
import type { McpServerConfig, McpServerStatus } from '@anthropic-ai/claude-agent-sdk';
import { withDeadline } from '@ostral/core/async/with-deadline';
import type { SessionRuntimeAgent } from '../session-runtime-agent';

/** An engine that is still starting answers late. What it was given has just been checked. */
const STATUS_WAIT_MS = 500;
const LOST = new Set<McpServerStatus['status']>(['failed', 'needs-auth', 'disabled']);

export type EngineServers = Pick<SessionRuntimeAgent, 'getLaunchedMcpServers' | 'getMcpServerStatuses'>;

/** Tells whether an agent's engine runs a server with just this configuration. It asks the engine once, and if need be. */
export function createRunningServerLookup(
  agent: EngineServers | null | undefined,
): (key: string, config: McpServerConfig) => Promise<boolean> {
  let asked: Promise<McpServerStatus[] | undefined> | undefined;
  return async (key, config) => {
    if (!agent || !isDeepStrictEqual(agent.getLaunchedMcpServers()[key], config)) return false;
    asked ??= withDeadline(agent.getMcpServerStatuses(), STATUS_WAIT_MS).catch(() => undefined);
    const reported = (await asked)?.find(({ name }) => name === key);
    return !reported || !LOST.has(reported.status);
  };
}
