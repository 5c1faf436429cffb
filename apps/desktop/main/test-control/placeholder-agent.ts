/*
 * Builds an agent object with no model behind it, so that a session can hold an agent while a test
 * looks at it. Its members give fixed answers or do nothing, except that the reply to user input
 * compares ids and `send` rejects.
 */
import { FACTORY_DEFAULT_MODEL } from '@ostral/core/models/model-registry';
import type { SessionRuntimeAgent } from '../session-runtime/session-runtime-agent';

const ignore = () => {};

/** Has no engine. It is there to take the answer to one seeded question. */
export function createPlaceholderAgent(questionRequestId: string): SessionRuntimeAgent {
  return {
    onEvent: null,
    // No record is kept of an accepted answer: the seeded id gives true each time, any other id
    // false.
    respondToUserInput: async (requestId) => requestId === questionRequestId,
    respondToPermissionRequest: () => false,
    // Rejects instead of throwing, so the failure reaches a caller through the promise.
    send: () => Promise.reject(new Error('A session with a seeded question cannot run a turn')),
    getModel: () => FACTORY_DEFAULT_MODEL,
    generateTitle: async () => null,
    regenerateTitle: async () => null,
    getMcpServerStatuses: async () => [],
    getLaunchedMcpServers: () => ({}),
    dropMcpServer: async () => undefined,
    backgroundForegroundTask: async () => false,
    stopRuntimeTask: async () => false,
    applyCapabilitySnapshot: ignore,
    forceAbort: ignore,
    dispose: ignore,
    prepareModelSwitch: ignore,
    setUltrathinkOverride: ignore,
    setModel: ignore,
    setAdvisorModel: ignore,
    setOnboardingNextStepsHint: ignore,
    setEffort: ignore,
    setContextWindowBeforeCompaction: ignore,
    setCodeModeEnabled: ignore,
    updateWorkingDirectory: ignore,
    retargetRuntimeCwd: ignore,
  };
}
