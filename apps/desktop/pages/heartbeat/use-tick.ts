import { useEffect, useState } from 'react';

/** Counts up from 0 while `active`, and holds its value otherwise. */
export function useTick(periodMs: number, active = true): number {
  const [tick, setTick] = useState(0);
  useEffect(() => {
    if (!active) return;
    const timer = setInterval(() => setTick((count) => count + 1), periodMs);
    return () => clearInterval(timer);
  }, [periodMs, active]);
  return tick;
}
