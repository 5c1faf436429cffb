import { useCallback } from 'react';
import { useLatest } from './use-latest';

/** An event handler that keeps its identity and runs the latest render's code, for handing to a memoised child. */
export function useStableCallback<Args extends unknown[], Result>(
  handler: (...args: Args) => Result,
): (...args: Args) => Result {
  const latest = useLatest(handler);
  return useCallback((...args) => latest.current(...args), [latest]);
}
