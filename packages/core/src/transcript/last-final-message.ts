import type { SessionEntry } from './session-entry';

/** The id of the last assistant row that is not intermediate. */
export function findLastFinalMessageId(entries: readonly SessionEntry[]): string | undefined {
  // A row read from a damaged transcript may lack its message.
  return entries.findLast((entry) => entry.type === 'assistant' && entry.message?.stop_reason != null)?.uuid;
}
