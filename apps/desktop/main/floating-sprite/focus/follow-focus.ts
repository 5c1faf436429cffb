/*
 * Joins two sources of focus changes into calls on one follower. The tracker tells which window is
 * in front, and the system's activation notices tell only which application came forward, so
 * `focused` and `lostFocus` come from the tracker alone. Both sources can report the Dock, Ostral
 * itself and the end of an overlay, so a follower must bear repeated calls.
 */
import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import type { Host } from '@ostral/host/host';
import { followLog } from '../follow-log';
import type { FocusedAppSnapshot } from './focused-app';
import { FocusedAppTrackerImpl } from './focused-app-tracker';
import { isOwnApplication, MACOS_DOCK_BUNDLE_ID } from './tracking-rules';

type FocusSources = Required<Pick<Host, 'app' | 'displays' | 'floatingWindows' | 'windowReader'>>;

/** The same change may be told twice, once by each source. */
export interface FocusFollower {
  focused(app: FocusedAppSnapshot): void;
  /** Nothing in front can be followed. */
  lostFocus(): void;
  ownApplicationFocused(): void;
  enterSystemOverlaySuppression(): void;
  beginSystemOverlayRevealDelay(): void;
}

/** The system's notice comes at once, where the tracker is up to a poll late; following works without it. */
function followActivations(
  { floatingWindows }: FocusSources,
  follower: FocusFollower,
): Unsubscribe | undefined {
  try {
    return floatingWindows.onApplicationActivated((application) => {
      if (application.bundleId === MACOS_DOCK_BUNDLE_ID) follower.enterSystemOverlaySuppression();
      else if (isOwnApplication(application)) follower.ownApplicationFocused();
      else follower.beginSystemOverlayRevealDelay();
    });
  } catch (error) {
    followLog.warn('failed to subscribe to workspace notification', error);
    return undefined;
  }
}

export function followFocus(sources: FocusSources, follower: FocusFollower): Unsubscribe {
  const tracker = new FocusedAppTrackerImpl(sources, sources.windowReader);
  // The follower's methods are handed over as bare functions, detached from their object, so they
  // must not rely on `this`. `lostFocus` takes no parameter and thus ignores the reason sent with
  // the event.
  tracker.on('focused-external-app-changed', follower.focused);
  tracker.on('no-trackable-window', follower.lostFocus);
  tracker.on('ostral-now-frontmost', follower.ownApplicationFocused);
  tracker.on('system-overlay-active-changed', (active) =>
    active ? follower.enterSystemOverlaySuppression() : follower.beginSystemOverlayRevealDelay(),
  );
  const stopTracker = tracker.start();
  const stopActivations = followActivations(sources, follower);
  // The tracker stops first, and an error from the other source is caught, so the caller's own
  // clean-up goes on.
  return () => {
    stopTracker();
    try {
      stopActivations?.();
    } catch (error) {
      followLog.warn('failed to unsubscribe workspace notification', error);
    }
  };
}
