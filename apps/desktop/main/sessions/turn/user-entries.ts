/*
 * Puts a user's message into the session's rows and takes it from unsent to sent. The row starts
 * with isUnsent set, is appended or put in place of an older one, then persisted and flushed;
 * marking it sent later drops that flag. Its presentation lives twice, on the row as ostral and in
 * session.entryExtensionsByUuid under the row's uuid, so a change must reach both.
 */
import { parseGoalCommand } from '@ostral/core/sessions/goal-commands';
import type { SendMessageOptions } from '@ostral/core/sessions/pending-input';
import type { ContentBadge } from '@ostral/core/transcript/content-badge';
import type { UserEntry } from '@ostral/core/transcript/session-entry';
import type { StoredAttachment } from '@ostral/core/transcript/stored-attachment';
import type { OstralUserPresentation } from '@ostral/core/transcript/user-presentation';
import {
  buildModelDispatchInput,
  compileModelDispatchInputToOstralVisibleUserMessage,
} from '@ostral/shared/agent/dispatch/model-dispatch';
import { projectStoredAttachmentsForPresentation } from '@ostral/shared/sessions/transcript/entry-extensions';
import { composeSessionRuntimeUserEntryPolicy } from '../../session-runtime/launch/runtime-policy';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';
import { appendEntry, newRowIds, replaceEntry } from './transcript-rows';

interface UserMessage {
  turnId: string;
  runtimeText: string;
  userBadges: ContentBadge[];
  storedAttachments?: StoredAttachment[];
  replaces?: string;
  writtenAt?: number | string;
  options: Pick<SendMessageOptions, 'isFromUser'>;
}

function buildOstralUserPresentation({
  runtimeText,
  userBadges,
  storedAttachments,
  options,
}: UserMessage): OstralUserPresentation | undefined {
  const presentation = {
    ...(userBadges.length > 0 && { badges: [...userBadges] }),
    ...(storedAttachments?.length
      ? { attachments: projectStoredAttachmentsForPresentation(storedAttachments) }
      : {}),
    ...(options.isFromUser && runtimeText.includes('@') && { mayNameFiles: true }),
  };
  // An empty object is truthy and would pass the caller's check, leaving an empty presentation on
  // the row and in the sidecar.
  return Object.keys(presentation).length > 0 ? presentation : undefined;
}

/** The engine's transcript knows nothing of presentations, so the sidecar keeps them by the row's uuid. */
function storePresentation(
  session: SessionInstance,
  uuid: string,
  ostralUserPresentation: OstralUserPresentation,
): void {
  // Both levels are copied, so other rows and this row's other extensions survive. Spreading
  // undefined is harmless when nothing is stored yet.
  const extensions = session.entryExtensionsByUuid;
  session.entryExtensionsByUuid = {
    ...extensions,
    [uuid]: { ...extensions?.[uuid], ostralUserPresentation },
  };
}

/** Adds and shows the user's row and, in a session that works on a task, the goal that the message sets. */
export function applySessionTurnUserEntries(
  context: SessionContext,
  session: SessionInstance,
  message: UserMessage,
): void {
  const { turnId, runtimeText, replaces, writtenAt } = message;
  const ostral = buildOstralUserPresentation(message);
  if (ostral) storePresentation(session, turnId, ostral);
  const entry: UserEntry = {
    ...compileModelDispatchInputToOstralVisibleUserMessage(
      buildModelDispatchInput({ humanText: runtimeText }),
    ),
    ...newRowIds(session, turnId),
    timestamp: new Date().toISOString(),
    isUnsent: true,
    ...(writtenAt && { writtenAt }),
    ...(ostral && { ostral }),
  };
  // A uuid that matches no row gives -1, just as a missing replaces does, so the message is
  // appended rather than lost.
  const index = replaces ? session.entries.findLastIndex(({ uuid }) => uuid === replaces) : -1;
  if (index < 0) appendEntry(context, session, entry);
  else replaceEntry(context, session, index, entry);

  context.persistSession(session);
  // Until the engine has the message, a crash would take it.
  void context.flushSession(session.id);

  const { goalStatusRecording } = composeSessionRuntimeUserEntryPolicy(session);
  const goal = parseGoalCommand(runtimeText);
  // The user's row is already stored here, so a message that sets no goal still stands as an
  // ordinary row.
  if (goalStatusRecording !== 'enabled' || goal.kind !== 'set') return;
  appendEntry(context, session, {
    type: 'system',
    subtype: 'goal_status',
    goalKind: 'set',
    condition: goal.condition,
    timestamp: new Date().toISOString(),
    ...newRowIds(session),
  });
}

/** From here on the message is in the engine's transcript. */
export function markUserEntrySent(
  context: SessionContext,
  session: SessionInstance,
  entryUuid: string,
): void {
  const index = session.entries.findLastIndex(({ uuid }) => uuid === entryUuid);
  // Without a match the index is -1 and entries[-1] is undefined, so the type check below also
  // covers a missing row.
  const entry = session.entries[index];
  if (entry?.type !== 'user' || !entry.isUnsent) return;
  delete session.untoldContext?.[entryUuid];
  // With the key gone, a second call for the same row returns early and does not persist again.
  const { isUnsent: _unsent, ...sent } = entry;
  session.entries[index] = sent;
  context.persistSession(session);
}

export function updateUserEntryOstralPresentation(
  context: SessionContext,
  session: SessionInstance,
  entryUuid: string,
  patch: OstralUserPresentation,
): void {
  const index = session.entries.findLastIndex(({ uuid }) => uuid === entryUuid);
  const entry = session.entries[index];
  if (entry?.type !== 'user') return;
  // The merge is shallow: a patch with badges [b] over badges [a] leaves [b], while attachments
  // that the patch omits stay.
  const ostral = { ...entry.ostral, ...patch };
  session.entries[index] = { ...entry, ostral };
  storePresentation(session, entryUuid, ostral);
  context.events.sendUpdate(session, { kind: 'entry_ostral_presentation', entryUuid, ostral });
  context.persistSession(session);
}
