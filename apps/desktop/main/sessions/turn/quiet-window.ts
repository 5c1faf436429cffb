import type { TurnOutputTracker } from './terminal-state';

export const QUIET_WINDOW_FAST_BACKSTOP_MS = 5000;

/** Notices a finished answer after which the engine never reports the idle state that should end the turn. */
export class QuietWindowBackstop {
  private timer?: NodeJS.Timeout;

  constructor(private readonly onQuiet: () => void) {}

  /** Starts the window afresh, or leaves it off while the answer does not look finished. */
  arm(tracker: TurnOutputTracker): void {
    this.clear();
    if (tracker.isLikelyComplete())
      this.timer = setTimeout(this.onQuiet, QUIET_WINDOW_FAST_BACKSTOP_MS).unref();
  }

  clear(): void {
    clearTimeout(this.timer);
  }
}
