/*
 * Animates height changes with two layout effects that share one mutable record of the last key
 * and height. The observer effect keeps the height current, and the key effect reads it as the
 * starting point of the animation.
 */
import { useReducedMotion } from 'motion/react';
import { type RefObject, useLayoutEffect, useRef } from 'react';
import { useLatest } from '../ui/use-latest';

/** Eases a box to its new height when `contentKey` changes; otherwise it sizes itself. Every step is reported. */
export function useAnimatedHeight(
  contentKey: string,
  onHeightChange?: (delta: number) => void,
): RefObject<HTMLDivElement | null> {
  const boxRef = useRef<HTMLDivElement>(null);
  const shown = useRef<{ contentKey: string; height?: number }>({ contentKey }).current;
  const report = useLatest(onHeightChange);
  const isMotionReduced = useReducedMotion();

  useLayoutEffect(() => {
    const box = boxRef.current;
    if (!box) return;
    const observer = new ResizeObserver(() => {
      // The first measurement has no predecessor, so its delta is 0 and nothing is reported.
      const delta = box.offsetHeight - (shown.height ?? box.offsetHeight);
      shown.height = box.offsetHeight;
      if (delta !== 0) report.current?.(delta);
    });
    observer.observe(box);
    return () => observer.disconnect();
  }, [shown, report]);

  useLayoutEffect(() => {
    const box = boxRef.current;
    const hasChanged = shown.contentKey !== contentKey;
    // Stored before the early return, so a skipped change is not animated later when only the
    // motion setting changes.
    shown.contentKey = contentKey;
    if (!box || !hasChanged || shown.height === undefined || isMotionReduced) return;
    // The observer has not yet measured the new content, so `shown.height` is still the old
    // height.
    box.animate(
      { height: [`${shown.height}px`, `${box.offsetHeight}px`] },
      { duration: 100, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' },
    );
  }, [shown, contentKey, isMotionReduced]);

  return boxRef;
}
