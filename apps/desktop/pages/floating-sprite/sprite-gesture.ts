import type { SpriteDragStart } from '@ostral/contract/floating-sprite';
import { ipcClient } from '../bridge-client/ipc-client';
import { addSample, animateSpringSettle, estimateReleaseVelocity, type PointerSample } from './flick-motion';

const DRAG_THRESHOLD_PX = 2;
const DOUBLE_CLICK_MS = 250;

export interface DragPosition {
  x: number;
  y: number;
}

interface GestureHandlers {
  onClick(): void;
  /** Null puts the sprite back in the corner that the layout gives it. */
  onDragPosition(position: DragPosition | null): void;
}

/** One press of the button, until its release. */
interface Press {
  screenX: number;
  /** From the sprite's left edge to the pointer. */
  offsetX: number;
  samples: PointerSample[];
  /** Set from asking for a drag until that is refused. */
  dragRequest?: Promise<SpriteDragStart | null>;
  drag?: SpriteDragStart;
}

/** Tells a click, a double click and a flick apart. A request that fails leaves the sprite where it was. */
export class SpriteGesture {
  private listeners: AbortController | undefined;
  private cancelSettle: (() => void) | undefined;
  private clickTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly handlers: GestureHandlers) {}

  press(screenX: number, offsetX: number): void {
    this.listeners?.abort();
    this.cancelSettle?.();
    this.listeners = new AbortController();
    const { signal } = this.listeners;
    const press: Press = { screenX, offsetX, samples: [] };
    window.addEventListener('mousemove', (event) => void this.move(press, event), { signal });
    window.addEventListener('mouseup', (event) => void this.release(press, event), { signal });
  }

  dispose(): void {
    this.listeners?.abort();
    this.cancelSettle?.();
    this.cancelClick();
  }

  private async move(press: Press, { screenX, timeStamp }: MouseEvent): Promise<void> {
    if (!press.dragRequest) {
      if (Math.abs(screenX - press.screenX) < DRAG_THRESHOLD_PX) return;
      this.cancelClick();
      press.dragRequest = ipcClient.startFloatingSpriteDrag().catch(() => null);
      press.drag = (await press.dragRequest) ?? undefined;
      if (!press.drag) press.dragRequest = undefined;
    }
    if (!press.drag) return;
    press.samples = addSample(press.samples, { timeMs: timeStamp, screenX });
    this.handlers.onDragPosition(positionUnder(screenX, press, press.drag));
  }

  private async release(press: Press, { screenX, timeStamp }: MouseEvent): Promise<void> {
    const { listeners } = this;
    listeners?.abort();
    // A drag that is granted only after the release must be ended all the same.
    const drag = await press.dragRequest;
    if (!drag) {
      this.handlers.onDragPosition(null);
      this.click();
      return;
    }
    const velocity = estimateReleaseVelocity(addSample(press.samples, { timeMs: timeStamp, screenX }));
    const drop = await ipcClient
      .endFloatingSpriteDrag({ cursorScreenX: screenX, velocityXPxPerSec: velocity })
      .catch(() => null);
    if (this.listeners !== listeners) return;
    if (!drop) {
      this.handlers.onDragPosition(null);
      return;
    }
    const { x, y } = positionUnder(screenX, press, drag);
    this.cancelSettle = animateSpringSettle({
      from: x,
      to: drop.targetSpriteLocalX,
      velocity,
      onStep: (position) => this.handlers.onDragPosition({ x: position, y }),
      onSettled: () => {
        // The layout with the new corner came before the drop's answer, so the sprite stays where it is.
        this.handlers.onDragPosition(null);
        ipcClient.commitFloatingSpriteFlick().catch(() => {});
      },
    });
  }

  private click(): void {
    if (this.clickTimer) {
      this.cancelClick();
      ipcClient.toggleFloatingSpriteCornerPreference().catch(() => {});
      return;
    }
    this.clickTimer = setTimeout(() => {
      this.clickTimer = undefined;
      this.handlers.onClick();
    }, DOUBLE_CLICK_MS);
  }

  private cancelClick(): void {
    clearTimeout(this.clickTimer);
    this.clickTimer = undefined;
  }
}

/** From the screen position, because the window moves under the pointer when the drag begins. */
function positionUnder(screenX: number, { offsetX }: Press, drag: SpriteDragStart): DragPosition {
  return { x: screenX - drag.windowBounds.x - offsetX, y: drag.spriteY };
}
