import { useCallback, useState } from 'react';
import { useLatest } from '../ui/use-latest';
import { rendererErrorReporter } from './error-reporter';
import { createSingleFlight } from './single-flight';

/** Runs an action once at a time. A failure is only reported, so the action itself has to tell the user. */
export function useAsyncAction<Args extends unknown[]>(action: (...args: Args) => unknown) {
  const [guard] = useState(createSingleFlight);
  const [pending, setPending] = useState(false);
  const latestAction = useLatest(action);
  const trigger = useCallback(
    (...args: Args) =>
      guard.run(async () => {
        setPending(true);
        try {
          await latestAction.current(...args);
        } catch (error) {
          rendererErrorReporter.reportError('useAsyncAction: action threw', error, {
            'error.type': 'async_action_failed',
          });
        } finally {
          setPending(false);
        }
      }),
    [guard, latestAction],
  );
  return { trigger, pending };
}
