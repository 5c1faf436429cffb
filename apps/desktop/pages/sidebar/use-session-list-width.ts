/*
 * Holds the session list's width, restored from storage, and changes it by drag or by fixed steps.
 * startResize only sets a flag; the effect then listens on the document, so the drag goes on when
 * the pointer leaves the thin handle. A drag is saved once, at its end, and a step at once.
 */
import { type MouseEvent as ReactMouseEvent, useEffect, useState } from 'react';
import { storageKeys } from '../storage/storage-keys';
import { readStoredValue, writeStoredValue } from '../storage/stored-value';
import { useLatest } from '../ui/use-latest';

const DEFAULT_WIDTH = 280;
const MIN_WIDTH = 260;
const MAX_WIDTH = 480;
const CONTENT_RESERVE = 440;

function clampWidth(width: number): number {
  // The minimum is applied last and wins: a window of 800 caps the width at 360, while one of 600
  // would allow 160 and still gives 260.
  return Math.max(MIN_WIDTH, Math.min(width, MAX_WIDTH, window.innerWidth - CONTENT_RESERVE));
}

export function useSessionListWidth() {
  const [width, setWidth] = useState(() => readStoredValue(storageKeys.sessionListWidth, DEFAULT_WIDTH));
  const [isResizing, setResizing] = useState(false);
  const latestWidth = useLatest(width);

  useEffect(() => {
    if (!isResizing) return;
    const drag = new AbortController();
    // The pointer's x serves as the width, which holds because the column starts at the window's
    // left edge.
    document.addEventListener('mousemove', (event) => setWidth(clampWidth(event.clientX)), {
      signal: drag.signal,
    });
    document.addEventListener('mouseup', () => setResizing(false), { signal: drag.signal });
    Object.assign(document.body.style, { userSelect: 'none', cursor: 'col-resize' });
    // Runs on mouse up and also on an unmount in mid-drag, so the listeners and body styles never
    // outlive the drag. The ref supplies the final width, as the effect's own closure would hold
    // the one from the start.
    return () => {
      drag.abort();
      Object.assign(document.body.style, { userSelect: '', cursor: '' });
      writeStoredValue(storageKeys.sessionListWidth, latestWidth.current);
    };
  }, [isResizing, latestWidth]);

  return {
    sessionListWidth: width,
    isResizing,
    startResize(event: ReactMouseEvent): void {
      // Keeps the press from starting a text selection.
      event.preventDefault();
      setResizing(true);
    },
    resizeBy(delta: number): void {
      const next = clampWidth(width + delta);
      setWidth(next);
      writeStoredValue(storageKeys.sessionListWidth, next);
    },
  };
}
