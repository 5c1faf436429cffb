import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { useEffect, useState } from 'react';
import { ipcClient } from '../bridge-client/ipc-client';
import { useFileTime } from '../platform/use-file-time';

/** An image file as it is now, as a small data URL; undefined until it has been read, and when it cannot be. */
export function useFileThumbnail({
  storedPath,
  sessionId,
  sessionRef,
}: WorkspaceFileItem): string | undefined {
  const [dataUrl, setDataUrl] = useState<string>();
  const time = useFileTime(storedPath, ipcClient.readFileStats);

  useEffect(() => {
    if (storedPath && time === undefined) return;
    let wanted = true;
    const read = () => {
      if (sessionRef) return ipcClient.readSessionFileThumbnail(sessionId, sessionRef);
      return storedPath ? ipcClient.readFileThumbnail(storedPath) : undefined;
    };
    read()?.then(
      (url) => wanted && setDataUrl(url ?? undefined),
      (error) => console.debug('Failed to read a thumbnail:', error),
    );
    return () => {
      wanted = false;
    };
  }, [storedPath, sessionId, sessionRef, time]);

  return dataUrl;
}
