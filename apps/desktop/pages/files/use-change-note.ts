import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { ipcClient } from '../bridge-client/ipc-client';
import { useLaterFileTime } from '../platform/use-file-time';
import { timeAgo } from './file-record';

/** Says that the user's own file is no longer what they attached, or that another report has taken the place of this one. */
export function useChangeNote(file: WorkspaceFileItem): string | undefined {
  const { source, isListedAgain, attachedAt, storedPath, originalPath } = file;
  const path = source === 'attached' ? originalPath : isListedAgain && (originalPath ?? storedPath);
  const changedAt = useLaterFileTime(attachedAt, path, ipcClient.readFileStats);
  return changedAt ? `Changed ${timeAgo(changedAt)}` : undefined;
}
