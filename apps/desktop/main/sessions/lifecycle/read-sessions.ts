import type { FetchedSession, SessionHydrationPayload } from '@ostral/contract/resources/sessions';
import { chatOfDraft } from '@ostral/core/sessions/answer-draft';
import type { SessionListItem, SessionSnapshot } from '@ostral/core/sessions/session-list-item';
import { visibleSessionEntryText } from '@ostral/core/sessions/session-preview';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { getAllDraftFiles } from '@ostral/shared/config/draft-files';
import { getAllSessionDrafts } from '@ostral/shared/config/drafts';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { applyLoadedSessionState } from '../store/hydration-state';
import { refreshDescriptionFromEntries } from '../titles/description';

/** Newest first, without transcripts. */
export function getSessions({ sessions, events }: SessionContext, workspaceId?: string): SessionListItem[] {
  return sessions
    .list(workspaceId)
    .map((session) => events.buildSessionListItem(session))
    .sort((a, b) => (b.lastMessageAt ?? 0) - (a.lastMessageAt ?? 0));
}

export function getSessionHydrationPayload(
  context: SessionContext,
  workspaceId?: string,
): SessionHydrationPayload {
  // One that is no chat's is that of a task without one, or of a field elsewhere. Ids are unique, so it shows up in no other
  // workspace.
  const drafts = [...getAllSessionDrafts()].filter(([id, text]) => {
    const chat = context.sessions.get(chatOfDraft(id));
    return text && (!chat || chat.workspace.id === workspaceId);
  });
  const draftFiles = Object.entries(getAllDraftFiles()).filter(
    ([id]) => context.sessions.get(id)?.workspace.id === workspaceId,
  );
  return {
    sessions: getSessions(context, workspaceId),
    drafts: Object.fromEntries(drafts),
    draftFiles: Object.fromEntries(draftFiles),
  };
}

export async function getSession(
  context: SessionContext,
  sessionId: string,
): Promise<SessionSnapshot | null> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return null;
  await context.ensureMessagesLoaded(session);
  return context.events.buildSessionSnapshot(session);
}

/** In characters. It fills a window several times, and crosses to the page within a frame. */
const MAX_END_TEXT = 20_000;

function newestOf(entries: SessionEntry[], maxEntries: number): SessionEntry[] {
  let length = 0;
  const first = entries.findLastIndex((entry) => {
    length += visibleSessionEntryText(entry).length;
    return length > MAX_END_TEXT;
  });
  return entries.slice(Math.max(first, entries.length - maxEntries, 0));
}

/** Like `getSession`, but a long transcript is cut to its end, and is not read any further than that. */
export async function getSessionEnd(
  context: SessionContext,
  sessionId: string,
  maxEntries: number,
): Promise<FetchedSession | null> {
  const session = context.sessions.resolve(sessionId);
  if (!session) return null;
  const end = session.messagesLoaded ? [] : await context.store.readTranscriptEnd(session);
  if (end.length === 0) await context.ensureMessagesLoaded(session);
  const snapshot = context.events.buildSessionSnapshot(session);
  const entries = newestOf(end.length > 0 ? end : snapshot.entries, maxEntries);
  return end.length === 0 && entries.length === snapshot.entries.length
    ? snapshot
    : { ...snapshot, entries, isCutShort: true };
}

/** Drops the entries in memory for those on disk, but keeps what is added during the read. */
export async function reloadAuthoritativeSession(
  context: SessionContext,
  session: SessionInstance,
): Promise<void> {
  const known = new Set(session.entries.map(({ uuid }) => uuid));
  const result = await context.store.readCurrentTranscript(session);
  if (!result.messagesLoaded && session.entries.length > 0) return;
  for (const { uuid } of result.transcript.entries) known.add(uuid);
  const added = session.entries.filter(({ uuid }) => !known.has(uuid));
  applyLoadedSessionState(session, result);
  session.entries.push(...added);
  refreshDescriptionFromEntries(context, session);
}
