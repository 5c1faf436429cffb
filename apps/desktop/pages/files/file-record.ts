/*
 * Derives from a file record what the pages show or decide by: whether it is a link, its path,
 * extension and chat, and the line of details. Nothing is changed, and a missing field leads to
 * the next best one or to empty text.
 */
import { getFileExtension } from '@ostral/core/files/file-extensions';
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { formatDistanceToNowStrict } from 'date-fns';
import { formatByteSize } from '../viewers/format-byte-size';

export function isLink(file: WorkspaceFileItem): boolean {
  return file.source === 'work_result_link';
}

/**
 * An empty name is passed over like a missing one, which ?? would not do.
 */
export function sessionLabel({ sessionName, sessionPreview }: WorkspaceFileItem): string {
  return sessionName || sessionPreview || 'Untitled session';
}

export function openChatLabel(file: WorkspaceFileItem): string {
  return `Open chat "${sessionLabel(file)}"`;
}

/** Empty for a file that only the chat's folder has. */
export function ownPath({ originalPath, sessionRef, storedPath }: WorkspaceFileItem): string {
  // A stored path counts only when there is no session reference.
  return originalPath ?? ((!sessionRef && storedPath) || '');
}

/** The name is the last resort, because that of a presented file is a title. */
export function fileExtension({ sessionRef, storedPath, name }: WorkspaceFileItem): string {
  return getFileExtension(sessionRef ?? storedPath ?? name);
}

export const timeAgo = (time: number) => formatDistanceToNowStrict(time, { addSuffix: true });

export function fileMetaText({ size, attachedAt }: WorkspaceFileItem, showRelativeTime: boolean): string {
  // Compared with undefined so that a size of 0 is still formatted. A part that is left out takes
  // its separator with it.
  return [size !== undefined && formatByteSize(size), showRelativeTime && timeAgo(attachedAt)]
    .filter(Boolean)
    .join(' · ');
}
