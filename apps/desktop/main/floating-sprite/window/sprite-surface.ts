import { SPRITE_SIZE } from '@ostral/contract/floating-sprite';
import type { Rectangle } from '@ostral/contract/rectangle';
import type { FloatingWindow, FloatingWindowsFacet } from '@ostral/host/facets/floating-windows';
import { TimerSlot, TWEEN_FRAME_MS } from './timer-slot';

const FADE_MS = 160;
/** The page needs two frames to paint at a new size. */
const REVEAL_PAINT_SETTLE_MS = 2 * TWEEN_FRAME_MS;

/** Where the window takes clicks, in its own coordinates. */
export type HitAreas = Rectangle[] | 'everywhere';

/** The native floating window with its animations. It lets every click outside its hit areas through. */
export class SpriteSurface {
  readonly window: FloatingWindow;
  private readonly opacity = new TimerSlot();
  private readonly tween = new TimerSlot();
  private readonly cursorPoll = new TimerSlot();
  private clickThrough: boolean | undefined;

  constructor(
    private readonly floatingWindows: FloatingWindowsFacet,
    private readonly getHitAreas: () => HitAreas,
  ) {
    this.window = floatingWindows.create({
      page: { name: 'floating-sprite' },
      bounds: { x: 0, y: 0, width: SPRITE_SIZE, height: SPRITE_SIZE },
    });
    this.window.on('closeRequested', (event) => event.preventDefault());
    this.window.on('closed', () => this.stopTimers());
  }

  /** Fades in at `bounds` without taking the focus; if it shows elsewhere, it fades out there first. */
  revealAt(bounds: Rectangle, onPlace: () => void): void {
    const { window } = this;
    const place = () => {
      onPlace();
      window.setOpacity(0);
      window.setBounds(bounds);
      if (!window.isVisible()) window.showInactive();
      // Polled here, so that the window already takes the very first click, with no message from the page.
      this.cursorPoll.everyFrame(() => this.followCursor());
      this.opacity.after(REVEAL_PAINT_SETTLE_MS, () => this.fadeOpacity(1));
    };
    this.tween.cancel();
    if (window.isVisible() && window.getOpacity() > 0) this.fadeOpacity(0, place);
    else place();
  }

  moveTo(bounds: Rectangle): void {
    this.tween.cancel();
    this.window.setBounds(bounds);
  }

  /** Like `moveTo`, but a change of size is hidden until the page has caught up with it. */
  fadeRelocateToPlacement(bounds: Rectangle): void {
    const { width, height } = this.window.getBounds();
    if (width !== bounds.width || height !== bounds.height) {
      this.window.setOpacity(0);
      this.opacity.after(REVEAL_PAINT_SETTLE_MS, () => this.window.setOpacity(1));
    }
    this.moveTo(bounds);
  }

  tweenToBounds(target: Rectangle, durationMs: number): void {
    const start = this.window.getBounds();
    this.tween.animate(durationMs, (blend) => {
      const at = (key: keyof Rectangle) => Math.round(blend(start[key], target[key]));
      this.window.setBounds({ x: at('x'), y: at('y'), width: at('width'), height: at('height') });
    });
  }

  hide(): void {
    this.stopTimers();
    this.window.hide();
    this.window.setOpacity(1);
  }

  private fadeOpacity(target: number, done?: () => void): void {
    const start = this.window.getOpacity();
    this.opacity.animate(FADE_MS, (blend) => this.window.setOpacity(blend(start, target)), done);
  }

  private followCursor(): void {
    const areas = this.getHitAreas();
    const origin = this.window.getBounds();
    const cursor = this.floatingWindows.getCursorPosition();
    const x = cursor.x - origin.x;
    const y = cursor.y - origin.y;
    const isUnderCursor = (area: Rectangle) =>
      x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height;
    const clickThrough = areas !== 'everywhere' && !areas.some(isUnderCursor);
    if (clickThrough === this.clickThrough) return;
    this.clickThrough = clickThrough;
    this.window.setClickThrough(clickThrough);
  }

  private stopTimers(): void {
    for (const timer of [this.opacity, this.tween, this.cursorPoll]) timer.cancel();
  }
}
