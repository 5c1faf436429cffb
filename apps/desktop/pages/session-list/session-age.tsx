/*
 * Renders a compact age that is worked out again on a shared 30-second tick.
 */
import { useSyncExternalStore } from 'react';
import { formatCompactAge } from '../ui/compact-age';

const TICK_MS = 30_000;
const listeners = new Set<() => void>();
let timer: ReturnType<typeof setInterval> | undefined;

/** One timer serves every row. */
function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  timer ??= setInterval(() => {
    for (const notify of listeners) notify();
  }, TICK_MS);
  return () => {
    listeners.delete(listener);
    // The last row to leave stops the timer. It must become undefined again, or `??=` would not
    // start another.
    if (listeners.size > 0) return;
    clearInterval(timer);
    timer = undefined;
  };
}

export function SessionAge({ time }: { time: number }) {
  return useSyncExternalStore(subscribe, () => formatCompactAge(time));
}
