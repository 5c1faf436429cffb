import { getThinCloudEnabled } from '@ostral/shared/config/feature-gates';
import { CloudClaudeAgentRuntime } from './cloud/cloud-runtime';
import { LocalClaudeAgentRuntime } from './local/local-runtime';
import type { SessionRuntimeAgent, SessionRuntimeAgentInput } from './session-runtime-agent';

/** The setting is read here alone, so a change reaches a session when its next agent is created. */
export function createSessionRuntimeAgent(input: SessionRuntimeAgentInput): SessionRuntimeAgent {
  return getThinCloudEnabled() ? new CloudClaudeAgentRuntime(input) : new LocalClaudeAgentRuntime(input);
}
