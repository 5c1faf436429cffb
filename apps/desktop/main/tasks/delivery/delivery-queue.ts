import { toErrorMessage } from '@ostral/core/errors/error-message';
import { mainLog } from '@ostral/shared/logging/logger';
import { getBackgroundExecutionReadiness } from '@ostral/shared/scheduler/background-readiness';
import { SignedOutError } from '../../backend/signed-out-error';
import type { ConnectionAnswers } from '../../sessions/connections/can-reach-model';
import type { BackendAnswer } from '../backend-answer';

type MarkAnswer = { ok: boolean; status: number; body: string };

/** One kind of work that the backend holds until the desktop has delivered it. */
export interface Delivery<Entry> {
  /** For the log, such as "session wake". */
  name: string;
  pluralName: string;
  invalidates: readonly string[];
  listDue(now: Date, limit: number): Promise<BackendAnswer<Entry[]>>;
  /** Names the entry in the log, and tells one delivery from another. */
  identify(entry: Entry): Record<string, string>;
  /** Why the entry, though it is due, is not to be delivered any more. It has failed then. */
  findObstacle?(entry: Entry): Promise<string | undefined>;
  /** While it says no, the entry stays due. `answers` are those of this tick. */
  canDeliver(entry: Entry, answers: ConnectionAnswers): Promise<boolean>;
  /** Rejects with the reason when the entry did not reach its session. */
  deliver(entry: Entry): Promise<void>;
  markDispatched(entry: Entry): Promise<MarkAnswer>;
  markFailed(entry: Entry, failureMessage: string): Promise<MarkAnswer>;
}

const BATCH_SIZE = 10;
/** More the backend does not list. */
const MAX_LISTED = 100;

/** Delivers what is due, one entry at a time and each once, and reports every outcome to the backend. */
export class DeliveryQueue<Entry> {
  /** Entries that were delivered but whose mark failed. The backend lists them again, and only the mark is retried. */
  private readonly unmarked = new Set<string>();
  /** How many of those that were due last have to wait. They come first in the list, and must not keep the others out of it. */
  private waiting = 0;
  private running: { done: Promise<void>; controller: AbortController } | undefined;

  constructor(
    private readonly delivery: Delivery<Entry>,
    private readonly broadcastInvalidation: (resource: string) => void,
  ) {}

  /** Skipped, not queued, while an earlier tick runs. Nothing is delivered while the machine has only just woken. */
  async tick(now: Date): Promise<void> {
    if (this.running) return;
    const { ok: isReady, ...readiness } = getBackgroundExecutionReadiness();
    if (!isReady)
      mainLog.info(`[tasks] ${this.delivery.name} tick deferred - background execution not ready`, readiness);
    const controller = new AbortController();
    this.running = { done: this.deliverDue(now, isReady, controller.signal), controller };
    try {
      await this.running.done;
    } catch (error) {
      // Whatever is due waits for the next sign-in.
      if (!(error instanceof SignedOutError)) throw error;
    } finally {
      this.running = undefined;
    }
  }

  /** Lets the entry in hand finish. The rest of its batch stays due. */
  async interrupt(): Promise<void> {
    this.running?.controller.abort();
    await Promise.allSettled([this.running?.done]);
  }

  private async deliverDue(now: Date, isReady: boolean, signal: AbortSignal): Promise<void> {
    const due = await this.delivery.listDue(now, Math.min(BATCH_SIZE + this.waiting, MAX_LISTED));
    if (due.kind !== 'data') {
      mainLog.warn(`[tasks] list due ${this.delivery.pluralName} failed`, due);
      return;
    }
    this.waiting = 0;
    const answers: ConnectionAnswers = new Map();
    for (const entry of due.data) {
      const isDelivered = this.unmarked.has(this.keyOf(entry));
      const obstacle = isDelivered ? undefined : await this.delivery.findObstacle?.(entry);
      if (!isDelivered && !obstacle && !(isReady && (await this.delivery.canDeliver(entry, answers)))) {
        this.waiting += 1;
        continue;
      }
      if (signal.aborted) return;
      await (obstacle ? this.fail(entry, obstacle) : this.deliverOne(entry));
      for (const resource of this.delivery.invalidates) this.broadcastInvalidation(resource);
    }
  }

  private async deliverOne(entry: Entry): Promise<void> {
    const { delivery, unmarked } = this;
    const key = this.keyOf(entry);
    try {
      if (!unmarked.has(key)) await delivery.deliver(entry);
    } catch (error) {
      await this.fail(entry, toErrorMessage(error));
      return;
    }
    unmarked.add(key);
    if (await this.mark('dispatched', delivery.markDispatched(entry))) unmarked.delete(key);
  }

  private async fail(entry: Entry, error: string): Promise<void> {
    const { delivery } = this;
    mainLog.warn(`[tasks] ${delivery.name} delivery failed`, { ...delivery.identify(entry), error });
    await this.mark('failed', delivery.markFailed(entry, error));
  }

  private keyOf(entry: Entry): string {
    return JSON.stringify(this.delivery.identify(entry));
  }

  private async mark(outcome: 'dispatched' | 'failed', request: Promise<MarkAnswer>): Promise<boolean> {
    const { ok, ...details } = await request;
    if (!ok) mainLog.warn(`[tasks] mark ${this.delivery.name} ${outcome} failed`, details);
    return ok;
  }
}
