/*
 * Keeps a small companion window attached to whatever window the user works in. Focus events
 * arrive through the follower: the same window on the same side moves the sprite along, and
 * anything else hides it and schedules a reveal. The anchor is set by publish and cleared by hide,
 * so it tells at any time whether the sprite shows. The surface is made at the first reveal,
 * survives hiding and is dropped when its window closes or is torn down. A drag runs from
 * startDrag through endDrag to commitFlick, and focus changes do not move the sprite meanwhile.
 */
import type { Unsubscribe } from '@ostral/contract/bridge/transport';
import {
  type FloatingSpriteConfig,
  type FloatingSpriteLayout,
  type QuickPanelState,
  SPRITE_SIZE,
  type SpriteDragStart,
  type SpriteDrop,
  type SpriteRelease,
} from '@ostral/contract/floating-sprite';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { SpriteCorner } from '@ostral/core/heartbeat/heartbeat-settings';
import type { Host } from '@ostral/host/host';
import { findRuntimePath } from '../../runtime/runtime-paths';
import { appKeyForEvent, type FocusedAppSnapshot, isSameRectangle } from '../focus/focused-app';
import { type FocusFollower, followFocus } from '../focus/follow-focus';
import { followLog } from '../follow-log';
import {
  chooseFlickCorner,
  computeDragSurface,
  computePlacement,
  type SpritePlacement,
  toLayout,
} from './placement';
import { RevealScheduler } from './reveal-scheduler';
import { type HitAreas, SpriteSurface } from './sprite-surface';
import { TimerSlot } from './timer-slot';

const FLICK_SETTLE_TWEEN_MS = 140;
/**
 * Ends a flick if commitFlick has not been called by then. Without it the enlarged window would go
 * on taking the pointer everywhere.
 */
const FLICK_COMMIT_TIMEOUT_MS = 800;

/** The application that the sprite shows at, with the placement that the page was last told. */
interface Anchor {
  app: FocusedAppSnapshot;
  /**
   * Compared with each new placement: on the same side the window glides or moves, on another it
   * is revealed afresh.
   */
  side: SpritePlacement['side'];
  /**
   * Kept so that getState and a page that has just loaded get the same layout that was last sent.
   */
  layout: FloatingSpriteLayout;
}

/** The companion's window: it follows the window in which the user works, and hides when there is none. */
export class FloatingSpriteWindowImpl {
  /** Where a main window draws its own sprite, in that window's coordinates. */
  sidebarSpriteRect: Rectangle | null = null;

  private readonly reveals = new RevealScheduler((app) => this.reveal(app));
  private readonly flickCommit = new TimerSlot();
  private stopFollowing: Unsubscribe | undefined;
  private surface: SpriteSurface | undefined;
  private config: FloatingSpriteConfig = { hasUnread: false };
  /**
   * Holds the corners by bundle id. An application without an entry uses the bottom right.
   */
  private corners = new Map<string, SpriteCorner>();
  /**
   * The window last reported, which may differ from the anchor's during a drag or before a reveal.
   * It is kept when Ostral's own window comes to the front, so the last foreign window can still
   * be asked for.
   */
  private focused: FocusedAppSnapshot | undefined;
  /** Set exactly while the sprite shows. */
  private anchor: Anchor | undefined;
  private panelOpen = false;
  /**
   * Count as hit areas only while the panel is open.
   */
  private interactiveRects: Rectangle[] = [];
  /**
   * Stays true after the release, until commitFlick or hide.
   */
  private dragging = false;

  private readonly follower: FocusFollower = {
    focused: (app) => this.follow(app),
    lostFocus: () => {
      this.focused = undefined;
      this.hide();
    },
    ownApplicationFocused: () => {
      this.reveals.reset();
      this.hide();
    },
    // The scheduler is suppressed first and the window destroyed after, so no reveal can start in
    // between.
    enterSystemOverlaySuppression: () => {
      this.reveals.enterSystemOverlaySuppression();
      // A window that is only hidden would still be caught by the overlay's animation.
      this.teardownWindow();
    },
    beginSystemOverlayRevealDelay: () => this.reveals.beginSystemOverlayRevealDelay(),
  };

  constructor(private readonly host: Host) {}

  enable(): void {
    const { floatingWindows, windowReader } = this.host;
    // A second call while following changes nothing, because the existing subscription is kept.
    if (floatingWindows && windowReader)
      this.stopFollowing ??= followFocus({ ...this.host, floatingWindows, windowReader }, this.follower);
    // The host has no reader when its executable was not built. Looking for it reports that.
    else if (floatingWindows) findRuntimePath(this.host.app, 'activeWindowHelperBinary');
    else followLog.warn('following is unavailable: this build cannot read the windows of other applications');
  }

