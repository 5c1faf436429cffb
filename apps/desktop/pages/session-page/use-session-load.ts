/*
 * Fetches a session's messages when they are not there yet, and tells the page whether that failed
 * and how to retry. Alongside, it marks the stages of the switch in the order mounted, loaded,
 * data ready, and then ends the timing.
 */
import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { useIsSessionLoaded } from '../stores/session/session-hooks';
import { useSessionStore } from '../stores/session/session-state';
import { sessionStore } from '../stores/session/session-store';
import { sessionSwitchTracker } from '../telemetry/session-switch-tracker';

/** Loads a session's transcript once the workspace's sessions are listed, and times the switch to it. */
export function useSessionLoad(sessionId: string) {
  const isHydrated = useSessionStore((state) => state.isHydrated);
  const isLoaded = useIsSessionLoaded(sessionId);
  // Holds the id and not a flag, so a late failure of session A is not shown for session B.
  const [failedId, setFailedId] = useState<string>();

  const load = useCallback(async () => {
    // Cleared first, so the error goes away while a retry is running.
    setFailedId(undefined);
    if (!(await sessionStore.ensureSessionMessagesLoaded(sessionId))) setFailedId(sessionId);
  }, [sessionId]);

  useEffect(() => {
    // A failure changes none of the dependencies, so it does not start another load by itself.
    if (isHydrated && !isLoaded) void load();
  }, [isHydrated, isLoaded, load]);

  useLayoutEffect(() => sessionSwitchTracker.markSessionSwitch(sessionId, 'panel.mounted'), [sessionId]);

  useEffect(() => {
    if (!isLoaded) return;
    sessionSwitchTracker.markSessionSwitch(sessionId, 'session.loaded');
    const frame = requestAnimationFrame(() => {
      sessionSwitchTracker.markSessionSwitch(sessionId, 'data.ready');
      sessionSwitchTracker.endSessionSwitch(sessionId);
    });
    // A switch or unmount before the frame cancels the last two marks for the session being left.
    return () => cancelAnimationFrame(frame);
  }, [sessionId, isLoaded]);

  return { hasFailed: !isLoaded && failedId === sessionId, retry: load };
}
