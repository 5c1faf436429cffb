import { toErrorMessage } from '@ostral/core/errors/error-message';
import {
  classifyIdleTimeout,
  type IdleTimeoutClassification,
  type IdleTimeoutEvidence,
} from './classify-idle-timeout';
import {
  type ConnectivityProbe,
  type ConnectivityProbeResult,
  MAX_PROBE_DETAIL_LENGTH,
} from './connectivity-probe';

interface WatchdogDeps {
  probe: ConnectivityProbe;
  isWaitingForUserInput: () => boolean;
  gatherEvidence: () => Partial<IdleTimeoutEvidence>;
  onTimeout: (classification: IdleTimeoutClassification, evidence: IdleTimeoutEvidence) => void;
}

/** The timers of a machine that has slept come due as it wakes, so a sleep counts for no more than this. */
const MAX_STEP_MS = 30_000;

/** Fires after a window of complete silence. It does not cap a turn that keeps producing events. */
export class IdleWatchdog {
  /** The window of the current turn; without one the watchdog is off. */
  idleTimeoutMs?: number;
  private timer?: NodeJS.Timeout;

  constructor(private readonly deps: WatchdogDeps) {}

  /** Starts the window again. This runs for every streamed delta, so it does nothing else. */
  arm(): void {
    this.clear();
    const { idleTimeoutMs } = this;
    if (!idleTimeoutMs || this.deps.isWaitingForUserInput()) return;
    this.wait(idleTimeoutMs, idleTimeoutMs, Date.now());
  }

  /** Also cancels a firing that is waiting for its probe. */
  clear(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  private wait(leftMs: number, idleTimeoutMs: number, armedAt: number): void {
    const stepMs = Math.min(leftMs, MAX_STEP_MS);
    this.timer = setTimeout(() => {
      if (leftMs > stepMs) this.wait(leftMs - stepMs, idleTimeoutMs, armedAt);
      else void this.fire(idleTimeoutMs, armedAt);
    }, stepMs);
  }

  private async fire(idleTimeoutMs: number, armedAt: number): Promise<void> {
    const firedTimer = this.timer;
    const waitingForUserInput = this.deps.isWaitingForUserInput();
    const observed = {
      ...this.deps.gatherEvidence(),
      idleTimeoutMs,
      idleActualMs: Date.now() - armedAt,
      waitingForUserInput,
    };
    const evidence = { ...observed, connectivity: waitingForUserInput ? undefined : await this.probe() };
    if (this.timer === firedTimer) this.deps.onTimeout(classifyIdleTimeout(evidence), evidence);
  }

  private async probe(): Promise<ConnectivityProbeResult> {
    try {
      return await this.deps.probe();
    } catch (error) {
      return { reachability: 'unknown', detail: toErrorMessage(error).slice(0, MAX_PROBE_DETAIL_LENGTH) };
    }
  }
}
