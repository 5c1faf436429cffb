import { useEffect } from 'react';

const flushes = new Set<() => void>();

/** Saves what still waits for a pause in typing when the screen goes away or the window closes. Keep `flush` stable. */
export function useFlushOnLeave(flush: () => void): void {
  useEffect(() => {
    flushes.add(flush);
    window.addEventListener('beforeunload', flush);
    return () => {
      flushes.delete(flush);
      window.removeEventListener('beforeunload', flush);
      flush();
    };
  }, [flush]);
}

/** Has every field hand over its last words now. Call it before changing a text that the user may be typing in. */
export function flushTyping(): void {
  for (const flush of flushes) flush();
}
