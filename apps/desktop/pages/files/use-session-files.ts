import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { useCallback, useEffect, useRef, useState } from 'react';
import { getUserErrorMessage } from '../bridge-client/errors';
import { rpc } from '../bridge-client/requests';

interface FileList {
  files: WorkspaceFileItem[];
  loading: boolean;
  error?: string;
}

const NO_FILES: WorkspaceFileItem[] = [];

/** The files and links of all of a workspace's chats, or of one, newest first. During a `refresh` the old list stays. */
export function useSessionFiles(
  workspaceId: string | null | undefined,
  sessionId?: string,
): FileList & { refresh: () => Promise<void> } {
  const [answer, setAnswer] = useState<{ workspaceId: string; sessionId?: string; list: FileList }>();
  const latestRequest = useRef(0);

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

  useEffect(() => void refresh(), [refresh]);

  const list =
    answer && answer.workspaceId === workspaceId && answer.sessionId === sessionId
      ? answer.list
      : { files: NO_FILES, loading: Boolean(workspaceId) };
  return { ...list, refresh };
}
