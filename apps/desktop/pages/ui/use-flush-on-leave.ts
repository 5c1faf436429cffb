import { useEffect } from 'react';

const flushes = new Set<() => unknown>();

/**
 * Saves what still waits for a pause in typing when the screen goes away or the window closes. Keep `flush` stable. The
 * window stays until the promise that it answers has settled.
 */
export function useFlushOnLeave(flush: () => unknown): void {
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

/**
 * Has every field hand over its last words now. Call it before changing a text that the user may be typing in. Resolves
 * once they are saved.
 */
export async function flushTyping(): Promise<void> {
  await Promise.allSettled([...flushes].map((flush) => flush()));
}
