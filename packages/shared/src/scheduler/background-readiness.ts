import { mainLog } from '../logging/logger';

const BACKGROUND_EXECUTION_STABLE_AWAKE_WINDOW_MS = 120_000;
const BACKGROUND_EXECUTION_EVENT_LOOP_GAP_THRESHOLD_MS = 90_000;

interface ReadinessState {
  suspended: boolean;
  lastResumeAt?: number;
  lastEventLoopGapAt?: number;
  lastCheckAt?: number;
}

interface UnstableWakeSignal {
  observedAtMs?: number;
  reason: 'recent_resume' | 'event_loop_gap';
}

/** `awakeForMs` is absent until the process has seen a wake. */
export type BackgroundExecutionReadiness =
  | { ok: true; awakeForMs?: number }
  | {
      ok: false;
      reason: 'suspended' | UnstableWakeSignal['reason'];
      retryAfterMs: number;
      awakeForMs?: number;
    };

interface PowerEvents {
  on(event: 'suspend' | 'resume', listener: () => void): unknown;
}

let readinessState: ReadinessState = { suspended: false };

function latestUnstableWakeSignal({ lastResumeAt, lastEventLoopGapAt }: ReadinessState): UnstableWakeSignal {
  return (lastEventLoopGapAt ?? -Infinity) > (lastResumeAt ?? -Infinity)
    ? { observedAtMs: lastEventLoopGapAt, reason: 'event_loop_gap' }
    : { observedAtMs: lastResumeAt, reason: 'recent_resume' };
}

function evaluateBackgroundExecutionReadiness(
  state: ReadinessState,
  now: number,
): BackgroundExecutionReadiness {
  const settleMs = BACKGROUND_EXECUTION_STABLE_AWAKE_WINDOW_MS;
  const { observedAtMs, reason } = latestUnstableWakeSignal(state);
  // One from the future was seen before the clock was set back, and says nothing any more.
  const awakeForMs = observedAtMs === undefined || observedAtMs > now ? undefined : now - observedAtMs;
  if (state.suspended) return { ok: false, reason: 'suspended', retryAfterMs: settleMs, awakeForMs };
  if (awakeForMs === undefined || awakeForMs >= settleMs) return { ok: true, awakeForMs };
  return { ok: false, reason, retryAfterMs: settleMs - awakeForMs, awakeForMs };
}

/** Called once at start-up, with the host's power events where it has them. */
export function installSystemWakeTracking(power: PowerEvents | undefined): void {
  readinessState = { suspended: false };
  if (!power) {
    mainLog.warn('[background-execution] No power events; only event-loop gap detection is used');
    return;
  }
  power.on('suspend', () => {
    readinessState.suspended = true;
    mainLog.info('[background-execution] System suspend observed');
  });
  power.on('resume', () => {
    readinessState.suspended = false;
    readinessState.lastResumeAt = Date.now();
    mainLog.info('[background-execution] System resume observed');
  });
}

/**
 * Whether unattended work may start. For two minutes after a wake it may not: the network is not back yet, and the
 * machine may only have woken for a moment. A long pause between two checks, by anyone, counts as a sleep.
 */
export function getBackgroundExecutionReadiness(now = Date.now()): BackgroundExecutionReadiness {
  const sinceLastCheck = now - (readinessState.lastCheckAt ?? now);
  if (sinceLastCheck > BACKGROUND_EXECUTION_EVENT_LOOP_GAP_THRESHOLD_MS)
    readinessState.lastEventLoopGapAt = now;
  readinessState.lastCheckAt = now;
  return evaluateBackgroundExecutionReadiness(readinessState, now);
}
