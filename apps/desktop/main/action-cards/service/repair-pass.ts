import type { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { resolveAwaitingAuth } from './awaiting-auth';
import { sendWithRetry } from './card-backend';
import { sendBudgetMs, timeoutError } from './execute-card';
import { SharedWork } from './keyed-work';
import type { ServiceContext } from './service-context';
import { info, warn } from './service-log';

const RECONCILE_HEADROOM_MS = 60_000;

/** Fails the cards that a crash or a lost write left in "executing", and looks again at the parked ones. */
export class RepairPass {
  private readonly reconciledWorkspaces = new Set<WorkspaceId>();
  private readonly reconcileInFlight = new SharedWork<void>();

  constructor(
    private readonly context: ServiceContext,
    private readonly executing: ReadonlySet<ActionCardId>,
    private readonly clock: () => Date,
  ) {}

  /** Once for each workspace. A pass that fails is run again by the next call. */
  async ensure(workspaceId: WorkspaceId): Promise<void> {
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

  private async sweep(workspaceId: WorkspaceId): Promise<boolean> {
    const { backend, integrations } = this.context;
    const cards = await backend.list(workspaceId, ['executing']);
    if (!cards.ok) return false;
    const now = this.clock().getTime();
    let all = true;
    for (const card of cards.value) {
      const { id } = card;
      const integration = integrations.get(card.kind);
      if (!integration || this.executing.has(id)) continue;
      const ageMs = now - card.latestEventCreatedAt.getTime();
      const cap = sendBudgetMs(integration) + RECONCILE_HEADROOM_MS;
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
