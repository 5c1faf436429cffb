import { MAX_INTERACTIVE_RECTS } from '@ostral/contract/floating-sprite';
import type { Rectangle } from '@ostral/contract/rectangle';
import { type RefObject, useEffect } from 'react';
import { ipcClient } from '../bridge-client/ipc-client';

/** Spread on an element that takes clicks. Everywhere else they go to the application below. */
export const hitArea = { 'data-hit-area': '' };

function measureHitAreas(root: HTMLElement): Rectangle[] {
  return [...root.querySelectorAll('[data-hit-area]')]
    .map((element) => element.getBoundingClientRect())
    .filter(({ width, height }) => width > 0 && height > 0)
    .slice(0, MAX_INTERACTIVE_RECTS)
    .map(({ x, y, width, height }) => ({
      x: Math.round(x),
      y: Math.round(y),
      width: Math.round(width),
      height: Math.round(height),
    }));
}

/** Tells the window where the hit areas are, at most once a frame and only when they changed. */
export function useHitAreaReports(rootRef: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const root = rootRef.current;
    if (!root) return;
    let reported = '[]';
    let frame = 0;

    const report = () => {
      const rects = measureHitAreas(root);
      const measured = JSON.stringify(rects);
      if (measured === reported) return;
      reported = measured;
      ipcClient.reportFloatingSpriteInteractiveRects(rects).catch(() => {
        reported = '';
      });
    };
    const reportSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(report);
    };

    // Items slide in by their style, and the composer grows with what is typed.
    const observer = new MutationObserver(reportSoon);
    observer.observe(root, { subtree: true, childList: true, attributeFilter: ['style', 'class'] });
    const listeners = new AbortController();
    for (const type of ['resize', 'input'])
      window.addEventListener(type, reportSoon, { signal: listeners.signal });
    return () => {
      observer.disconnect();
      listeners.abort();
      cancelAnimationFrame(frame);
    };
  }, [rootRef]);
}
