/*
 * Counts running sessions and holds at most one display-sleep blocker while the count is above
 * zero and the setting is on. Session events, the setting and init change that state and then call
 * update, which compares what is needed with what is held.
 */
import type { PowerFacet, SleepBlocker } from '@ostral/host/facets/power';
import { getSetting } from '@ostral/shared/config/settings';
import { mainLog } from '@ostral/shared/logging/logger';

/** Keeps the display awake while the agent works, when the user has asked for that. */
export class PowerManager {
  private blocker: SleepBlocker | undefined;
  private activeSessions = 0;
  /**
   * Stays false until init reads the setting; sessions started earlier are counted but block
   * nothing.
   */
  private keepAwake = false;

  constructor(private readonly power: PowerFacet) {}

  init(): void {
    this.keepAwake = getSetting('keepAwakeWhileRunning');
    mainLog.info('[power] Power manager initialized', { keepAwake: this.keepAwake });
    // A turn may have begun while the application was still starting.
    this.update();
  }

  onSessionStarted(): void {
    this.activeSessions++;
    this.update();
  }

  onSessionStopped(): void {
    // A stop without a matching start leaves the count at 0; at -1, the next start would bring it
    // only to 0 and block nothing.
    this.activeSessions = Math.max(0, this.activeSessions - 1);
    this.update();
  }

  setKeepAwakeSetting(enabled: boolean): void {
    this.keepAwake = enabled;
    mainLog.info('[power] Keep awake setting changed', { enabled, activeSessions: this.activeSessions });
    this.update();
  }

  cleanup(): void {
    this.activeSessions = 0;
    if (!this.blocker) return;
    this.blocker.stop();
    this.blocker = undefined;
    mainLog.info('[power] Cleaned up power save blocker on shutdown');
  }

  /**
   * Acts only on a change, so repeated calls are harmless: a second session finds the blocker held
   * and starts no other.
   */
  private update(): void {
    const needed = this.keepAwake && this.activeSessions > 0;
    if (needed && !this.blocker) {
      this.blocker = this.power.preventDisplaySleep();
      mainLog.info('[power] Started power save blocker', {
        id: this.blocker.id,
        activeSessions: this.activeSessions,
      });
    } else if (!needed && this.blocker) {
      this.blocker.stop();
      mainLog.info('[power] Stopped power save blocker', { id: this.blocker.id });
      // Cleared last, because the log line above still reads its id.
      this.blocker = undefined;
    }
  }
}
