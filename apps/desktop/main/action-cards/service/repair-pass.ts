import type { ActionCard } from '@ostral/action-cards-core/action-card';
import type { AwaitedReplyOutcome } from '@ostral/action-cards-core/awaited-reply';
import type { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { resolveAwaitingAuth } from './awaiting-auth';
import { sendWithRetry } from './card-backend';
import { sendBudgetMs, timeoutError } from './execute-card';
import { SharedWork } from './keyed-work';
import type { SendEnding } from './send-endings';
import type { ServiceContext } from './service-context';
import { info, warn } from './service-log';

const RECONCILE_HEADROOM_MS = 60_000;

const RECORD_AGAIN_MS = 5000;
/** While nobody is signed in, the next try can be days away. */
const RECORD_AGAIN_MAX_MS = 5 * 60_000;
/** Signed out, held back by a proxy, late, or too many requests: another try may do. */
const PASSING_STATUSES = [401, 403, 408, 429];

export type RecordedSend = Pick<SendEnding, 'callId'> & { awaitedReply?: AwaitedReplyOutcome };

/** Final, so that one card which the backend no longer takes does not hold up the others for good. */
function isRefusal({ status = 500 }: { status?: number }): boolean {
  return status < 500 && !PASSING_STATUSES.includes(status);
}

/** Fails the cards that a crash or a lost write left in "executing", and looks again at the parked ones. */
export class RepairPass {
  private readonly reconciledWorkspaces = new Set<WorkspaceId>();
  private readonly reconcileInFlight = new SharedWork<void>();
  private endingsWrite: Promise<void> | undefined;
  private recordTimer: NodeJS.Timeout | undefined;
  private recordAgainMs = RECORD_AGAIN_MS;

  constructor(
    private readonly context: ServiceContext,
    private readonly executing: ReadonlyMap<ActionCardId, unknown>,
    private readonly clock: () => Date,
    private readonly onSendRecorded: (card: ActionCard, send: RecordedSend) => Promise<void>,
  ) {}

  /** Once for each workspace. A pass that fails is run again by the next call. */
  async ensure(workspaceId: WorkspaceId): Promise<void> {
    await this.recordEndings();
    if (this.reconciledWorkspaces.has(workspaceId)) return;
    await this.reconcileInFlight.join(workspaceId, async () => {
      const swept = await this.sweep(workspaceId);
      const rechecked = await resolveAwaitingAuth(this.context, workspaceId);
      if (swept && rechecked) this.reconciledWorkspaces.add(workspaceId);
    });
  }

  /** Runs the pass again, for a card that may be stranded now. */
  async repeat(workspaceId: WorkspaceId): Promise<void> {
    await this.ensure(workspaceId);
    this.reconciledWorkspaces.delete(workspaceId);
    await this.ensure(workspaceId);
  }

  recordSoon(): void {
    clearTimeout(this.recordTimer);
    this.recordTimer = setTimeout(() => void this.recordEndings(), this.recordAgainMs).unref();
  }

  /** One run at a time, as a second would tell the session twice. */
  recordEndings(): Promise<void> {
    this.endingsWrite ??= this.writeEndings().finally(() => {
      this.endingsWrite = undefined;
    });
    return this.endingsWrite;
  }

  /** Writes the endings that the backend could not be told of, until it has taken them. */
  private async writeEndings(): Promise<void> {
    const { backend, endings } = this.context;
    let isLeft = false;
    for (const { id, workspaceId, payload, callId } of endings.list()) {
      // The send still writes it itself.
      if (this.executing.has(id)) continue;
      const written = await sendWithRetry(() => backend.postStatus({ id, workspaceId }, payload));
      if (!written.ok && !isRefusal(written.error)) {
        isLeft = true;
        continue;
      }
      if (!written.ok) warn('the ending of a send was refused', { id, status: payload.status });
      else if (payload.status === 'executed') {
        const { current, awaitedReply } = written.value;
        await this.onSendRecorded(current, { awaitedReply, callId });
      }
      // Not before: the sweep would take the card for a stranded one.
      endings.forget(id);
    }
    this.recordAgainMs = isLeft ? Math.min(this.recordAgainMs * 2, RECORD_AGAIN_MAX_MS) : RECORD_AGAIN_MS;
    if (isLeft) this.recordSoon();
  }

  private async sweep(workspaceId: WorkspaceId): Promise<boolean> {
    const { backend, integrations } = this.context;
    const cards = await backend.list(workspaceId, ['executing']);
    if (!cards.ok) return false;
    const now = this.clock().getTime();
    let all = true;
    for (const card of cards.value) {
      const { id } = card;
      const integration = integrations.get(card.kind);
      if (!integration || this.executing.has(id) || this.context.endings.has(id)) continue;
      const ageMs = now - card.latestEventCreatedAt.getTime();
      const cap = sendBudgetMs(integration, card) + RECONCILE_HEADROOM_MS;
      if (ageMs <= cap) {
        // Another process may still be sending it. If none is, it must not stay like this until the next start.
        setTimeout(() => void this.repeat(workspaceId), cap - Math.max(ageMs, 0) + 1).unref();
        continue;
      }
      info('reconcile timeout sweep', { id, ageMs, cap, retrySafe: integration.retryOnTimeoutIsSafe });
      const written = await sendWithRetry(() =>
        backend.postStatus(card, { status: 'failed', sendError: timeoutError(integration) }),
      );
      if (written.ok) continue;
      warn('reconcile timeout sweep POST failed', { id });
      all = false;
    }
    return all;
  }
}
