import { useEffect } from 'react';

/** Saves what still waits for a pause in typing when the screen goes away or the window closes. Keep `flush` stable. */
export function useFlushOnLeave(flush: () => void): void {
  useEffect(() => {
    window.addEventListener('beforeunload', flush);
    return () => {
      window.removeEventListener('beforeunload', flush);
      flush();
    };
  }, [flush]);
}
