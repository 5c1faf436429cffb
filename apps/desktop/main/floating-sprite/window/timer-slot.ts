export const TWEEN_FRAME_MS = 16;

/** Holds at most one timer. Starting another drops the one before, with whatever it was going to do. */
export class TimerSlot {
  private timer: NodeJS.Timeout | undefined;

  get isRunning(): boolean {
    return this.timer !== undefined;
  }

  after(delayMs: number, run: () => void): void {
    this.cancel();
    this.timer = setTimeout(() => {
      this.timer = undefined;
      run();
    }, delayMs);
  }

  everyFrame(run: () => void): void {
    this.cancel();
    this.timer = setInterval(run, TWEEN_FRAME_MS);
  }

  /** Gives `step` a blend from one value to another that eases out over the duration. */
  animate(
    durationMs: number,
    step: (blend: (from: number, to: number) => number) => void,
    done?: () => void,
  ) {
    const startedAt = performance.now();
    this.everyFrame(() => {
      const progress = Math.min(1, (performance.now() - startedAt) / durationMs);
      const eased = 1 - (1 - progress) ** 3;
      step((from, to) => from + (to - from) * eased);
      if (progress < 1) return;
      this.cancel();
      done?.();
    });
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
