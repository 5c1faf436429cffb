/*
 * Gives a session its agent, creating it on first need and reusing it while `session.agent` is
 * set. A creation first parts the chat from another that names the same conversation, then
 * resolves the launch, turns it into the agent's input, and takes the spare agent or builds a new
 * one. The preview reaches an input the same way with another resolver, and creates no agent. Two
 * fields on the session carry the state between turns: `agent` holds the finished agent,
 * `agentReady` the creation still under way.
 */
import { realpath, stat } from 'node:fs/promises';
import { FACTORY_DEFAULT_MODEL } from '@ostral/core/models/model-registry';
import { getCodeModeEnabled } from '@ostral/shared/config/feature-gates';
import { getLogFilePath, isDeveloperRun } from '@ostral/shared/logging/logger';
import { perf } from '@ostral/shared/perf/perf';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { giveOwnName } from '../../attachments/own-file';
import { runInAttachmentWorker } from '../../attachments/worker/attachment-worker';
import { createSessionRuntimeAgent } from '../../session-runtime/create-session-runtime-agent';
import { createSessionRuntimeHostCallbacks } from '../../session-runtime/host-callbacks';
import {
  prepareSessionRuntimeLaunch,
  previewSessionRuntimeLaunch,
  type SessionRuntimeLaunch,
} from '../../session-runtime/launch/prepare-launch';
import { composeInitialSessionRuntimePolicy } from '../../session-runtime/launch/runtime-policy';
import { copySessionRuntime } from '../../session-runtime/local/fork';
import {
  localClaudeSdkRuntimeBindingFromSession,
  matchesRuntimeSessionId,
  resolveLocalClaudeSdkTranscriptPath,
} from '../../session-runtime/local/runtime-binding';
import { searchCatalogIntegrations } from '../../session-runtime/mcp/catalog-search';
import type { LocalMcpObserverDeps } from '../../session-runtime/mcp/local-mcp-observer';
import { refuseToolCall } from '../../session-runtime/mcp/refuse-tool-call';
import type {
  SessionRuntimeAgent,
  SessionRuntimeAgentInput,
} from '../../session-runtime/session-runtime-agent';
import { removeLostBackgroundTasks } from '../background/background-task-list';
import { createBrowserRuntimeCallbacks } from '../prompts/browser-callbacks';
import { openPrompt, removePendingUserActionRequestAndBroadcast } from '../prompts/open-prompts';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { sessionTelemetryAttributes, turnIdAttributes } from '../telemetry/session-attributes';
import { guardFiles } from './former-versions';
import { describeReadableVersion, READER_PATIENCE_MS } from './readable-versions';

interface AgentRequest {
  /**
   * Counts only for the request that starts a creation. One that finds an agent, or joins a
   * creation under way, gets that agent whatever it asked for here.
   */
  forceCredentialRefresh: boolean;
  /**
   * Only labels the trace span, so a creation that several turns share is recorded under the turn
   * that started it.
   */
  turnId: string;
}

export function localMcpRuntimeObserverDeps({ services, log }: SessionContext): LocalMcpObserverDeps {
  return {
    statusService: services.localMcp?.statusService,
    broadcastInvalidation: services.broadcastInvalidation,
    log,
  };
}

/**
 * Serves both the real launch and the preview, which differ in the `resolve` passed in and in the
 * refresh flag. Policy and dependencies are put together once here, so that a preview is
 * comparable with what a send would create.
 */
