import {
  type FloatingSpriteLayout,
  type PanelRectangle,
  SPRITE_GAP,
  SPRITE_SIZE,
  type SpriteRelease,
} from '@ostral/contract/floating-sprite';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { SpriteCorner } from '@ostral/core/heartbeat/heartbeat-settings';
import type { FocusedAppSnapshot } from '../focus/focused-app';

const PAD_FULLSCREEN = 20;
const PANEL_W = 340;
const PANEL_MAX_H = 540;
const PANEL_MARGIN = 16;
const SIDEBAR_SPACE = PANEL_W + SPRITE_GAP + 8;
const FLICK_PROJECTION_TIME_SEC = 0.15;

type FollowedWindow = Pick<FocusedAppSnapshot, 'appRect' | 'isFullScreen'>;

/** In screen points. */
export interface SpritePlacement {
  /** The followed window's corner, and whether the sprite sits outside or inside it. */
  side: 'tr-out' | 'tl-out' | 'br-in' | 'bl-in';
  sprite: Rectangle;
  panel: PanelRectangle;
  /** Spans the panel also while that is closed, so that opening it never resizes the window. */
  windowBounds: Rectangle;
}

type RawPlacement = Omit<SpritePlacement, 'windowBounds'>;

const right = ({ x, width }: Rectangle) => x + width;
const bottom = ({ y, height }: Rectangle) => y + height;
const spriteAt = (x: number, y: number) => ({ x, y, width: SPRITE_SIZE, height: SPRITE_SIZE });
const insetOf = ({ isFullScreen }: FollowedWindow) => (isFullScreen ? PAD_FULLSCREEN : SPRITE_GAP);

function moved<Moved extends Rectangle>(rectangle: Moved, dx: number, dy: number): Moved {
  return { ...rectangle, x: rectangle.x + dx, y: rectangle.y + dy };
}

function union(a: Rectangle, b: Rectangle): Rectangle {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, width: Math.max(right(a), right(b)) - x, height: Math.max(bottom(a), bottom(b)) - y };
}

function clampRect(target: Rectangle, bounds: Rectangle): Rectangle {
  const x = Math.max(target.x, bounds.x);
  const y = Math.max(target.y, bounds.y);
  return {
    x,
    y,
    width: Math.max(1, Math.min(right(target), right(bounds)) - x),
    height: Math.max(1, Math.min(bottom(target), bottom(bounds)) - y),
  };
}

/** Nothing when there is no room on either side, or the window crosses an edge of the work area. */
function placeBeside(app: Rectangle, workArea: Rectangle): RawPlacement | undefined {
  const spaceRight = right(workArea) - right(app);
  const spaceLeft = app.x - workArea.x;
  const column = clampRect(app, workArea);
  const drop = SPRITE_SIZE + SPRITE_GAP;
  const height = Math.max(0, Math.min(PANEL_MAX_H, column.height - drop));
  const panel = { y: column.y + drop, width: PANEL_W, height };
  if (spaceLeft >= 0 && spaceRight >= SIDEBAR_SPACE) {
    const x = right(app) + SPRITE_GAP;
    return {
      side: 'tr-out',
      sprite: spriteAt(x, column.y),
      panel: { ...panel, x, variant: 'sidebar-right' },
    };
  }
  if (spaceRight < 0 || spaceLeft < SIDEBAR_SPACE) return undefined;
  const edge = app.x - SPRITE_GAP;
  return {
    side: 'tl-out',
    sprite: spriteAt(edge - SPRITE_SIZE, column.y),
    panel: { ...panel, x: edge - PANEL_W, variant: 'sidebar-left' },
  };
}

function placeInside(window: FollowedWindow, workArea: Rectangle, corner: SpriteCorner): RawPlacement {
  const { appRect } = window;
  const inset = insetOf(window);
  const spriteY = bottom(appRect) - SPRITE_SIZE - inset;
  const panelBottom = spriteY - SPRITE_GAP;
  const y = Math.max(workArea.y + PANEL_MARGIN, panelBottom - PANEL_MAX_H);
  const panel = { y, width: PANEL_W, height: Math.max(0, panelBottom - y) };
  if (corner === 'bottom-left') {
    const sprite = spriteAt(appRect.x + inset, spriteY);
    const x = Math.min(right(appRect) - PANEL_MARGIN - PANEL_W, sprite.x);
    return { side: 'bl-in', sprite, panel: { ...panel, x, variant: 'popup-left' } };
  }
  const sprite = spriteAt(right(appRect) - SPRITE_SIZE - inset, spriteY);
  const x = Math.max(workArea.x + PANEL_MARGIN, right(sprite) - PANEL_W);
  return { side: 'br-in', sprite, panel: { ...panel, x, variant: 'popup' } };
}

/** Beside the followed window where there is room, otherwise inside its bottom `corner`; always on screen. */
export function computePlacement(
  window: FollowedWindow,
  workArea: Rectangle,
  corner: SpriteCorner,
): SpritePlacement {
  const beside = window.isFullScreen ? undefined : placeBeside(window.appRect, workArea);
  const { side, sprite, panel } = beside ?? placeInside(window, workArea, corner);
  const bounds = union(sprite, panel);
  // The left and top edges win when it does not fit at all.
  const dx = Math.max(workArea.x - bounds.x, Math.min(0, right(workArea) - right(bounds)));
  const dy = Math.max(workArea.y - bounds.y, Math.min(0, bottom(workArea) - bottom(bounds)));
  return {
    side,
    sprite: moved(sprite, dx, dy),
    panel: moved(panel, dx, dy),
    windowBounds: moved(bounds, dx, dy),
  };
}

export function toLayout(placement: SpritePlacement, panelOpen: boolean): FloatingSpriteLayout {
  const { x, y } = placement.windowBounds;
  return {
    spriteRect: moved(placement.sprite, -x, -y),
    panelRect: moved(placement.panel, -x, -y),
    panelOpen,
  };
}

/** Reaches from the sprite's place in one bottom corner to its place in the other. */
export function computeDragSurface(window: FollowedWindow, workArea: Rectangle): Rectangle {
  const { x, y, width, height } = clampRect(window.appRect, workArea);
  const inset = insetOf(window);
  return {
    x: x + inset,
    y,
    width: Math.max(SPRITE_SIZE, width - 2 * inset),
    height: Math.max(SPRITE_SIZE, height - inset),
  };
}

/** By where the sprite was heading, so that a short, fast flick is enough. */
export function chooseFlickCorner({ appRect }: FollowedWindow, release: SpriteRelease): SpriteCorner {
  const projectedX = release.cursorScreenX + release.velocityXPxPerSec * FLICK_PROJECTION_TIME_SEC;
  return projectedX < appRect.x + appRect.width / 2 ? 'bottom-left' : 'bottom-right';
}
