import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';
import { mainLog } from '@ostral/shared/logging/logger';
import { runPackagedAgentSmoke } from '../../smoke/packaged-agent-smoke';
import type { Services } from '../services';

/** An endpoint that the user chose. The managed connection's proxy is none: it takes no provider's key. */
function ownEndpointOfDefaultConnection(): string | undefined {
  const connection = getLlmConnection(getDefaultLlmConnection() ?? '');
  return connection?.authType === 'api_key_with_endpoint' ? connection.baseUrl : undefined;
}

/** When the launch gave a prompt: has the engine answer it, then quits. A failure is one of start-up. */
export async function runAgentSmoke({ settings, smoke, sessionManager }: Services): Promise<void> {
  const { agentPrompt, agentSentinelFile, agentApiKeyFile } = settings.smoke;
  if (agentPrompt === undefined) return;
  mainLog.info('Running packaged agent smoke');
  smoke.trace('startup.agent-smoke.begin');
  const runtimeConfig = sessionManager.context.claudeRuntimeConfig;
  if (!runtimeConfig) throw new Error('Claude runtime config is not initialized');
  await runPackagedAgentSmoke({
    prompt: agentPrompt,
    runtimeConfig,
    sentinelFile: agentSentinelFile,
    apiKeyFile: agentApiKeyFile,
    baseUrl: ownEndpointOfDefaultConnection(),
  });
  mainLog.info('Packaged agent smoke passed');
  smoke.trace('startup.agent-smoke.complete');
  mainLog.info('Packaged agent smoke mode enabled - quitting after successful smoke');
  smoke.quitSoon('startup.quit-after-agent-smoke');
}