function resolveLaunch(
  resolve: typeof prepareSessionRuntimeLaunch,
  context: SessionContext,
  session: SessionInstance,
  forceCredentialRefresh = false,
): Promise<SessionRuntimeLaunch> {
  const { authProvider, proxyUrl, backendUrl, isPackaged } = context.services;
  return resolve(
    session,
    { forceCredentialRefresh, runtimePolicy: composeInitialSessionRuntimePolicy(session) },
    {
      authProvider,
      proxyUrl,
      backendUrl,
      isPackaged,
      log: context.log,
      defaultModel: FACTORY_DEFAULT_MODEL,
      defaultModesEnabled: true,
      debugMode: isDeveloperRun() ? { enabled: true, logFilePath: getLogFilePath() } : undefined,
      persistSession: context.persistSession,
      flushSession: context.flushSession,
      // Reads `session.id` when called, not when built, so it names the right watch only while the
      // session still has its old id.
      beforeSessionIdChange: () => context.stopGoalConvergenceWatch(session.id),
    },
  );
}

/** A chat that holds an answer, or that could not be read, has had a transcript. It must not go on without. */
async function isSessionUnwritten(session: SessionInstance): Promise<boolean> {
  // Messages that are not loaded count as written, since `entries` may then be empty for a chat
  // with a history. A loaded chat with no entries, or only the user's, may be new, and only then
  // is a transcript looked for.
  const mayBeNew = session.messagesLoaded && session.entries.every(({ type }) => type !== 'assistant');
  return mayBeNew && !(await resolveLocalClaudeSdkTranscriptPath(session));
}

/** The application's tool servers are not given here: every send builds its own. */
function buildAgentInput(
  context: SessionContext,
  session: SessionInstance,
  launch: SessionRuntimeLaunch,
): SessionRuntimeAgentInput {
  const { services, events, authRequests, claudeRuntimeConfig } = context;
  const { backendFetch, managedCatalog } = services;
  // Throws before `session.agent` is set, so a later turn can try again.
  if (!claudeRuntimeConfig) throw new Error('Claude runtime config is not initialized');
  return {
    ...launch.launchPlan.runtimeInput,
    runtimeConfig: claudeRuntimeConfig,
    providerType: launch.connection?.providerType,
    authType: launch.connection?.authType,
    connectionSlug: launch.connection?.slug,
    backendFetch,
    searchIntegrations:
      managedCatalog &&
      ((query) => searchCatalogIntegrations(managedCatalog, backendFetch, session.workspace.id, query)),
    codeModeEnabled: getCodeModeEnabled(),
    writingStyles: services.writingStyleSync.stylesFor(session.workspace.id),
    onboardingNextStepsHint: session.onboardingNextStepsHint,
    onSdkSessionIdUpdate: launch.sdkSessionIdCallbacks.onSdkSessionIdUpdate,
    // Worked out at each call and not fixed here, because the answer changes once the chat has its
    // first assistant entry.
    isSessionUnwritten: () => isSessionUnwritten(session),
    onEngineClosed: () => removeLostBackgroundTasks(context, session),
    oauthTokenRefresh: launch.oauthTokenRefresh,
    refuseToolCall: (toolName) => refuseToolCall(session, toolName, services),
    async describeReadableVersion(path) {
      // A path that is missing or cannot be looked at gives undefined, as a folder does, and not
      // an error.
      const found = await stat(path).catch(() => undefined);
      if (!found?.isFile()) return undefined;
      const { mtimeMs: changedAt, size: bytes } = found;
      return describeReadableVersion(services.build, session, { path, changedAt, bytes }, READER_PATIENCE_MS);
    },
    takePdfPages: (bytes, range) =>
      runInAttachmentWorker(services.build, 'takePdfPages', { bytes, name: '', range }),
    // Links are resolved first, so the name is given for the file itself. A path that does not
    // exist makes `realpath` reject, and the call with it.
    giveOwnName: async (path) => giveOwnName(await realpath(path)),
    fileGuard: guardFiles(session),
    ...createBrowserRuntimeCallbacks(context, session),
    ...createSessionRuntimeHostCallbacks(session, {
      presentWorkflowCards: (target, cards) => events.presentWorkflowCards(target, cards),
      presentAuthRequest: (target, request) => authRequests.presentAuthRequest(target, request),
      openPrompt: (target, prompt) => openPrompt(context, target, prompt),
      closePrompt: (target, requestId) =>
        removePendingUserActionRequestAndBroadcast(context, target, requestId),
      getPendingElicitationRegistry: (workspaceId) => authRequests.getRegistry(workspaceId),
      monotonic: context.monotonic,
      localMcpDeps: localMcpRuntimeObserverDeps(context),
      listTeamMemories: () => services.teamMemorySync.list(),
    }),
  };
}

