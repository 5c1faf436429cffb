import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';

/** A short plain-text excerpt of the latest message, for a notification. */
export function buildUnreadPreview({ entries }: { entries: readonly SessionEntry[] }): string | undefined {
  const latest = entries.findLast((entry) => visibleSessionEntryText(entry) !== '');
  return (latest && markdownPreview(visibleSessionEntryText(latest)).slice(0, 100)) || undefined;
}