  disable(): void {
    if (!this.stopFollowing) return;
    this.stopFollowing();
    this.stopFollowing = undefined;
    this.reveals.reset();
    this.teardownWindow();
  }

  /** Until the next change of focus. */
  hide(): void {
    // Also drops a reveal that is still pending, so whoever wants a new one has to schedule it
    // after this call.
    this.reveals.cancel();
    this.flickCommit.cancel();
    this.anchor = undefined;
    this.panelOpen = false;
    this.interactiveRects = [];
    this.dragging = false;
    this.surface?.hide();
    this.broadcastVisibility(false);
  }

  pushConfig(config: FloatingSpriteConfig): void {
    // Remembered even without a window, since reveal and the page's load event send it again.
    this.config = config;
    this.surface?.window.send('FLOATING_SPRITE_CONFIG', config);
  }

  getState(): QuickPanelState {
    const { anchor, config } = this;
    return { open: this.panelOpen, visible: anchor !== undefined, layout: anchor?.layout ?? null, config };
  }

  getLatestFocusedAppSnapshot(): FocusedAppSnapshot | undefined {
    return this.focused;
  }

  setPanelOpen(open: boolean): void {
    // Set before anything is published, because publish builds the layout from this flag.
    this.panelOpen = open;
    const { anchor, focused } = this;
    if (!anchor || !focused) return;
    const placement = this.place(focused);
    if (placement.side !== anchor.side) this.reveal(focused);
    else {
      this.publish(focused, placement);
      this.surface?.fadeRelocateToPlacement(placement.windowBounds);
    }
  }

  setInteractiveRects(rects: Rectangle[]): void {
    this.interactiveRects = rects;
  }

  getCornerPreference(bundleId: string): SpriteCorner {
    return this.corners.get(bundleId) ?? 'bottom-right';
  }

  setCornerPreference(bundleId: string, corner: SpriteCorner): void {
    // Goes through the setter for all corners, so that a sprite on show moves at once.
    this.setCornerPreferences({ ...Object.fromEntries(this.corners), [bundleId]: corner });
  }

  setCornerPreferences(corners: Record<string, SpriteCorner>): void {
    const before = this.corners;
    // Replaces the whole map: an application missing from the record goes back to the default
    // corner.
    this.corners = new Map(Object.entries(corners));
    const app = this.anchor?.app;
    // A running drag is left alone, because its release chooses the corner anyway.
    if (app && !this.dragging && before.get(app.bundleId) !== this.corners.get(app.bundleId))
      this.reveal(app);
  }

  /** Grows the window over the followed one, so that the page keeps the pointer wherever it goes. */
  startDrag(): SpriteDragStart | null {
    const { anchor, surface } = this;
    if (!anchor || !surface) return null;
    const { app } = anchor;
    const placement = this.place(app);
    // Only a sprite inside one of the two bottom corners can be dragged, as these are the places a
    // flick can end in.
    if (placement.side !== 'bl-in' && placement.side !== 'br-in') return null;
    // The flick before this one must not shrink the window under the pointer.
    this.flickCommit.cancel();
    this.dragging = true;
    if (this.panelOpen) {
      // The panel closes for the drag, and the page has to hear of it before the window grows.
      this.panelOpen = false;
      this.publish(app, placement);
    }
    const windowBounds = computeDragSurface(app, this.workAreaOf(app));
    surface.fadeRelocateToPlacement(windowBounds);
    // Turns the sprite's height into the enlarged window's own coordinates: a sprite at y 700 in a
    // window that starts at y 100 is at 600.
    return { windowBounds, bundleId: app.bundleId, spriteY: placement.sprite.y - windowBounds.y };
  }

  /** The window stays as it is while the page lets the sprite glide to its corner; `commitFlick` ends that. */
  endDrag(release: SpriteRelease): SpriteDrop | null {
    const { anchor, surface } = this;
    if (!this.dragging || !anchor || !surface) return null;
    const { app } = anchor;
    const corner = chooseFlickCorner(app, release);
    // Written before place, which reads it. It goes straight into the map, so when the same corner
    // later comes back through setCornerPreferences there is no difference and no second reveal.
    this.corners.set(app.bundleId, corner);
    this.publish(app, this.place(app));
    this.flickCommit.after(FLICK_COMMIT_TIMEOUT_MS, () => this.commitFlick());
    // The farthest left edge at which the sprite still fits in, or zero when the window is
    // narrower than the sprite.
    const rightEnd = Math.max(0, surface.window.getBounds().width - SPRITE_SIZE);
    return { bundleId: app.bundleId, corner, targetSpriteLocalX: corner === 'bottom-right' ? rightEnd : 0 };
  }

