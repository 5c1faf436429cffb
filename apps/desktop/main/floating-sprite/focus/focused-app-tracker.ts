/*
 * Turns repeated reads of the active window into events that are sent on a change and not on each
 * read. The timer and display changes both lead to `poll`, which hands a window to `observe`; that
 * sorts it by owner and picks the reporting method. `lastKey`, `lastTrackedWindow` and
 * `lastEmittedSource` are the shared memory that tells news from a repeat, while
 * `lastOverlayActive` follows the Dock by itself. Leaving a tracked window must clear the first
 * two, or a return to it would go unreported.
 */
import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import { Emitter } from '@ostral/host/emitter';
import type { ActiveWindow, WindowReaderFacet } from '@ostral/host/facets/window-reader';
import type { Host } from '@ostral/host/host';
import { followLog } from '../follow-log';
import type { FocusedAppEvent } from './focused-app';
import {
  computeIsFullScreen,
  isLikelyTransientSubWindow,
  isOwnApplication,
  MACOS_DOCK_BUNDLE_ID,
  shouldTrackFocusedExternalApp,
} from './tracking-rules';

const POLL_INTERVAL_MS = 100;

type UntrackableReason = 'invalid-active-window' | 'ignored-owner';

interface TrackerEvents {
  'focused-external-app-changed': [event: FocusedAppEvent];
  'system-overlay-active-changed': [active: boolean];
  'ostral-now-frontmost': [];
  'no-trackable-window': [reason: UntrackableReason];
}

/** Polls the frontmost window and tells only what changed. It runs once: following again takes a new one. */
export class FocusedAppTrackerImpl {
  private readonly events = new Emitter<TrackerEvents>();
  private running = false;
  private firstPoll = true;
  private lastKey: string | undefined;
  private lastTrackedWindow: ActiveWindow | undefined;
  private lastOverlayActive = false;
  private lastEmittedSource: 'external' | 'own' | 'none' | undefined;

  /**
   * Reads `events` while the fields are being set up, so it must stay below that declaration.
   */
  readonly on = this.events.on;

  constructor(
    private readonly host: Pick<Host, 'app' | 'displays'>,
    private readonly reader: WindowReaderFacet,
  ) {}

  start(): Unsubscribe {
    followLog.info('tracker started');
    this.running = true;
    void this.poll();
    const timer = setInterval(() => void this.poll(), POLL_INTERVAL_MS);
    const stopWatchingDisplays = this.host.displays.on('changed', () => {
      // The same window may need another place now.
      this.lastKey = undefined;
      void this.poll();
    });
    return () => {
      followLog.info('tracker stopped');
      this.running = false;
      clearInterval(timer);
      stopWatchingDisplays();
    };
  }

  private async poll(): Promise<void> {
    // Taken before the await, as other polls may start meanwhile. Without it, a lasting failure
    // would log a warning ten times a second.
    const { firstPoll } = this;
    this.firstPoll = false;
    const window = await this.reader.readActiveWindow().catch((error: unknown) => {
      if (firstPoll)
        followLog.warn(
          'cannot read the active window; this process may not have inherited the Accessibility permission',
          error,
        );
      return undefined;
    });
    // The read may end after stopping, and nothing may be sent then. `undefined` means that the
    // read failed and leaves the state alone; an empty result of another kind means that there is
    // no window.
    if (!this.running || window === undefined) return;
    if (window) this.observe(window);
    else this.reportUntrackable('invalid-active-window');
  }

  private observe(window: ActiveWindow): void {
    const { owner } = window;
    const overlay = owner.bundleId === MACOS_DOCK_BUNDLE_ID;
    if (overlay !== this.lastOverlayActive) {
      this.lastOverlayActive = overlay;
      followLog.info('system-overlay-active-changed', { active: overlay });
      this.events.emit('system-overlay-active-changed', overlay);
    }
    // The last test does nothing for a transient window, so the earlier one stays tracked. After a
    // window of 1200×800, another of the same application at 600×400 covers 240,000 of 960,000,
    // less than half, and is passed over.
    if (overlay) this.forgetWindow();
    else if (isOwnApplication(owner) || owner.name === this.host.app.getName()) this.reportOwnApplication();
    else if (!shouldTrackFocusedExternalApp(owner)) this.reportUntrackable('ignored-owner');
    else if (!isLikelyTransientSubWindow(window, this.lastTrackedWindow)) this.reportWindow(window);
  }

  private reportWindow(window: ActiveWindow): void {
    const { id: windowId, owner, title = '', url, bounds } = window;
    const { displays } = this.host;
    const display = displays.getMatching(bounds);
    const place = {
      bundleId: owner.bundleId,
      windowId,
      appRect: { x: bounds.x, y: bounds.y, width: bounds.width, height: bounds.height },
      displayId: display.id,
      isFullScreen: computeIsFullScreen(bounds, display, display.id === displays.getPrimary().id),
    };
    const event = { ...place, ownerName: owner.name, pid: owner.processId, title, ...(url && { url }) };
    const key = JSON.stringify(event);
    // The title, address and bounds are in the key, so a new title or a move by one pixel counts
    // as a change.
    if (key === this.lastKey) return;
    this.lastKey = key;
    this.lastTrackedWindow = window;
    this.lastEmittedSource = 'external';
    followLog.info('focused-external-app-changed', place);
    this.events.emit('focused-external-app-changed', event);
  }

  private reportOwnApplication(): void {
    this.forgetWindow();
    if (this.lastEmittedSource === 'own') return;
    this.lastEmittedSource = 'own';
    followLog.info('ostral-now-frontmost');
    this.events.emit('ostral-now-frontmost');
  }

  private reportUntrackable(reason: UntrackableReason): void {
    this.forgetWindow();
    // The reason is not compared: going from an ignored owner to no window sends nothing new.
    if (this.lastEmittedSource === 'none') return;
    this.lastEmittedSource = 'none';
    followLog.info('no-trackable-window', { reason });
    this.events.emit('no-trackable-window', reason);
  }

  /** So that the next trackable window is reported even when it is the same as before. */
  private forgetWindow(): void {
    this.lastKey = undefined;
    this.lastTrackedWindow = undefined;
  }
}
