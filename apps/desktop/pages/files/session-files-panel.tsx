import { useEffect, useRef } from 'react';
import { useSessionSelector } from '../stores/session/session-hooks';
import { FilesPanelView } from './files-panel-view';
import { useSessionFiles } from './use-session-files';

/** The files of one chat. The list is fetched again whenever a turn starts or ends, since both can add to it. */
export function SessionFilesPanel({ workspaceId, sessionId }: { workspaceId: string; sessionId: string }) {
  const { files, loading, error, refresh } = useSessionFiles(workspaceId);
  const sessionState = useSessionSelector(sessionId, ({ runtime }) => runtime.sessionState);
  const listedState = useRef(sessionState);

  useEffect(() => {
    if (listedState.current === sessionState) return;
    listedState.current = sessionState;
    void refresh();
  }, [sessionState, refresh]);

  return (
    <FilesPanelView
      variant="embedded"
      files={files.filter((file) => file.sessionId === sessionId)}
      loading={loading}
      error={error}
    />
  );
}