  commitFlick(): void {
    this.flickCommit.cancel();
    // The page and the timer may both get here. Whichever comes second finds the drag over and
    // does nothing.
    if (!this.dragging || !this.anchor) return;
    this.dragging = false;
    this.surface?.tweenToBounds(this.place(this.anchor.app).windowBounds, FLICK_SETTLE_TWEEN_MS);
  }

  private follow(app: FocusedAppSnapshot): void {
    // Recorded even during a drag, so that the latest window is known although the sprite stays
    // where it is.
    this.focused = app;
    if (this.dragging) return;
    const { anchor } = this;
    const placement = this.place(app);
    // False without an anchor. A change of side, window or application counts as a new place.
    const staysAttached =
      anchor?.side === placement.side &&
      anchor.app.windowId === app.windowId &&
      appKeyForEvent(anchor.app) === appKeyForEvent(app);
    if (staysAttached) {
      // Moving or resizing the followed window closes the panel. A mere change of title does not.
      if (!isSameRectangle(anchor.app.appRect, app.appRect)) this.panelOpen = false;
      this.publish(app, placement);
      this.surface?.moveTo(placement.windowBounds);
    } else {
      // Has to come before the scheduling, because hide cancels pending reveals and would undo it.
      if (anchor) this.hide();
      this.reveals.schedule(app);
    }
  }

  private reveal(app: FocusedAppSnapshot): void {
    this.surface ??= this.createSurface();
    const placement = this.place(app);
    // The anchor is set in the callback and not here, so getState does not report the sprite as
    // visible before the surface gets that far.
    this.surface?.revealAt(placement.windowBounds, () => {
      this.publish(app, placement);
      this.broadcastVisibility(true);
      this.pushConfig(this.config);
    });
  }

  private createSurface(): SpriteSurface | undefined {
    const { floatingWindows, appearance } = this.host;
    if (!floatingWindows) return undefined;
    // Hit areas are asked for through a function, so the surface sees the current drag and panel
    // state and not that of its creation.
    const surface = new SpriteSurface(floatingWindows, () => this.hitAreas());
    const { window } = surface;
    const stopFollowingAppearance = appearance.on('changed', (dark) =>
      window.send('SYSTEM_THEME_CHANGED', dark),
    );
    // Sends the page the current config and, if the sprite shows, its layout, since a newly loaded
    // page knows neither.
    window.on('loaded', () => {
      this.pushConfig(this.config);
      if (this.anchor) window.send('FLOATING_SPRITE_LAYOUT', this.anchor.layout);
    });
    // Without its page the window is an invisible obstacle. The next reveal makes a new one.
    window.on('crashed', () => window.destroy());
    window.on('closed', () => {
      stopFollowingAppearance();
      // After a teardown the field is already empty or holds a newer surface, and the late event
      // of the old window must not hide that one.
      if (this.surface !== surface) return;
      this.surface = undefined;
      this.hide();
    });
    return surface;
  }

  private teardownWindow(): void {
    const { surface } = this;
    this.focused = undefined;
    this.hide();
    // Emptied before the destruction, so that the closed handler recognizes the window as given up
    // and does not hide a second time.
    this.surface = undefined;
    surface?.window.destroy();
  }

  private hitAreas(): HitAreas {
    // The layout does not tell where a dragged sprite is, and its release must not go to another application.
    if (this.dragging) return 'everywhere';
    if (!this.anchor) return [];
    // The sprite itself takes the pointer whenever it shows, and the panel's rectangles are added
    // while it is open.
    return [this.anchor.layout.spriteRect, ...(this.panelOpen ? this.interactiveRects : [])];
  }

  private workAreaOf({ appRect }: FocusedAppSnapshot): Rectangle {
    // Uses the display that best matches the followed window, so the sprite changes screens along
    // with it.
    return this.host.displays.getMatching(appRect).workArea;
  }

  private place(app: FocusedAppSnapshot): SpritePlacement {
    return computePlacement(app, this.workAreaOf(app), this.getCornerPreference(app.bundleId));
  }

  private publish(app: FocusedAppSnapshot, placement: SpritePlacement): void {
    // Stores the layout before sending it, so what is remembered and what the page is told cannot
    // differ. Callers that change panelOpen have to do so first.
    this.anchor = { app, side: placement.side, layout: toLayout(placement, this.panelOpen) };
    this.surface?.window.send('FLOATING_SPRITE_LAYOUT', this.anchor.layout);
  }

  private broadcastVisibility(visible: boolean): void {
    // Goes to all windows of the host and not just the sprite's own.
    for (const window of this.host.windows.getAll()) window.send('FLOATING_SPRITE_VISIBILITY', visible);
  }
}
