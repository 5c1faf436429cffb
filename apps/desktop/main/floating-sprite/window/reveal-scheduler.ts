import type { FocusedAppSnapshot } from '../focus/focused-app';
import { TimerSlot } from './timer-slot';

const HIDDEN_REVEAL_SETTLE_MS = 160;
const SYSTEM_OVERLAY_REVEAL_DELAY_MS = 250;

/** Holds a hidden sprite back until the focus is still and no overlay, such as Mission Control, is in the way. */
export class RevealScheduler {
  private readonly settle = new TimerSlot();
  private readonly overlayGuard = new TimerSlot();
  private pending: FocusedAppSnapshot | undefined;
  private overlayActive = false;

  constructor(private readonly reveal: (app: FocusedAppSnapshot) => void) {}

  private get isSystemOverlayBlocked(): boolean {
    return this.overlayActive || this.overlayGuard.isRunning;
  }

  schedule(app: FocusedAppSnapshot): void {
    this.pending = app;
    this.settle.cancel();
    if (this.isSystemOverlayBlocked) return;
    this.settle.after(HIDDEN_REVEAL_SETTLE_MS, () => {
      this.pending = undefined;
      this.reveal(app);
    });
  }

  cancel(): void {
    this.pending = undefined;
    this.settle.cancel();
    this.overlayGuard.cancel();
  }

  enterSystemOverlaySuppression(): void {
    this.cancel();
    this.overlayActive = true;
  }

  /** The overlay's own closing animation is waited out first. */
  beginSystemOverlayRevealDelay(): void {
    if (!this.overlayActive) return;
    this.overlayActive = false;
    this.overlayGuard.after(SYSTEM_OVERLAY_REVEAL_DELAY_MS, () => {
      if (this.pending) this.schedule(this.pending);
    });
  }

  reset(): void {
    this.cancel();
    this.overlayActive = false;
  }
}
