import { getAllDraftFiles, setDraftFiles } from '@ostral/shared/config/draft-files';
import { getAllSessionDrafts, setSessionDraft } from '@ostral/shared/config/drafts';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

type Context = Pick<SessionContext, 'events'>;

/** What was typed into a field that has gone stands in the chat's message field. `from` has the ids of those drafts. */
export function addToDraft({ events }: Context, session: SessionInstance, from: readonly string[]): void {
  const drafts = getAllSessionDrafts();
  const text = [session.id, ...from].flatMap((id) => drafts.get(id) || []).join('\n\n');
  setSessionDraft(session.id, text);
  for (const id of from) setSessionDraft(id, '');
  // Also when nothing is saved: a window may hold words that are not.
  events.sendUpdate(session, { kind: 'draft_joined', text, from });
}

/** For a chat in whose place the user goes on in another one. */
export function handOverDraft(context: Context, from: SessionInstance, to: SessionInstance): void {
  addToDraft(context, to, [from.id]);
  const { [from.id]: files = [], [to.id]: others = [] } = getAllDraftFiles();
  if (files.length === 0) return;
  for (const [session, kept] of [[to, [...others, ...files]] as const, [from, []] as const]) {
    setDraftFiles(session.id, kept);
    context.events.sendUpdate(session, { kind: 'draft_files', files: [...kept] });
  }
}
