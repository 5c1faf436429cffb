import { useEffect, useRef } from 'react';
import { useSessionSelector } from '../stores/session/session-hooks';
import { useSessionFiles } from './use-session-files';

/** The files of one chat. They are listed again whenever its agent stops: a turn's files are on disk only by then. */
export function useChatFiles(workspaceId: string, sessionId: string) {
  const { files, loading, error, refresh } = useSessionFiles(workspaceId, sessionId);
  const sessionState = useSessionSelector(sessionId, ({ runtime }) => runtime.sessionState);
  const listedState = useRef(sessionState);

  useEffect(() => {
    if (listedState.current === sessionState) return;
    listedState.current = sessionState;
    if (sessionState !== 'running') void refresh();
  }, [sessionState, refresh]);

  return { files, loading, error };
}
