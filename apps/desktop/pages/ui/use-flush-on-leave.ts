import { useEffect } from 'react';

const flushes = new Set<() => unknown>();

/** Saves what is not saved yet when the window closes, which stays until the promise that `flush` answers has settled. */
export function flushOnClose(flush: () => unknown): () => void {
  flushes.add(flush);
  window.addEventListener('beforeunload', flush);
  return () => {
    flushes.delete(flush);
    window.removeEventListener('beforeunload', flush);
  };
}

/** As `flushOnClose`, and also when the screen goes away. Keep `flush` stable. */
export function useFlushOnLeave(flush: () => unknown): void {
  useEffect(() => {
    const release = flushOnClose(flush);
    return () => {
      release();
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
