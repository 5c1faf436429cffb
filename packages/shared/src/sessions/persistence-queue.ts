import { writeFile } from 'node:fs/promises';
import { trace } from '@opentelemetry/api';
import { toError } from '@ostral/core/errors/error-message';
import { renameFile } from '../files/rename-file';
import { debug } from '../logging/debug';
import { reportError } from '../logging/error-reporter';
import { markSpanError } from '../telemetry/record-error';
import { ensureSessionDir, ostralSidecarPath } from './session-paths';
import type { OstralSidecar } from './sidecar';

export interface SessionPersistencePayload {
  sessionId: string;
  workspaceRootPath: string;
  sidecar: OstralSidecar;
}

interface Slot {
  sessionId: string;
  workspaceRootPath: string;
  pending?: OstralSidecar;
  timer?: NodeJS.Timeout;
  /** `done` resolves with the failure, if there was one. */
  inFlight?: { sidecar: OstralSidecar; done: Promise<Error | undefined> };
}

// Session ids are unique only within a workspace.
const slotKey = (workspaceRootPath: string, sessionId: string) => `${workspaceRootPath}\0${sessionId}`;

async function writeSidecarFile(
  { sessionId, workspaceRootPath }: Slot,
  sidecar: OstralSidecar,
): Promise<void> {
  const path = ostralSidecarPath(workspaceRootPath, sessionId);
  const span = trace.getTracer('persistence').startSpan('disk.write.session', {
    attributes: { 'disk.path': path, 'session.id': sessionId, 'workspace.root_path': workspaceRootPath },
  });
  try {
    ensureSessionDir(workspaceRootPath, sessionId);
    // Flushed, because a sidecar that a power cut leaves empty takes its chat off the list.
    await writeFile(`${path}.tmp`, `${JSON.stringify(sidecar, null, 2)}\n`, { flush: true });
    await renameFile(`${path}.tmp`, path);
    debug(`[PersistenceQueue] Wrote session ${sessionId}`);
  } catch (error) {
    markSpanError(span, error);
    throw error;
  } finally {
    span.end();
  }
}

/**
 * Keeps the latest sidecar of each session and writes it once the session has been quiet, one write at a time.
 * A sidecar whose write failed waits for the next flush. Without a workspace, an id names every session that has it.
 */
export class SessionPersistenceQueue {
  private readonly slots = new Map<string, Slot>();

  constructor(private readonly debounceMs = 500) {}

  /** The session's newest sidecar while that is not on disk yet. */
  peek(sessionId: string, workspaceRootPath: string): OstralSidecar | undefined {
    const slot = this.slots.get(slotKey(workspaceRootPath, sessionId));
    return slot?.pending ?? slot?.inFlight?.sidecar;
  }

  enqueue(payload: SessionPersistencePayload): void {
    this.accept(payload);
  }

  /** Enqueues and flushes. Unlike `flush`, it rejects when the write fails. */
  async writeNow(payload: SessionPersistencePayload): Promise<void> {
    const failure = await this.flushSlot(this.accept(payload));
    if (failure) throw failure;
  }

  /** Resolves with the failure, if there was one. */
  async flush(sessionId: string, workspaceRootPath?: string): Promise<Error | undefined> {
    const slots = this.slotsOf(sessionId, workspaceRootPath);
    const failures = await Promise.all(slots.map((slot) => this.flushSlot(slot)));
    return failures.find((failure) => failure !== undefined);
  }

  async flushAll(): Promise<void> {
    await Promise.all([...this.slots.values()].map((slot) => this.flushSlot(slot)));
  }

  /** Drops the waiting sidecar; a write under way goes on. */
  cancel(sessionId: string, workspaceRootPath?: string): void {
    for (const slot of this.slotsOf(sessionId, workspaceRootPath)) {
      if (!slot.pending) continue;
      clearTimeout(slot.timer);
      slot.pending = undefined;
      this.releaseIfIdle(slot);
      debug(`[PersistenceQueue] Cancelled pending write for session ${sessionId}`);
    }
  }

  async cancelAndWait(sessionId: string, workspaceRootPath?: string): Promise<void> {
    // Cancel again after each wait: a failed write puts its sidecar back.
    for (;;) {
      this.cancel(sessionId, workspaceRootPath);
      const writes = this.slotsOf(sessionId, workspaceRootPath).flatMap((slot) => slot.inFlight?.done ?? []);
      if (writes.length === 0) return;
      await Promise.all(writes);
    }
  }

  private slotsOf(sessionId: string, workspaceRootPath: string | undefined): Slot[] {
    return [...this.slots.values()].filter(
      (slot) =>
        slot.sessionId === sessionId &&
        slot.workspaceRootPath === (workspaceRootPath ?? slot.workspaceRootPath),
    );
  }

  private accept({ sessionId, workspaceRootPath, sidecar }: SessionPersistencePayload): Slot {
    const key = slotKey(workspaceRootPath, sessionId);
    const slot = this.slots.get(key) ?? { sessionId, workspaceRootPath };
    this.slots.set(key, slot);
    clearTimeout(slot.timer);
    slot.pending = sidecar;
    slot.timer = setTimeout(() => void this.flushSlot(slot), this.debounceMs);
    return slot;
  }

  /** Until all is written that there is by now. What changes meanwhile waits for its own write. */
  private async flushSlot(slot: Slot): Promise<Error | undefined> {
    const { inFlight, pending } = slot;
    if (inFlight) {
      const failure = await inFlight.done;
      if (!failure && !pending) return undefined;
      if (!slot.pending && !slot.inFlight) return failure;
    }
    // Another flush that waited for the same write may have started the next one already.
    return slot.inFlight?.done ?? this.writePending(slot);
  }

  private writePending(slot: Slot): Promise<Error | undefined> | undefined {
    const sidecar = slot.pending;
    if (!sidecar) return undefined;
    clearTimeout(slot.timer);
    slot.pending = undefined;
    const done = writeSidecarFile(slot, sidecar)
      .then(
        () => undefined,
        (error: unknown) => {
          slot.pending ??= sidecar;
          reportError(error, {
            'error.type': 'session_persistence_write_failed',
            'session.id': slot.sessionId,
          });
          return toError(error);
        },
      )
      .finally(() => {
        slot.inFlight = undefined;
        this.releaseIfIdle(slot);
      });
    slot.inFlight = { sidecar, done };
    return done;
  }

  private releaseIfIdle(slot: Slot): void {
    if (!slot.pending && !slot.inFlight) this.slots.delete(slotKey(slot.workspaceRootPath, slot.sessionId));
  }
}

export const sessionPersistenceQueue = new SessionPersistenceQueue();
