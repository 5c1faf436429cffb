import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { useCallback, useEffect, useRef, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { ipcClient } from '../bridge-client/ipc-client';
import { rpc } from '../bridge-client/requests';
import { useNow } from '../ui/use-now';

interface FileList {
  files: WorkspaceFileItem[];
  loading: boolean;
  error?: string;
}

const NO_FILES: WorkspaceFileItem[] = [];

/**
 * The files and links of all of a workspace's chats, or of one, newest first. They are listed again whenever an agent stops:
 * a turn's files are on disk only by then. Until the answer the old list stays.
 */
export function useSessionFiles(workspaceId: string | null | undefined, sessionId?: string): FileList {
  const [answer, setAnswer] = useState<{ workspaceId: string; sessionId?: string; list: FileList }>();
  const latestRequest = useRef(0);
  // Draws their ages anew every minute.
  useNow();

  const refresh = useCallback(async () => {
    const request = ++latestRequest.current;
    if (!workspaceId) return;
    const list = await rpc('session.listFiles', { workspaceId, sessionId }).then(
      ({ files }) => ({ files, loading: false }),
      (error) => ({
        files: NO_FILES,
        loading: false,
        error: getUserErrorMessage(error) || 'Failed to load files',
      }),
    );
    if (request === latestRequest.current) setAnswer({ workspaceId, sessionId, list });
  }, [workspaceId, sessionId]);

  useEffect(() => {
    void refresh();
    return ipcClient.onSessionEvent((event) => {
      if (event.type !== 'ostral_update' || event.patch.kind !== 'session_state') return;
      if (event.patch.state !== 'running' && (!sessionId || event.sessionId === sessionId)) void refresh();
    });
  }, [refresh, sessionId]);

  return answer && answer.workspaceId === workspaceId && answer.sessionId === sessionId
    ? answer.list
    : { files: NO_FILES, loading: Boolean(workspaceId) };
}
