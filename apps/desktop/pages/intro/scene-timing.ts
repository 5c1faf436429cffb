import { useCallback, useEffect, useRef } from 'react';

export const SOFT_EASE_OUT = [0.16, 1, 0.3, 1] as const;

/** Runs an action after a delay, unless the scene has been removed by then. */
export function useSceneDelay(): (delayMs: number, action: () => void) => void {
  const timers = useRef<ReturnType<typeof setTimeout>[]>([]);
  useEffect(() => () => timers.current.forEach(clearTimeout), []);
  return useCallback((delayMs, action) => {
    timers.current.push(setTimeout(action, delayMs));
  }, []);
}
