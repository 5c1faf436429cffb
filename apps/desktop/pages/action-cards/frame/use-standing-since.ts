import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Since when the button has stood where it is: as a card comes or goes, its neighbours move under the pointer. */
export function useStandingSince(button: RefObject<HTMLElement | null>): RefObject<number> {
  const since = useRef(Number.POSITIVE_INFINITY);
  const place = useRef<DOMRect>(undefined);
  useLayoutEffect(() => {
    const before = place.current;
    const now = button.current?.getBoundingClientRect();
    place.current = now;
    if (!now) return;
    // Less is the animation with which it comes.
    const stays = before && Math.hypot(now.x - before.x, now.y - before.y) <= now.width / 2;
    if (!stays) since.current = performance.now();
  });
  return since;
}
