import { useEffect, useRef } from 'react';
import { useSessionSelector } from '../stores/session/session-hooks';
import { useSessionFiles } from './use-session-files';

/** The files of one chat. They are listed again whenever a turn starts or ends, since both can add to them. */
export function useChatFiles(workspaceId: string, sessionId: string) {
  const { files, loading, error, refresh } = useSessionFiles(workspaceId, sessionId);
  const sessionState = useSessionSelector(sessionId, ({ runtime }) => runtime.sessionState);
  const listedState = useRef(sessionState);

  useEffect(() => {
    if (listedState.current === sessionState) return;
    listedState.current = sessionState;
    void refresh();
  }, [sessionState, refresh]);

  return { files, loading, error };
}
