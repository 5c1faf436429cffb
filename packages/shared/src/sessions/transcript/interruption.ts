import { hasOpenGoal } from '@ostral/core/sessions/goal-commands';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { SystemEntryFields } from '@ostral/core/transcript/system-subtypes';
import { readTurns } from '@ostral/core/transcript/turns';

/** What a chat says of a turn that was stopped. */
export const INTERRUPTION_NOTICE: SystemEntryFields['ostral_notice'] = {
  message: 'Response interrupted',
  level: 'info',
  actions: [{ key: 'r', label: 'Retry', action: 'retry' }],
};

/** For a transcript whose last turn was under way as the application ended. The agent may have finished it even so. */
export function withInterruption(
  entries: readonly SessionEntry[],
  ids: Pick<SessionEntry, 'uuid' | 'session_id'>,
): SessionEntry[] {
  const turn = readTurns(entries, true).at(-1);
  if (!turn || turn.setback || (turn.answer && !hasOpenGoal(entries))) return [...entries];
  return [...entries, { type: 'system', subtype: 'ostral_notice', ...INTERRUPTION_NOTICE, ...ids }];
}
