/*
 * Replaces a session's live entries with those of the engine's transcript once a turn is over, and
 * again on file changes while its latest goal is unresolved. refreshAfterComplete reconciles
 * first, because the decision to watch rests on the goal rows that this brings in. A reconcile
 * takes a snapshot, reads the file and puts the result in place only if the session has not moved
 * on meanwhile. A session has at most one watch, which ends with the goal, the session, a watcher
 * error or the time limit.
 */
import { watch } from 'node:fs';
import { basename, dirname } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { isSystemSubtypeEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { findLastAnswer, isTopLevelMessage } from '@ostral/core/transcript/turns';
import type { Logger } from '@ostral/shared/logging/logger';
import {
  localClaudeSdkRuntimeBindingFromSession,
  resolveLocalClaudeSdkTranscriptPath,
} from '../../session-runtime/local/runtime-binding';
import { isSessionActive } from '../session-activity';
import type { SessionInstance } from '../session-instance';
import type { SessionRegistry } from '../session-registry';
import type { SessionPersistenceService } from '../store/session-persistence-service';

/**
 * Every change starts the wait anew: changes at 0, 100 and 200 ms lead to a single read at about
 * 350 ms.
 */
const GOAL_CONVERGENCE_DEBOUNCE_MS = 150;
/**
 * Counted from the latest refresh that found the goal open, not from the start of the watch.
 */
const GOAL_CONVERGENCE_MAX_WATCH_MS = 60_000;

interface ConvergenceDeps {
  sessions: SessionRegistry;
  store: Pick<SessionPersistenceService, 'readCurrentTranscript'>;
  onEntriesReplaced(session: SessionInstance, before: readonly SessionEntry[]): void;
  /** The engine has not written down what it has said. */
  onEntriesLost(session: SessionInstance): void;
  log: Logger;
}

interface GoalWatch {
  watcher: { close(): void };
  capTimer: NodeJS.Timeout;
  /**
   * Absent until the first file change; clearTimeout accepts undefined.
   */
  debounceTimer?: NodeJS.Timeout;
}

function hasUnresolvedGoal({ entries }: SessionInstance): boolean {
  // Only the newest goal row counts: a finished goal followed by a new open one is unresolved, and
  // a chat without goal rows is not.
  const latest = entries.findLast((entry) => isSystemSubtypeEntry(entry, 'goal_status'));
  return latest !== undefined && latest.goalKind !== 'complete';
}

/** The new list, with the old objects of rows that are equal, so that what is known of those still holds. */
function keepEqualEntries(before: readonly SessionEntry[], after: readonly SessionEntry[]): SessionEntry[] {
  const known = new Map(before.map((entry) => [entry.uuid, entry]));
  // With u and a known, and u, a changed a and b read, the result holds the old object for u and
  // the new ones for the other two.
  return after.map((entry) => {
    const earlier = known.get(entry.uuid);
    return earlier && isDeepStrictEqual(earlier, entry) ? earlier : entry;
  });
}

/** Rows are never changed in place. */
function hasSameEntries(before: readonly SessionEntry[], after: readonly SessionEntry[]): boolean {
  // Comparing by identity is enough here, since keepEqualEntries has put the old objects back
  // wherever the content is equal.
  return before.length === after.length && before.every((entry, index) => entry === after[index]);
}

function engineSessionId(session: SessionInstance): string | undefined {
  return localClaudeSdkRuntimeBindingFromSession(session).sdkSessionId;
}

/**
 * Replaces the entries that were built from a turn's events with the engine's own record of it. The engine writes
 * a goal's outcome some time after the turn, so the file is watched while a goal is open.
 */
export class SessionTranscriptConvergenceService {
  private readonly watches = new Map<string, GoalWatch>();

  constructor(private readonly deps: ConvergenceDeps) {}

  async refreshAfterComplete(session: SessionInstance): Promise<void> {
    await this.reconcileFromAuthoritativeFile(session);
    await this.ensureGoalConvergenceWatch(session);
  }

  stop(sessionId: string): void {
    const goalWatch = this.watches.get(sessionId);
    if (!goalWatch) return;
    // Once the watch is out of the map, a late file event finds nothing and sets no new timer.
    this.watches.delete(sessionId);
    clearTimeout(goalWatch.debounceTimer);
    clearTimeout(goalWatch.capTimer);
    goalWatch.watcher.close();
  }

  private async reconcileFromAuthoritativeFile(session: SessionInstance): Promise<void> {
    // Without an engine session there is no file to read, and an active session is still adding
    // rows of its own.
    if (!engineSessionId(session) || isSessionActive(session)) return;
    const { sessions, log } = this.deps;
    const sessionId = session.id;
    // A copy, because rows are pushed and replaced in the live array itself. Without it the check
    // after the read would compare that array with itself and miss such changes.
    const before = [...session.entries];
    const generation = session.processingGeneration;

    const stored = await this.readEntries(session);
    // A failed read gives an empty list too, so it can never wipe the live entries. The session
    // may also have been removed during the read.
    if (stored.length === 0 || !sessions.has(sessionId)) return;
    const entries = keepEqualEntries(before, stored);
    if (hasSameEntries(before, entries)) return;

    // Whatever happened during the read is newer than the file.
    const staleRuntime = session.processingGeneration !== generation;
    // A notice pushed during the read makes five live rows against four in the snapshot, for
    // example. The retry then starts from a fresh snapshot and checks again whether the session is
    // active.
    if (staleRuntime || !hasSameEntries(before, session.entries)) {
      log.info('Skipping authoritative SDK transcript refresh because session advanced during read', {
        sessionId,
        staleRuntime,
      });
      // A new turn reads the file at its own end, but nothing does so after a card or a notice.
      return staleRuntime ? undefined : this.reconcileFromAuthoritativeFile(session);
    }
    const written = new Set(stored.map(({ uuid }) => uuid));
    const answer = findLastAnswer(before);
    // The latest answer decides whether the file can be used; if it is missing there, replacing
    // the list would drop it from the chat. With u, a, u2 and a2 live and only u and a in the
    // file, the list stays and u2 and a2 are marked as kept.
    if (answer && !written.has(answer.uuid)) {
      // Marked rows are copies, so whoever compares by identity sees that they changed.
      session.entries = before.map((entry) =>
        isTopLevelMessage(entry) && !written.has(entry.uuid) ? { ...entry, isKept: true } : entry,
      );
      log.warn('The engine has not written down its latest answer', { sessionId });
      return this.deps.onEntriesLost(session);
    }
    session.entries = entries;
    log.info('Refreshed completed turn from authoritative SDK transcript', {
      sessionId,
      entryCount: entries.length,
    });
    this.deps.onEntriesReplaced(session, before);
  }

  /** Empty when the transcript cannot be had. */
  private async readEntries(session: SessionInstance): Promise<SessionEntry[]> {
    try {
      const { messagesLoaded, transcript } = await this.deps.store.readCurrentTranscript(session);
      // A transcript reported as not loaded is treated like a failed read.
      return messagesLoaded ? transcript.entries : [];
    } catch (error) {
      this.warn('Failed to refresh completed turn from authoritative SDK transcript', session, error);
      return [];
    }
  }

  private async ensureGoalConvergenceWatch(session: SessionInstance): Promise<void> {
    const sdkSessionId = engineSessionId(session);
    if (!sdkSessionId || !hasUnresolvedGoal(session)) return;
    const existing = this.watches.get(session.id);
    if (existing) {
      // Restarts the full minute on the existing timer, so a further turn on the same goal
      // prolongs the watch instead of adding a second one.
      existing.capTimer.refresh();
      return;
    }

    // The handler returns nothing, so a failure leaves the path undefined and the check below ends
    // the attempt.
    const path = await resolveLocalClaudeSdkTranscriptPath(session).catch((error: unknown) =>
      this.warn('Failed to resolve SDK transcript path for goal convergence', session, error),
    );
    // All of this may have changed while the path was resolved. A session bound to another engine
    // session would have another file, and a second call may have set up the watch in the
    // meantime.
    const isStillWanted =
      this.deps.sessions.has(session.id) &&
      engineSessionId(session) === sdkSessionId &&
      hasUnresolvedGoal(session);
    if (!path || !isStillWanted || this.watches.has(session.id)) return;
    try {
      this.startWatch(session, path);
    } catch (error) {
      this.warn('Failed to watch SDK transcript for goal convergence', session, error);
    }
  }

  private startWatch(session: SessionInstance, path: string): void {
    // The directory is watched, so the file may also appear or be replaced later. The platform
    // does not give a file name with every event; one without a name is taken as possibly meant
    // for this file. Neither the watcher nor the timers keep the process alive.
    const watcher = watch(dirname(path), { persistent: false }, (_change, fileName) => {
      if (!fileName || fileName === basename(path)) this.onGoalConvergenceFileChange(session);
    }).on('error', () => this.stop(session.id));
    // When the time is up, one last read picks up whatever was written since the previous one.
    const capTimer = setTimeout(() => {
      this.stop(session.id);
      void this.reconcileFromAuthoritativeFile(session);
    }, GOAL_CONVERGENCE_MAX_WATCH_MS).unref();
    // Stored before the first reconcile, which looks the watch up by session id when it has to
    // stop it.
    this.watches.set(session.id, { watcher, capTimer });
    // An outcome written between the refresh and the start of the watcher would raise no event, so
    // the file is read once right away.
    void this.runGoalConvergenceReconcile(session);
  }

  private onGoalConvergenceFileChange(session: SessionInstance): void {
    const goalWatch = this.watches.get(session.id);
    if (!goalWatch) return;
    clearTimeout(goalWatch.debounceTimer);
    goalWatch.debounceTimer = setTimeout(
      () => void this.runGoalConvergenceReconcile(session),
      GOAL_CONVERGENCE_DEBOUNCE_MS,
    ).unref();
  }

  private async runGoalConvergenceReconcile(session: SessionInstance): Promise<void> {
    await this.reconcileFromAuthoritativeFile(session);
    // Checked after every read, whether or not it changed anything. A goal that is still open
    // leaves the watch running for the next change.
    if (!this.deps.sessions.has(session.id) || !hasUnresolvedGoal(session)) this.stop(session.id);
  }

  private warn(message: string, session: SessionInstance, error: unknown): void {
    this.deps.log.warn(message, { sessionId: session.id, error: toErrorMessage(error) });
  }
}