/** What an agent of the session would be created with now. */
export async function previewAgentInput(
  context: SessionContext,
  session: SessionInstance,
): Promise<SessionRuntimeAgentInput> {
  // Leaves out the steps around the launch: no conversation is copied, no spare is taken and
  // `session.agent` is not set.
  return buildAgentInput(
    context,
    session,
    await resolveLaunch(previewSessionRuntimeLaunch, context, session),
  );
}

/** A copy of a chat's folder names the same conversation. Whichever goes on first gets one of its own. */
async function partFromCopy(context: SessionContext, session: SessionInstance): Promise<void> {
  const { sdkSessionId } = localClaudeSdkRuntimeBindingFromSession(session);
  // Without an `sdkSessionId` there is no conversation to share, so the test fails for every other
  // chat. If A and B both name conversation X, the first to go on gets a copy; the other then
  // finds nobody else with X and keeps it.
  const isShared = context.sessions
    .list()
    .some((other) => other !== session && sdkSessionId && matchesRuntimeSessionId(other, sdkSessionId));
  // With no transcript there is nothing to copy, and the session keeps its id.
  if (!isShared || !(await resolveLocalClaudeSdkTranscriptPath(session))) return;
  await copySessionRuntime(session);
  // Has to follow the copy, as saving earlier would store the binding that is still shared.
  context.persistSession(session);
}

async function createAgent(
  context: SessionContext,
  session: SessionInstance,
  { forceCredentialRefresh }: AgentRequest,
): Promise<SessionRuntimeAgent> {
  // Comes before the launch, which is resolved from the session and would otherwise be prepared
  // for the shared conversation.
  await partFromCopy(context, session);
  const launch = await resolveLaunch(prepareSessionRuntimeLaunch, context, session, forceCredentialRefresh);
  // The session may have been removed during the waits above. Nothing below waits before the agent
  // is assigned, so the check still holds there, and no agent is made for a chat that is gone.
  if (!context.sessions.has(session.id)) throw new Error('Session disposed');
  const input = buildAgentInput(context, session, launch);
  // A spare fits only if it was reserved for this session and has the fingerprint of `input`. One
  // that differs is ended by `take`; one reserved for another session stays in its slot.
  session.agent = context.spareAgent.take(session, input) ?? createSessionRuntimeAgent(input);
  const suffix = localClaudeSdkRuntimeBindingFromSession(session).sdkSessionId ? ' (resuming)' : '';
  context.log.info(`Created Claude agent for session ${session.id}${suffix}`);
  return session.agent;
}

/** Turns that overlap share one creation, so a session never has two agents. */
export async function getOrCreateAgent(
  context: SessionContext,
  session: SessionInstance,
  request: AgentRequest,
): Promise<SessionRuntimeAgent> {
  if (session.agent) return session.agent;
  if (!session.agentReady) {
    const mark = perf.span('agent.create', { sessionId: session.id });
    const attributes = { ...sessionTelemetryAttributes(session), ...turnIdAttributes(request.turnId) };
    // Nothing waits between the check of `agentReady` and this assignment, so a second turn finds
    // the promise and joins it.
    session.agentReady = withSpan('agent.create', attributes, () =>
      createAgent(context, session, request),
    ).finally(() => {
      // Cleared after success and failure alike. After success `session.agent` answers; after a
      // failure the next turn starts afresh instead of meeting the old rejection.
      session.agentReady = undefined;
      mark.end();
    });
  }
  return session.agentReady;
}
