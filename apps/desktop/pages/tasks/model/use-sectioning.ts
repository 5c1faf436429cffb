import { useEffect, useMemo, useState } from 'react';
import { useDataStore } from '../../stores/data/data-state';
import type { Sectioning } from './section-tasks';
import { startOfDay } from './task-dates';

const DAY_CHECK_MS = 60_000;

/** Changes with the pending follow-ups, and when the day turns. */
export function useSectioning(): Sectioning {
  const continuations = useDataStore((state) => state.scheduledDispatches);
  const [now, setNow] = useState(() => startOfDay(Date.now()));
  useEffect(() => {
    // One timer set for midnight would be late by as long as the machine slept.
    const timer = setInterval(() => setNow(startOfDay(Date.now())), DAY_CHECK_MS);
    return () => clearInterval(timer);
  }, []);
  return useMemo(() => ({ now, continuations }), [now, continuations]);
}
