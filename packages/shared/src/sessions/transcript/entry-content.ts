import { isRecord } from '@ostral/core/json/is-record';
import type { ContentBlock } from '@ostral/core/transcript/content-block';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';

/** The blocks of a row. Rows whose content is plain text have none, and malformed blocks are left out. */
export function contentBlocksOf(entry: SessionEntry): ContentBlock[] {
  if (entry.type === 'system' || !Array.isArray(entry.message.content)) return [];
  return entry.message.content.filter((block) => isRecord(block));
}
