import { createOstralContextBlock } from '@ostral/core/agent/context-block';
import { quoteName } from '@ostral/core/text/quoted-text';
import type { SessionInstance } from '../../session-instance';
import { ownFolderOf } from '../known-files';
import type { Note } from './note';

/** The user forks a chat to keep what was made there. All answers are older than the fork until it gives one itself. */
export function describeFork(session: SessionInstance): Note | undefined {
  const { entries, createdAt = 0 } = session;
  const answeredAt = entries.findLast(({ type }) => type === 'assistant')?.timestamp;
  if (!answeredAt || new Date(answeredAt).getTime() >= createdAt) return undefined;
  const text = `The user has forked this chat from another, to keep that as it is. The files in ${quoteName(ownFolderOf(session))} are copies for this chat. All others are those of the other chat, too: save what you change in one under a new name, unless the user wants that very file changed.`;
  return { contextBlocks: [createOstralContextBlock('forked', text)] };
}
