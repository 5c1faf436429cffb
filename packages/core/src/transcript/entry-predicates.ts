/*
 * Type guards that narrow a transcript row to one system subtype. The named guards all delegate to
 * the generic one, so a true result gives callers that subtype's fields without a cast.
 */
import type { SessionEntry, SystemEntry } from './session-entry';
import type { SystemSubtype } from './system-subtypes';

export function isSystemSubtypeEntry<Subtype extends SystemSubtype>(
  entry: SessionEntry,
  subtype: Subtype,
): entry is Extract<SystemEntry, { subtype: Subtype }> {
  return entry.type === 'system' && entry.subtype === subtype;
}

export function isOstralErrorEntry(entry: SessionEntry): entry is SystemEntry<'ostral_error'> {
  return isSystemSubtypeEntry(entry, 'ostral_error');
}

export function isCompactBoundaryEntry(entry: SessionEntry): entry is SystemEntry<'compact_boundary'> {
  return isSystemSubtypeEntry(entry, 'compact_boundary');
}

export function isTaskNotificationEntry(entry: SessionEntry): entry is SystemEntry<'task_notification'> {
  return isSystemSubtypeEntry(entry, 'task_notification');
}

/**
 * Rows may spell the id either way; `taskId` wins unless it is null or undefined, and other rows
 * give undefined.
 */
export function getTaskNotificationTaskId(entry: SessionEntry): string | undefined {
  return isTaskNotificationEntry(entry) ? (entry.taskId ?? entry.task_id) : undefined;
}
