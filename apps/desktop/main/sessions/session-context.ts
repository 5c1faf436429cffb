import type { FileAttachment } from '@ostral/core/files/file-attachment';
import type { PendingInput, SendMessageOptions, SendPriority } from '@ostral/core/sessions/pending-input';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { ConfigWatcher } from '@ostral/shared/config/watcher/config-watcher';
import type { Logger } from '@ostral/shared/logging/logger';
import type { ActiveViewingTracker } from '@ostral/shared/sessions/active-viewing-tracker';
import type { ClaudeRuntimeConfig } from '../runtime/claude-runtime';
import type { SessionAuthRequestService } from './auth-requests/session-auth-request-service';
import type { SessionSearchService } from './search/session-search-service';
import type { SendResult } from './send/outgoing-message';
import type { SessionEvents } from './session-events';
import type { SessionInstance } from './session-instance';
import type { SessionRegistry } from './session-registry';
import type { SessionServices } from './session-services';
import type { SessionPersistenceService } from './store/session-persistence-service';
import type { SpareAgentSlot } from './turn/spare-agent-slot';
import type { SessionTranscriptConvergenceService } from './turn/transcript-convergence';

/**
 * What the modules of the session manager share. An operation is a function that takes this as its first
 * argument; `SessionManager` only forwards to those functions.
 */
export interface SessionContext {
  readonly sessions: SessionRegistry;
  readonly store: SessionPersistenceService;
  readonly events: SessionEvents;
  readonly services: SessionServices;
  readonly viewingTracker: ActiveViewingTracker;
  readonly authRequests: SessionAuthRequestService;
  readonly search: SessionSearchService;
  readonly spareAgent: SpareAgentSlot;
  /** By workspace root. */
  readonly configWatchers: Map<string, ConfigWatcher>;
  /** Connections whose credential was refreshed after an interruption, and that have completed no turn since. */
  readonly connectionAuthRecoveryAttempts: Set<string>;
  /** The day on which the user last heard that work which is due waits for a connection, by its slug. */
  readonly refusalsToldOn: Map<string, string>;
  readonly transcriptConvergence: SessionTranscriptConvergenceService;
  /** Sessions that have left the registry, but whose folders are not gone yet. */
  readonly deletingSessionIds: Set<string>;
  readonly log: Logger;
  /** Resolved by `initialize`. */
  claudeRuntimeConfig?: ClaudeRuntimeConfig;
  /** Set by `initialize`. */
  stopIdleEngineWatch?: () => void;
  /** Epoch milliseconds, made strictly increasing. */
  monotonic(): number;
  /** Queues a debounced write of the sidecar and updates the search entry. Never throws. */
  persistSession(session: SessionInstance): void;
  flushSession(sessionId: string): Promise<void>;
  /** Loads the transcript if it is not in memory, and refreshes the description from it. */
  ensureMessagesLoaded(session: SessionInstance): Promise<void>;
  stopGoalConvergenceWatch(sessionId: string): void;
  /** This and the two below start turns. They are here because a turn's end leads to the next one. */
  requestAgentWake(session: SessionInstance): void;
  sendMessage(
    sessionId: string,
    message: string,
    attachments?: FileAttachment[],
    storedAttachments?: StoredAttachment[],
    options?: SendMessageOptions,
  ): Promise<SendResult>;
  sendPendingInput(
    session: SessionInstance,
    input: PendingInput,
    priority?: SendPriority,
  ): Promise<SendResult>;
}
