/*
 * Gives the application one object through which it starts, reads, changes and ends sessions. The
 * constructor builds one context, and the methods hand it to imported functions or read it
 * directly, so the registry, the store, the events and the spare agent are shared state that lives
 * in the context and not here. Services that are built later are merged into that same context by
 * `connect`. A few methods do work of their own: they look sessions up in the registry, wait for
 * messages that are being admitted, or put one question to several agents and combine the answers.
 */
import type { McpServerConfig } from '@anthropic-ai/claude-agent-sdk';
import type { FetchedSession, SessionHydrationPayload } from '@ostral/contract/resources/sessions';
import type { Workspace } from '@ostral/core/config/stored-config';
import type { AuthRequestResult } from '@ostral/core/sessions/auth-request';
import type { CreateSessionOptions } from '@ostral/core/sessions/create-session-options';
import type { BrowserWaitScreenshot } from '@ostral/core/sessions/pending-user-action-request';
import type { SessionListItem, SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { createRunningServerLookup } from '../session-runtime/mcp/running-servers';
import { completeAuthRequest, completeAuthRequestsBySource } from './auth-requests/complete-auth-request';
import { setupConfigWatcher } from './config-watcher/workspace-config-watchers';
import {
  destroyManagedAgents,
  invalidateAgentsForConnection,
  invalidateUserScopedCaches,
  reinitializeAuth,
} from './connections/agent-credentials';
import { type ConnectionAnswers, canReachModel } from './connections/can-reach-model';
import { syncManagedIntegrationMutation } from './connections/integration-changes';
import { leaveConnection } from './connections/leave-connection';
import { createSessionContext } from './create-session-context';
import { closeWorkspace } from './lifecycle/close-workspace';
import { createSession } from './lifecycle/create-session';
import { deleteSession, deleteSessionWhole } from './lifecycle/delete-session';
import { forkSessionAtMessage } from './lifecycle/fork-session';
import { cleanup, initialize } from './lifecycle/initialize';
import { reloadSessions } from './lifecycle/load-sessions';
import {
  getSession,
  getSessionEnd,
  getSessionHydrationPayload,
  getSessions,
} from './lifecycle/read-sessions';
import { setActiveViewingSession } from './metadata/read-marks';
import { clearDeletedLabel } from './metadata/session-labels';
import { setSessionHidden, setSessionSchedule } from './metadata/session-settings';
import { findUsedRuns } from './metadata/used-runs';
import { captureSessionChromeScreenshot } from './prompts/browser-callbacks';
import {
  deleteTaskBrowserActionRequest,
  deleteTaskInputRequest,
  type TaskBrowserActionInput,
  type TaskInputRequestInput,
  type TaskRequestAddress,
  type TaskRequestResult,
  upsertTaskBrowserActionRequest,
  upsertTaskInputRequest,
} from './prompts/task-requests';
import type { SendResult } from './send/outgoing-message';
import { retryLastMessage } from './send/retry';
import { pendingInputDelete, pendingInputPromoteNow } from './send/send-queue';
import { dismissPreconditionFailure, retryPreconditionFailure } from './send/skill-preconditions';
import { isSessionActive } from './session-activity';
import type { SessionContext } from './session-context';
import type { SessionEvents } from './session-events';
import type { SessionServices } from './session-services';
import { cancelProcessing } from './turn/stop-turn';
import {
  type ActionCardResolutionEvent,
  type AwaitedReplyResolutionEvent,
  dispatchAwaitedReplyResolution,
  dispatchSystemEvent,
} from './turn/system-events';

/**
 * Owns every session of every workspace. It is a facade: each operation is a function over `context`, and is
 * documented there. A session may be named by its own id or by that of its engine session.
 */
export class SessionManager {
  /**
   * `readonly` protects the reference alone. The contents change all the time, and the functions
   * that are handed this context see each other's changes through it, so it must not be copied or
   * replaced.
   */
  readonly context: SessionContext;

  /**
   * The spread makes a shallow copy, so that what `connect` writes later cannot turn up in the
   * caller's object. A spread takes own properties only: services passed as a class instance would
   * lose the methods that sit on its prototype.
   */
  constructor(services: SessionServices) {
    this.context = createSessionContext({ ...services });
  }

  /** Where to listen for the user's activity and for the outcomes of turns. */
  get events(): SessionEvents {
    // The emitter belongs to the context, so listeners added here hear what the functions over the
    // context report, whichever method started the work.
    return this.context.events;
  }

  /** Adds services that could only be built after the manager. */
  connect(services: Partial<Omit<SessionServices, 'windows'>>): void {
    // Assigning in place lets code that already holds the context see the new members. A key that
    // is present with the value undefined overwrites an earlier service, so leave out what is not
    // meant to change. `windows` is excluded by the type and has to come with the constructor.
    Object.assign(this.context.services, services);
  }

  // Start-up and quit.

  initialize(): Promise<void> {
    // Inside a method the bare name means the imported function, not the method of the same name,
    // so this is no recursion. The same holds for the other methods here that share a name with an
    // import.
    return initialize(this.context);
  }

  reloadSessions(): Promise<void> {
    return reloadSessions(this.context);
  }

  /**
   * Both arguments are strings, so the compiler does not notice when they are swapped: the path
   * comes first, then the id.
   */
  setupConfigWatcher(workspaceRootPath: string, workspaceId: string): void {
    setupConfigWatcher(this.context, workspaceRootPath, workspaceId);
  }

  closeWorkspace(workspace: Workspace): Promise<void> {
    return closeWorkspace(this.context, workspace);
  }

  /** A background task counts too: it ends with the application, and its agent would never hear of the outcome. */
  hasWorkUnderWay(): boolean {
    // Without a workspace id the list covers every workspace. One hit is enough: a session whose
    // turn is over but which still has one background task makes this true.
    return this.context.sessions
      .list()
      .some((session) => isSessionActive(session) || session.backgroundTasks.length > 0);
  }

  /** A message that is still being made ready is written down, too. Nobody else has it any more. */
  async flushAllSessions(): Promise<void> {
    // The order is flush, wait, flush. The first flush writes what is ready at once, so that it
    // does not depend on how long the admissions take. The second is needed because an admission
    // that ends during the wait may have changed its session after the first flush.
    const { sessions, store } = this.context;
    await store.flushAllSessions();
    // The list is a copy taken at this moment, so a session created during the wait is not waited
    // for. A session without an admission under way does not hold this up, since `Promise.all`
    // takes a value that is no promise as already settled.
    await Promise.all(sessions.list().map(({ sendAdmission }) => sendAdmission));
    // Without this second pass, a message admitted during the wait could still be only in memory
    // when the caller goes on to quit.
    await store.flushAllSessions();
  }

  /**
   * Gives the caller nothing to wait for, unlike `flushAllSessions`, whose promise has to be
   * awaited before its writes can be counted on.
   */
  cleanup(): void {
    cleanup(this.context);
  }

  // Sessions.

  getSessions(workspaceId?: string): SessionListItem[] {
    return getSessions(this.context, workspaceId);
  }

  getSessionHydrationPayload(workspaceId?: string): SessionHydrationPayload {
    return getSessionHydrationPayload(this.context, workspaceId);
  }

  getSession(sessionId: string): Promise<SessionSnapshot | null> {
    return getSession(this.context, sessionId);
  }

  getSessionEnd(sessionId: string, maxEntries: number): Promise<FetchedSession | null> {
    return getSessionEnd(this.context, sessionId, maxEntries);
  }

  getSessionPath(sessionId: string): string | null {
    // `resolve` takes either kind of id, but the path is built from the session's own id. An
    // engine id therefore leads to the same folder as the session's own. For an unknown id the
    // null passes through `&&` and is returned as it is.
    const session = this.context.sessions.resolve(sessionId);
    return session && getSessionPath(session.workspace.rootPath, session.id);
  }

  /** Which of these runs of automations and the heartbeat hold something of the user's. */
  async findUsedRuns(sessionIds: readonly string[]): Promise<string[]> {
    // `get` matches own ids only, without the scan that `resolve` falls back on. An unknown id
    // becomes an empty array, which `flatMap` drops: of `['a', 'gone', 'b']`, where `gone` is not
    // registered, the sessions of `a` and `b` are left.
    const runs = sessionIds.flatMap((id) => this.context.sessions.get(id) ?? []);
    // The check works on whole sessions, while the caller gets ids back, the same kind that it
    // passed in.
    return (await findUsedRuns(this.context, runs)).map(({ id }) => id);
  }

  createSession(workspaceNameOrId: string, options?: CreateSessionOptions): Promise<SessionSnapshot> {
    return createSession(this.context, workspaceNameOrId, options);
  }

  forkSessionAtMessage(sessionId: string, messageUuid: string): Promise<SessionSnapshot> {
    return forkSessionAtMessage(this.context, sessionId, messageUuid);
  }

  deleteSession(sessionId: string): Promise<void> {
    return deleteSession(this.context, sessionId);
  }

  deleteSessionWhole(sessionId: string): Promise<void> {
    return deleteSessionWhole(this.context, sessionId);
  }

  setActiveViewingSession(sessionId: string | null, workspaceId?: string): void {
    setActiveViewingSession(this.context, sessionId, workspaceId);
  }

  setSessionHidden(sessionId: string, hidden: boolean): void {
    setSessionHidden(this.context, sessionId, hidden);
  }

  setSessionSchedule(sessionId: string, scheduledAt: number | null): void {
    setSessionSchedule(this.context, sessionId, scheduledAt);
  }

  clearDeletedLabel(workspaceId: string, labelId: string): Promise<number> {
    return clearDeletedLabel(this.context, workspaceId, labelId);
  }

  // Turns.

  sendMessage(...send: Parameters<SessionContext['sendMessage']>): Promise<SendResult> {
    // This goes through the function that the context carries, so a message sent from outside
    // takes the same way as one sent by code that holds only the context. The parameter type is
    // taken from there too, so the two signatures cannot drift apart.
    return this.context.sendMessage(...send);
  }

  cancelProcessing(sessionId: string, silent?: boolean): Promise<void> {
    return cancelProcessing(this.context, sessionId, silent);
  }

  retryLastMessage(sessionId: string): Promise<void> {
    return retryLastMessage(this.context, sessionId);
  }

  pendingInputPromoteNow(sessionId: string, inputId: string): void {
    pendingInputPromoteNow(this.context, sessionId, inputId);
  }

  /**
   * The return type is derived from the imported function, so a change to its result reaches the
   * callers of this method without an edit here. `dismissPreconditionFailure` does the same.
   */
  pendingInputDelete(sessionId: string, inputId: string): ReturnType<typeof pendingInputDelete> {
    return pendingInputDelete(this.context, sessionId, inputId);
  }

  retryPreconditionFailure(sessionId: string): void {
    retryPreconditionFailure(this.context, sessionId);
  }

  dismissPreconditionFailure(sessionId: string): ReturnType<typeof dismissPreconditionFailure> {
    return dismissPreconditionFailure(this.context, sessionId);
  }

  dispatchSystemEvent(event: ActionCardResolutionEvent): Promise<void> {
    return dispatchSystemEvent(this.context, event);
  }

  dispatchAwaitedReplyResolution(event: AwaitedReplyResolutionEvent): Promise<void> {
    return dispatchAwaitedReplyResolution(this.context, event);
  }

  /** Whether the engine of some chat, or the spare one, runs an MCP server with just this configuration. */
  async runsMcpServer(key: string, config: McpServerConfig): Promise<boolean> {
    // The sessions of all workspaces are asked, and the spare agent as well, because it belongs to
    // no session in the list and would otherwise be overlooked.
    const { sessions, spareAgent } = this.context;
    const agents = [...sessions.list().map(({ agent }) => agent), spareAgent.agent];
    // All lookups are started before the first is awaited, so they run side by side and the
    // slowest one sets the waiting time.
    const answers = agents.map((agent) => createRunningServerLookup(agent)(key, config));
    // A single yes decides: `[false, false, true]` gives true. The answers are compared only once
    // all have arrived, and one rejected lookup rejects the whole question.
    return (await Promise.all(answers)).includes(true);
  }

  // What a task's agent leaves for the user.

  upsertTaskInputRequest(input: TaskInputRequestInput): TaskRequestResult {
    return upsertTaskInputRequest(this.context, input);
  }

  /**
   * An address is enough to remove a request, whereas the upsert needs the full input. Both answer
   * synchronously with a result that the caller has to look at.
   */
  deleteTaskInputRequest(address: TaskRequestAddress): TaskRequestResult {
    return deleteTaskInputRequest(this.context, address);
  }

  upsertTaskBrowserActionRequest(input: TaskBrowserActionInput): TaskRequestResult {
    return upsertTaskBrowserActionRequest(this.context, input);
  }

  deleteTaskBrowserActionRequest(address: TaskRequestAddress): TaskRequestResult {
    return deleteTaskBrowserActionRequest(this.context, address);
  }

  captureSessionChromeScreenshot(sessionId: string): Promise<BrowserWaitScreenshot | null> {
    return captureSessionChromeScreenshot(this.context, sessionId);
  }

  // Connected apps.

  completeAuthRequest(sessionId: string, result: AuthRequestResult): Promise<void> {
    return completeAuthRequest(this.context, sessionId, result);
  }

  completeAuthRequestsBySource(workspaceId: string, sourceSlug: string): Promise<void> {
    return completeAuthRequestsBySource(this.context, workspaceId, sourceSlug);
  }

  syncManagedIntegrationMutation(workspaceId: string, sourceSlug?: string): Promise<void> {
    return syncManagedIntegrationMutation(this.context, workspaceId, sourceSlug);
  }

  // Sign-in and connections.

  async reinitializeAuth(connectionSlug?: string): Promise<void> {
    // The result is awaited and dropped, so callers learn only that the work is done or has
    // failed, whatever the function resolves to.
    await reinitializeAuth(this.context, connectionSlug);
  }

  canReachModel(sessionId?: string | null, answers?: ConnectionAnswers): Promise<boolean> {
    return canReachModel(this.context, sessionId, answers);
  }

  invalidateAgentsForConnection(connectionSlug: string, reason?: string): void {
    invalidateAgentsForConnection(this.context, connectionSlug, reason);
  }

  leaveConnection(connectionSlug: string): void {
    leaveConnection(this.context, connectionSlug);
  }

  invalidateUserScopedCaches(): void {
    invalidateUserScopedCaches(this.context);
  }

  /**
   * This one can be awaited, unlike the two invalidations above, which return nothing that would
   * tell when their work is over.
   */
  destroyManagedAgents(): Promise<void> {
    return destroyManagedAgents(this.context);
  }

  clearAuthFlowRuntime(): void {
    // No session is named, so the call is not narrowed to one. It acts directly on the context's
    // own record of sign-in requests.
    this.context.authRequests.clearRuntime();
  }
}
