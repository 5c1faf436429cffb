/*
 * Builds the one context object that the session functions share, and wires its services to each
 * other. The registry and store come first because search and transcript convergence take them as
 * arguments. Several callbacks use events or context before those constants are assigned, which
 * works only because they run later: a service that called one from its constructor would throw.
 * Persistence, loading and sending are closures on the context, so callers need not know the store
 * or the send module.
 */
import { sessionLog as log } from '@ostral/shared/logging/logger';
import { ActiveViewingTracker } from '@ostral/shared/sessions/active-viewing-tracker';
import { keepAwaitedSignIns } from './auth-requests/keep-awaited-sign-ins';
import { SessionAuthRequestService } from './auth-requests/session-auth-request-service';
import { createMonotonicClock } from './monotonic-clock';
import { SessionSearchService } from './search/session-search-service';
import { sendMessage } from './send/send-message';
import type { SessionContext } from './session-context';
import { SessionEvents } from './session-events';
import { SessionRegistry } from './session-registry';
import type { SessionServices } from './session-services';
import { SessionPersistenceService } from './store/session-persistence-service';
import { refreshDescriptionFromEntries } from './titles/description';
import { attachToolDisplayMetaToTranscriptEntries } from './tool-display/tool-display-meta';
import { dropAgent } from './turn/drop-agent';
import { SpareAgentSlot } from './turn/spare-agent-slot';
import { SessionTranscriptConvergenceService } from './turn/transcript-convergence';
import { requestAgentWake } from './turn/wake-turn';

function createStore(services: SessionServices): SessionPersistenceService {
  return new SessionPersistenceService({
    attachToolDisplayMeta: attachToolDisplayMetaToTranscriptEntries,
    async fetchIntegrationsCatalog(workspaceId) {
      // Read at each call, not when the store is built. Without a managed catalog the list is
      // empty.
      const { managedCatalog, backendFetch } = services;
      return managedCatalog?.fetchIntegrationsCatalog(backendFetch, workspaceId) ?? [];
    },
  });
}

export function createSessionContext(services: SessionServices): SessionContext {
  const sessions = new SessionRegistry();
  const store = createStore(services);
  const search = new SessionSearchService(
    store,
    sessions,
    async (workspaceId) => services.actionCardService?.listCards(workspaceId) ?? [],
  );
  // One clock for the auth requests and the context, so that both draw from the same sequence.
  const monotonic = createMonotonicClock();
  const authRequests = new SessionAuthRequestService({
    sendEvent: (event, workspaceId) => events.sendEvent(event, workspaceId),
    monotonic,
    trackEvent: (name, properties) => services.trackEvent(name, properties),
    onOpened({ sessionId, displayName }) {
      // The session may be gone by the time the callback runs, and then nobody is notified.
      const session = sessions.resolve(sessionId);
      if (session) events.notifyUser(session, `Waits for you to sign in to ${displayName}`);
    },
    onChanged(sessionId) {
      const session = sessions.resolve(sessionId);
      if (session) keepAwaitedSignIns(context, session);
    },
  });
  const events: SessionEvents = new SessionEvents({
    getPendingAuthRequests: (session) => authRequests.listSessionAuthRequestViews(session),
    log,
  });
  events.setWindowManager(services.windows);
  const transcriptConvergence = new SessionTranscriptConvergenceService({
    sessions,
    store,
    log,
    // The description is refreshed first, so the session already carries the one that fits the new
    // entries when the replacement is sent out.
    onEntriesReplaced(session, shown) {
      refreshDescriptionFromEntries(context, session);
      events.emitSessionReplacement(session, shown);
    },
    onEntriesLost(session) {
      context.persistSession(session);
      // What it writes next would hang on rows that its file lacks, and its next process could not read beyond them.
      if (!session.agent?.holdsWork) dropAgent(session);
    },
  });

  const context: SessionContext = {
    sessions,
    store,
    events,
    services,
    search,
    authRequests,
    transcriptConvergence,
    log,
    monotonic,
    viewingTracker: new ActiveViewingTracker(),
    spareAgent: new SpareAgentSlot(),
    configWatchers: new Map(),
    connectionAuthRecoveryAttempts: new Set(),
    refusalsToldOn: new Map(),
    deletingSessionIds: new Set(),
    // Compares the object and not just the id, so an instance that is no longer the registered one
    // is not written either, even if another now has its id.
    persistSession(session) {
      // Late work of a deleted session would bring its folder back.
      if (sessions.get(session.id) !== session) return;
      // An error is logged and goes no further, so a caller in the middle of a turn or a logout
      // carries on. Search is updated only once the store has taken the session without throwing.
      try {
        store.persistSidecar(session);
        search.updateForSession(session);
      } catch (error) {
        log.error(`Failed to queue session ${session.id} for persistence:`, error);
      }
    },
    flushSession: (sessionId) => store.flushSession(sessionId),
    // The description is derived from the entries, so it can be refreshed only after they have
    // been loaded.
    async ensureMessagesLoaded(session) {
      await store.ensureMessagesLoaded(session);
      refreshDescriptionFromEntries(context, session);
    },
    stopGoalConvergenceWatch: (sessionId) => transcriptConvergence.stop(sessionId),
    requestAgentWake: (session) => requestAgentWake(context, session),
    sendMessage: (sessionId, message, attachments, storedAttachments, options = {}) =>
      sendMessage(context, sessionId, { message, attachments, storedAttachments, options }),
    // The priority is the caller's, else that of the queued message, else 'next'. It is spread in
    // after queued.options and so wins over a priority set there. The time and folder of writing
    // are those of the queueing, not of the sending.
    sendPendingInput: (session, queued, priority = queued.priority ?? 'next') =>
      sendMessage(context, session.id, {
        message: queued.content,
        storedAttachments: queued.storedAttachments,
        options: { ...queued.options, priority },
        writtenAt: queued.queuedAt,
        writtenIn: queued.folder,
        queued,
      }),
  };
  return context;
}
