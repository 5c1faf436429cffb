/*
 * Sets up sessions, connections and a running agent for tests of the session runtime. A test makes
 * a session with newSession, usually binds it to a scripted model through addScriptedConnection,
 * and passes it to startRuntime, which prepares the launch, records what the host callbacks push
 * and creates the agent. The turn function it returns then composes a policy, dispatches the text
 * and collects the events until the engine is idle. Models and agents are closed when the test
 * finishes.
 */
import { randomUUID } from 'node:crypto';
import type { AgentEvent } from '@ostral/core/agent/agent-event';
import type { LlmConnection } from '@ostral/core/llm-connections/llm-connection';
import { FACTORY_DEFAULT_MODEL } from '@ostral/core/models/model-registry';
import type { SessionEvent } from '@ostral/core/sessions/session-event';
import { isIdle } from '@ostral/shared/agent/agent.fixture';
import { addLlmConnection } from '@ostral/shared/config/llm-connections';
import { getCredentialManager } from '@ostral/shared/credentials/manager';
import { sessionLog } from '@ostral/shared/logging/logger';
import { startScriptedModel } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { onTestFinished } from 'vitest';
import { buildSessionInstanceFromMetadata } from '../sessions/build-session-instance';
import { openPrompt } from '../sessions/prompts/open-prompts';
import { SessionEvents } from '../sessions/session-events';
import type { SessionInstance } from '../sessions/session-instance';
import { createSessionRuntimeAgent } from './create-session-runtime-agent';
import { dispatchSessionRuntimeSend } from './dispatch-send';
import { createSessionRuntimeHostCallbacks } from './host-callbacks';
import type { LaunchContextDeps } from './launch/launch-context';
import { prepareSessionRuntimeLaunch } from './launch/prepare-launch';
import { composeInitialSessionRuntimePolicy } from './launch/runtime-policy';
import { composeSessionRuntimeSendPolicy, type RuntimeToolServices } from './tools/send-policy';

/**
 * Used for both the proxy and the backend, so a test that needs one of them has to pass its
 * address in the deps of launch.
 */
const UNREACHABLE = 'http://127.0.0.1:9';

/**
 * Two sessions can share a workspace id, but each call still asks for a root folder of its own.
 */
export function newSession(
  fields: Partial<SessionInstance> = {},
  workspaceId: string = randomUUID(),
): SessionInstance {
  const workspace = { id: workspaceId, name: 'Studio', rootPath: tempDir(), createdAt: 1 };
  const metadata = {
    id: `session-${randomUUID()}`,
    workspaceRootPath: workspace.rootPath,
    createdAt: 1,
    lastUsedAt: 1,
    messageCount: 0,
    sessionSchemaVersion: 2,
  };
  // Assigned last and only at the top level: a given field replaces the built one as a whole.
  return Object.assign(buildSessionInstanceFromMetadata(workspace, metadata, undefined), fields);
}

/**
 * The members are spread last, so they can replace the default provider and auth type. The key
 * goes to the credential manager, not into the connection, and without one no credential is
 * stored.
 */
export async function addConnection(slug: string, members: Partial<LlmConnection>, key?: string) {
  addLlmConnection({ slug, name: slug, providerType: 'anthropic_compat', authType: 'api_key', ...members });
  if (key) await getCredentialManager().setLlmApiKey(slug, key);
  return { kind: 'preferred', slug } as const;
}

/** A connection to a scripted model of its own, which accepts only that connection's key. */
export async function addScriptedConnection(slug: string, members: Partial<LlmConnection> = {}) {
  // Derived from the slug, so "work" gets "key-of-work", and a request that uses another
  // connection's key is not accepted.
  const apiKey = `key-of-${slug}`;
  const model = await startScriptedModel({ apiKey });
  // Registered before the connection is added, so the model is closed even if that step throws.
  onTestFinished(() => model.close());
  return { model, connectionBinding: await addConnection(slug, { baseUrl: model.url, ...members }, apiKey) };
}

export function launch(session: SessionInstance, deps: Partial<LaunchContextDeps> = {}) {
  return prepareSessionRuntimeLaunch(
    session,
    { runtimePolicy: composeInitialSessionRuntimePolicy(session) },
    {
      proxyUrl: UNREACHABLE,
      backendUrl: UNREACHABLE,
      isPackaged: true,
      log: sessionLog,
      defaultModel: FACTORY_DEFAULT_MODEL,
      defaultModesEnabled: true,
      // Saving does nothing here, so a test sees changes on the session object, not on disk.
      persistSession() {},
      async flushSession() {},
      ...deps,
    },
  );
}

/**
 * Returns the live arrays, which go on filling while the agent runs, so read them after the turn
 * in question.
 */
export function recordHost(session: SessionInstance) {
  const pushed: SessionEvent[] = [];
  const authRequests: object[] = [];
  const events = new SessionEvents({ getPendingAuthRequests: () => [], log: sessionLog });
  events.setWindowManager({ getSessionEventTargets: () => [(event) => pushed.push(event)] });
  const host = createSessionRuntimeHostCallbacks(session, {
    openPrompt: (target, prompt) => openPrompt({ events }, target, prompt),
    presentWorkflowCards() {},
    presentAuthRequest() {},
    closePrompt() {},
    // Requests are only collected. Nothing here answers them, so a test has to do that itself.
    getPendingElicitationRegistry: () => ({ register: (entry) => authRequests.push(entry) }),
    monotonic: Date.now,
    localMcpDeps: { broadcastInvalidation() {}, log: sessionLog },
  });
  return { host, pushed, authRequests };
}

/** The session's agent on the real engine, driven the way a turn drives it. */
export async function startRuntime(session: SessionInstance, services: RuntimeToolServices = {}) {
  const { launchPlan, sdkSessionIdCallbacks } = await launch(session);
  const { host, authRequests } = recordHost(session);
  const agent = createSessionRuntimeAgent({
    ...launchPlan.runtimeInput,
    ...sdkSessionIdCallbacks,
    ...host,
    docsMcpUrl: undefined,
  });
  onTestFinished(() => agent.dispose());

  async function turn(runtimeText: string, { isHeartbeatSweep = false, codeModeEnabled = false } = {}) {
    const events: AgentEvent[] = [];
    // Set up before the dispatch, so that an idle event that comes early is not missed. Each turn
    // replaces the agent's onEvent, so turns must run one after another: an earlier one still
    // running would lose its listener and never resolve.
    const ended = new Promise((resolve) => {
      agent.onEvent = (event) => {
        events.push(event);
        if (isIdle(event)) resolve(event);
      };
    });
    // Composed anew for each turn with its own trace id, while the services stay those given to
    // startRuntime. The dispatch gets the same services, so that both work with one set.
    const policy = composeSessionRuntimeSendPolicy({
      session,
      traceId: randomUUID(),
      turn: { isHeartbeatSweep },
      services,
      connectedApps: [],
      localApps: [],
      codeModeEnabled,
    });
    await dispatchSessionRuntimeSend({
      ...policy,
      session,
      services,
      agent,
      runtimeText,
      userMessageUuid: randomUUID(),
      log: sessionLog,
      recordTurnPhase() {},
    });
    // The dispatch may resolve before the engine is done, so the events are complete only after
    // this.
    await ended;
    return events;
  }
  return { agent, turn, authRequests };
}
