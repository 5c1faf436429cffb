/*
 * Changes a session's sidecar by applying a function to the value held at that moment, and saves
 * an engine binding found by recovery. Both go through the same read and immediate write. A
 * session without a sidecar gets an outcome that says so, and no sidecar is made for it.
 */
import { pickDefined } from '@ostral/core/records/pick';
import type { SdkTranscriptBinding } from '@ostral/shared/sessions/engine/sdk-session-store';
import { readLatestSidecar, readSidecarToChange } from '@ostral/shared/sessions/latest-sidecar';
import type { SessionPersistenceQueue } from '@ostral/shared/sessions/persistence-queue';
import type { OstralSidecar } from '@ostral/shared/sessions/sidecar';

export interface SessionAddress {
  workspaceRootPath: string;
  sessionId: string;
}

export type PersistOutcome = 'persisted' | 'missing_sidecar';

export type RecoveredBindingOutcome =
  { status: PersistOutcome } | { status: 'conflicting_sdk_session'; existingSdkSessionId: string };

/** Reads and changes sidecars through the persistence queue, so that no change undoes one not yet written. */
export class SidecarStore {
  constructor(private readonly queue: SessionPersistenceQueue) {}

  read({ workspaceRootPath, sessionId }: SessionAddress): OstralSidecar | null {
    return readLatestSidecar(workspaceRootPath, sessionId, this.queue);
  }

  readToChange({ workspaceRootPath, sessionId }: SessionAddress): OstralSidecar | null {
    return readSidecarToChange(workspaceRootPath, sessionId, this.queue);
  }

  /** Resolves once the change is on disk, and rejects when it could not be written. */
  async update(
    address: SessionAddress,
    change: (stored: OstralSidecar) => OstralSidecar,
  ): Promise<PersistOutcome> {
    // No await stands between this read and the call of `writeNow`, so no other code can change
    // the sidecar in between. That is why `change` must return its result directly and not a
    // promise.
    const stored = this.readToChange(address);
    if (!stored) return 'missing_sidecar';
    const { workspaceRootPath, sessionId } = address;
    await this.queue.writeNow({ workspaceRootPath, sessionId, sidecar: change(stored) });
    return 'persisted';
  }

  async storeRecoveredBinding(
    input: SessionAddress & SdkTranscriptBinding,
  ): Promise<RecoveredBindingOutcome> {
    const existingSdkSessionId = this.read(input)?.sdkSessionId;
    // With `a` stored, an input of `b` writes nothing and returns the conflict with `a`. The same
    // `a`, or no stored id, goes on to the update.
    if (existingSdkSessionId && existingSdkSessionId !== input.sdkSessionId) {
      return { status: 'conflicting_sdk_session', existingSdkSessionId };
    }
    const binding = pickDefined(input, ['sdkSessionId', 'sdkCwd']);
    return { status: await this.update(input, (stored) => ({ ...stored, ...binding })) };
  }
}
