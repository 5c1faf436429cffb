/*
 * Turns a session, its launch context and the runtime policy into the input from which the
 * session's agent is created. It settles the fallbacks for models and timestamps, merges the
 * blocked tools into the initial capability snapshot, and copies the remaining settings across. It
 * reads the session without changing it, so steps that alter the binding or the working folder
 * have to be finished before.
 */
import { resolveRuntimeModelSelection } from '@ostral/core/models/model-selection';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { loadAggregatedBlockedToolNames } from '@ostral/shared/config/permissions';
import type { SessionInstance } from '../../sessions/session-instance';
import { localClaudeSdkRuntimeBindingFromSession } from '../local/runtime-binding';
import type { InitialCapabilitySnapshot, SessionRuntimeAgentInput } from '../session-runtime-agent';
import { buildInitialSessionRuntimeCapabilitySnapshot } from './capability-snapshot';
import type { SessionLaunchContext } from './launch-context';
import type { InitialSessionRuntimePolicy } from './runtime-policy';

export interface LaunchPlanDefaults {
  backendUrl: string;
  defaultModel: string;
  /**
   * Passed on inverted: false makes the runtime headless.
   */
  defaultModesEnabled: boolean;
  debugMode?: SessionRuntimeAgentInput['debugMode'];
}

export interface SessionRuntimeLaunchPlan {
  resolvedModel: string;
  resolvedAdvisorModel?: string;
  initialCapabilitySnapshot: InitialCapabilitySnapshot;
  /**
   * The same array as in the initial snapshot, repeated here for callers that just want the names.
   */
  blockedToolNames: string[];
  /** The session manager adds the callbacks and the services. */
  runtimeInput: Omit<SessionRuntimeAgentInput, 'callbacks'>;
}

export function buildSessionRuntimeLaunchPlan(
  session: SessionInstance,
  launchContext: SessionLaunchContext,
  runtimePolicy: InitialSessionRuntimePolicy,
  { backendUrl, defaultModel, defaultModesEnabled, debugMode }: LaunchPlanDefaults,
): SessionRuntimeLaunchPlan {
  const { workspace } = session;
  // Read at the moment of planning, so a folder or SDK session settled later would not reach the
  // runtime input.
  const { sdkSessionId, sdkCwd } = localClaudeSdkRuntimeBindingFromSession(session);
  // The plan needs a definite model, so the raw default closes the chain when neither the context
  // nor the default's own resolution gives one.
  const resolvedModel =
    launchContext.resolvedModel ?? resolveRuntimeModelSelection(defaultModel).model ?? defaultModel;
  // The context holds a copy taken when it was resolved, so the session's present value goes
  // first.
  const resolvedAdvisorModel = session.advisorModel ?? launchContext.advisorModel;
  const initialCapabilitySnapshot = buildInitialSessionRuntimeCapabilitySnapshot({
    workspaceBlockedToolNames: loadAggregatedBlockedToolNames(workspace.rootPath),
    runtimeBlockedToolNames: runtimePolicy.runtimeBlockedToolNames,
  });
  // Stands in for a creation time that was never stored, and is also the last resort for
  // `lastUsedAt`. With neither time of use stored, both fields get the same value. The session
  // itself isn't given the time.
  const createdAt = session.createdAt ?? Date.now();

  return {
    resolvedModel,
    resolvedAdvisorModel,
    initialCapabilitySnapshot,
    blockedToolNames: initialCapabilitySnapshot.blockedToolNames,
    runtimeInput: {
      workspace,
      model: resolvedModel,
      miniModel: launchContext.miniModel,
      effort: session.effort,
      contextWindowBeforeCompaction: session.contextWindowBeforeCompaction,
      isHeadless: !defaultModesEnabled,
      envOverrides: launchContext.envOverrides,
      systemPromptPreset: session.systemPromptPreset,
      extraSystemPromptSections: runtimePolicy.extraSystemPromptSections,
      session: {
        id: session.id,
        workspaceRootPath: workspace.rootPath,
        sdkSessionId,
        createdAt,
        lastUsedAt: session.lastUsedAt ?? session.lastMessageAt ?? createdAt,
        workingDirectory: session.workingDirectory,
        sourceOverrides: session.sourceOverrides,
        sdkCwd,
        // The driver prefers this to the model above, and would take Auto for the built-in Opus on any connection.
        model: session.model && resolvedModel,
        advisorModel: resolvedAdvisorModel,
        llmConnection: getSelectedSessionConnectionSlug(session.connectionBinding),
        triggeredBy: session.triggeredBy,
      },
      // The session manager runs one watcher for each workspace.
      skipConfigWatcher: true,
      docsMcpUrl: `${backendUrl}/docs/mcp`,
      debugMode,
      initialCapabilitySnapshot,
    },
  };
}
