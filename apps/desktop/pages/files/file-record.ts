import { getFileExtension } from '@ostral/core/files/file-extensions';
import type { WorkspaceFileItem } from '@ostral/core/files/workspace-file-item';
import { formatDistanceToNowStrict } from 'date-fns';

export function isLink(file: WorkspaceFileItem): boolean {
  return file.source === 'work_result_link';
}

export function sessionLabel({ sessionName, sessionPreview }: WorkspaceFileItem): string {
  return sessionName || sessionPreview || 'Untitled session';
}

export function openChatLabel(file: WorkspaceFileItem): string {
  return `Open chat "${sessionLabel(file)}"`;
}

/** The name is the last resort, because that of a presented file is a title. */
export function fileExtension({ sessionRef, storedPath, name }: WorkspaceFileItem): string {
  return getFileExtension(sessionRef ?? storedPath ?? name);
}

function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export function fileMetaText({ size, attachedAt }: WorkspaceFileItem, showRelativeTime: boolean): string {
  return [
    size !== undefined && sizeText(size),
    showRelativeTime && formatDistanceToNowStrict(attachedAt, { addSuffix: true }),
  ]
    .filter(Boolean)
    .join(' · ');
}
