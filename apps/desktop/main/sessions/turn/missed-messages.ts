import { getLeadingSlashCommandName } from '@ostral/core/agent/slash-commands';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import type { SessionEntry, UserEntry } from '@ostral/core/transcript/session-entry';
import { isSetback, isUserMessage } from '@ostral/core/transcript/turns';
import type { MissedMessage } from '@ostral/shared/agent/chat-options';
import { prepareModelAttachmentsForSend } from '../send/model-attachments';
import type { SessionInstance } from '../session-instance';

/**
 * Those since the last message that the engine has. Later ones than the turn's own, or than the last setback if the
 * agent was woken, are still on their way. A compaction that was stopped is not made up for.
 */
function findMissedMessages(entries: readonly SessionEntry[], turnId: string): UserEntry[] {
  const own = entries.findIndex(({ uuid }) => uuid === turnId);
  const end = own < 0 ? entries.findLastIndex(isSetback) : own;
  const messages = entries.slice(0, Math.max(0, end)).filter(isUserMessage);
  return messages
    .slice(messages.findLastIndex(({ isUnsent }) => !isUnsent) + 1)
    .filter((entry) => getLeadingSlashCommandName(visibleSessionEntryText(entry)) !== 'compact');
}

/** The agent is to know every message that the user sees, also one that was stopped before it got there. */
export function prepareMissedMessages(session: SessionInstance, turnId: string): Promise<MissedMessage[]> {
  return Promise.all(
    findMissedMessages(session.entries, turnId).map(async (entry) => {
      const text = visibleSessionEntryText(entry);
      const { attachments = [] } = await prepareModelAttachmentsForSend(session, {
        message: text,
        storedAttachments: entry.ostral?.attachments,
        options: {},
      });
      return { uuid: entry.uuid, text, attachments };
    }),
  );
}
