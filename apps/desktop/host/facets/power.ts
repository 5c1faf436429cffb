import type { Subscribable } from '../emitter';

export interface SleepBlocker {
  readonly id: number;
  /** False once stopped, and when the system did not grant the hold. */
  isStarted(): boolean;
  stop(): void;
}

export interface PowerFacet {
  preventDisplaySleep(): SleepBlocker;
}

export interface PowerMonitorFacet extends Subscribable<{ suspend: []; resume: [] }> {
  getIdleState(thresholdSeconds: number): 'active' | 'idle' | 'locked' | 'unknown';
}
