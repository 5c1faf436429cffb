import type { Workspace } from '@ostral/core/config/stored-config';
import { linkToSession } from '@ostral/core/sessions/session-link';
import { withoutSpecialTags } from '@ostral/core/text/quoted-text';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { extractConversation } from '@ostral/shared/search/transcript-text';
import type { SessionMetadata } from '@ostral/shared/sessions/session-metadata';
import { listSessionsInSteps } from '@ostral/shared/sessions/storage';
import type { TranscriptLoadInput } from '../../sessions/store/transcript-loader';
import { formatTimeAgo } from './time-ago';

const MEANINGFUL_TRANSCRIPT_MIN_CHARS = 100;
/** The end of a chat tells what is settled, and what is still to do. */
const TRANSCRIPT_TRUNCATION_LIMIT = 2000;

/** What it has yet to answer would pass for unfinished, and the user would get two drafts of one mail. */
const STATES = {
  working: ', and its agent is still at work: leave what it was asked to it',
  waiting: ', and its agent goes on with what it was asked once the user has answered it there',
};

export interface DigestInput {
  workspace: Pick<Workspace, 'id' | 'rootPath'>;
  maxSessions: number;
  readTranscript(input: TranscriptLoadInput): Promise<readonly SessionEntry[]>;
  /** Undefined for a chat at rest. */
  stateOf(sessionId: string): keyof typeof STATES | undefined;
}

function isMeaningfulSession({ hidden, messageCount }: SessionMetadata): boolean {
  return !hidden && messageCount >= 2;
}

/**
 * Without the speaker, the agent's own "I will look again tomorrow" would be a promise of the user's, and without the day that
 * tomorrow would be counted from today.
 */
function describeSaid({ isUser, saidAt, text }: ReturnType<typeof extractConversation>[number]): string {
  const day =
    saidAt &&
    new Date(saidAt).toLocaleDateString('en-US', { weekday: 'short', month: 'short', day: 'numeric' });
  return `${isUser ? 'User' : 'Agent'}${day ? `, ${day}` : ''}: ${withoutSpecialTags(text)}`;
}

const lastActiveAt = (session: SessionMetadata) => session.lastMessageAt ?? session.lastUsedAt;

/** One entry for each of the user's latest real conversations, the newest first. */
export async function buildSessionDigest({
  workspace,
  maxSessions,
  readTranscript,
  stateOf,
}: DigestInput): Promise<string[]> {
  const stored = await listSessionsInSteps(workspace.rootPath);
  const sessions = stored.filter(isMeaningfulSession).sort((a, b) => lastActiveAt(b) - lastActiveAt(a));
  const entries: string[] = [];
  for (const session of sessions) {
    if (entries.length >= maxSessions) break;
    const { id, sdkSessionId, sdkCwd } = session;
    if (!sdkSessionId) continue;
    const said = extractConversation(
      await readTranscript({ workspaceRootPath: workspace.rootPath, sessionId: id, sdkSessionId, sdkCwd }),
      TRANSCRIPT_TRUNCATION_LIMIT,
    );
    if (said.map(({ text }) => text).join('\n').length < MEANINGFUL_TRANSCRIPT_MIN_CHARS) continue;
    const state = stateOf(id);
    entries.push(
      `## ${linkToSession(workspace.id, session)} [id: ${id}] (${formatTimeAgo(lastActiveAt(session))}${state ? STATES[state] : ''})\n${said.map(describeSaid).join('\n')}`,
    );
  }
  return entries;
}
