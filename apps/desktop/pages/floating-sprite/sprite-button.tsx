/*
 * Draws the sprite's button and passes its mouse presses to a SpriteGesture, which then follows
 * the pointer on the window. It answers in two ways: a click that stays single toggles the panel,
 * and a drag sends positions that are kept as state here. A position places the button by left and
 * top; null gives it back to the corner of its variant.
 */
import { type PanelVariant, SPRITE_SIZE } from '@ostral/contract/floating-sprite';
import { useEffect, useState } from 'react';
import { CompanionPicture } from '../heartbeat/companion/companion-picture';
import { useSpriteVisual } from '../heartbeat/companion/use-sprite-visual';
import { useIsAnyHeartbeatRunning } from '../heartbeat/heartbeat-state';
import { cn } from '../ui/cn';
import { type DragPosition, SpriteGesture } from './sprite-gesture';
import { togglePanel, useSpriteStore } from './sprite-store';

const IDLE_TURN_MS = 15_000;

/** It grows away from its corner, where the window would cut it off. */
const CORNER: Record<PanelVariant, string> = {
  'sidebar-right': 'top-0 left-0 origin-top-left',
  'sidebar-left': 'top-0 right-0 origin-top-right',
  popup: 'right-0 bottom-0 origin-bottom-right',
  'popup-left': 'bottom-0 left-0 origin-bottom-left',
};

export function SpriteButton({ variant, isPanelOpen }: { variant: PanelVariant; isPanelOpen: boolean }) {
  const { spriteId, hasUnread } = useSpriteStore((state) => state.config);
  const visual = useSpriteVisual({ hasUnread, isRunning: useIsAnyHeartbeatRunning() }, IDLE_TURN_MS);
  const [dragPosition, setDragPosition] = useState<DragPosition | null>(null);
  // One gesture serves all renders, because it remembers the first click of a possible double
  // click. Both handlers stay the same function throughout, so the ones given here never go stale.
  const [gesture] = useState(
    () => new SpriteGesture({ onClick: togglePanel, onDragPosition: setDragPosition }),
  );
  // Otherwise a click still waiting for its second half would toggle the panel after the button is
  // gone.
  useEffect(() => () => gesture.dispose(), [gesture]);

  return (
    <button
      type="button"
      aria-label="Open Heartbeat quick panel"
      aria-expanded={isPanelOpen}
      className={cn(
        'absolute max-h-full max-w-full rounded-lg',
        dragPosition
          ? 'cursor-grabbing'
          : ['cursor-pointer transition-[scale] duration-150 ease-out hover:scale-115', CORNER[variant]],
      )}
      style={{ width: SPRITE_SIZE, height: SPRITE_SIZE, left: dragPosition?.x, top: dragPosition?.y }}
      onMouseDown={({ button, screenX, clientX, currentTarget }) => {
        // Only the main button counts. The second argument is how far into the sprite the pointer
        // is: 30 on a button that starts at 10 gives 20. offsetLeft leaves out the growth on
        // hover, which a measured rectangle would include.
        if (button === 0) gesture.press(screenX, clientX - currentTarget.offsetLeft);
      }}
      onClick={({ detail }) => {
        // The gesture takes care of the mouse; this is for the keyboard and assistive technology.
        if (detail === 0) togglePanel();
      }}
    >
      {spriteId && <CompanionPicture spriteId={spriteId} visual={visual} className="size-full" />}
    </button>
  );
}
