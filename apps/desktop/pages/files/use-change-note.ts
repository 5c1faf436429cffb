import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { readFileTime, useLaterFileTime } from '../platform/use-file-time';
import { timeAgo } from './file-record';

/** Says that the user's own file is no longer what they attached, or that another report has taken the place of this one. */
export function useChangeNote(file: WorkspaceFileItem): string | undefined {
  const { source, isListedAgain, attachedAt, storedPath, originalPath, sessionId } = file;
  const path = source === 'attached' ? originalPath : isListedAgain && (originalPath ?? storedPath);
  const changedAt = useLaterFileTime(attachedAt, path, (place) => readFileTime(sessionId, place));
  return changedAt ? `Changed ${timeAgo(changedAt)}` : undefined;
}
