import { pickDefined } from '@ostral/core/records/pick';
import { materializePersistedPendingUserActionRequests } from '@ostral/core/sessions/pending-user-action-request';
import { SESSION_OWNED_FIELDS } from '@ostral/core/sessions/session-fields';
import { deriveLastMessageRole, deriveSessionPreview } from '@ostral/core/sessions/session-preview';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { findLastAnswer } from '@ostral/core/transcript/turns';
import { OSTRAL_SIDECAR_VERSION, type OstralSidecar } from '@ostral/shared/sessions/sidecar';
import { type StoredPendingInput, toStoredPendingInput } from '@ostral/shared/sessions/stored-pending-input';
import { buildLocalSdkTranscriptConvergenceSignature } from '@ostral/shared/sessions/transcript/convergence-signature';
import { buildOstralTranscriptExtensions } from '@ostral/shared/sessions/transcript/entry-extensions';
import { buildSessionFileRefOverrides } from '@ostral/shared/sessions/transcript/file-ref-overrides';
import {
  addMessagesAtEnd,
  buildOstralTranscriptInsertions,
} from '@ostral/shared/sessions/transcript/insertions';
import { localClaudeSdkSidecarBindingFields } from '../../session-runtime/local/runtime-binding';
import { isSessionActive } from '../session-activity';
import type { SessionInstance } from '../session-instance';

type StoredFields = Partial<OstralSidecar>;

/**
 * The whole chat, while no transcript of the engine's holds it: a cloud session has none, and another may have one with
 * nothing to show until the agent has said something.
 */
function entriesWithoutTranscript(session: SessionInstance): SessionEntry[] | undefined {
  const { entries } = session;
  const { sdkSessionId } = localClaudeSdkSidecarBindingFields(session);
  const hasTranscript = sdkSessionId !== undefined && entries.some(({ type }) => type === 'assistant');
  return entries.length > 0 && !hasTranscript ? [...entries] : undefined;
}

/**
 * From the moment at which a message is shown, since a crash can come before its turn begins, and until a command that
 * goes on in the background has ended, too.
 */
function isWorkUnderWay(session: SessionInstance): boolean {
  const newest = session.entries.at(-1);
  const isWaiting = newest?.type === 'user' && newest.isUnsent === true;
  return isSessionActive(session) || isWaiting || session.backgroundTasks.length > 0;
}

function buildSidecarTranscriptMetadataFromLoadedMessages(
  session: SessionInstance,
  run: string,
): StoredFields {
  const { entries } = session;
  return {
    customTitle: session.name,
    preview: deriveSessionPreview(entries) ?? session.preview,
    messageCount: entries.length,
    compactionCount: session.compactionCount,
    lastMessageAt: session.lastMessageAt,
    ...localClaudeSdkSidecarBindingFields(session),
    lastMessageRole: deriveLastMessageRole(entries),
    tokenUsage: session.tokenUsage,
    lastFinalMessageId: findLastAnswer(entries)?.uuid,
    entryExtensionsByUuid: buildOstralTranscriptExtensions(entries, session.entryExtensionsByUuid),
    ostralTranscriptInsertions: buildOstralTranscriptInsertions(entries),
    unsentEntries: entriesWithoutTranscript(session),
    turnOfRun: isWorkUnderWay(session) ? run : undefined,
    sessionFileRefsByToolUseId: buildSessionFileRefOverrides(entries),
    runtimeTranscriptSignature: buildLocalSdkTranscriptConvergenceSignature(entries),
  };
}

/** What only the transcript can tell stays as stored; what the session can know without it is the session's. */
function preserveSidecarTranscriptMetadataWithoutLoadedMessages(
  session: SessionInstance,
  stored: StoredFields,
): StoredFields {
  const binding = localClaudeSdkSidecarBindingFields(session);
  return {
    customTitle: session.name ?? stored.customTitle,
    preview: session.preview ?? stored.preview ?? deriveSessionPreview(session.entries),
    messageCount: stored.messageCount ?? session.messageCount ?? 0,
    compactionCount: stored.compactionCount ?? session.compactionCount,
    lastMessageAt: stored.lastMessageAt ?? session.lastMessageAt,
    sdkSessionId: binding.sdkSessionId ?? stored.sdkSessionId,
    sdkCwd: binding.sdkCwd ?? stored.sdkCwd,
    lastMessageRole: stored.lastMessageRole,
    tokenUsage: session.tokenUsage ?? stored.tokenUsage,
    ostralTranscriptInsertions: addMessagesAtEnd(stored.ostralTranscriptInsertions, session.entries),
    ...pickDefined(stored, [
      'lastFinalMessageId',
      'entryExtensionsByUuid',
      'unsentEntries',
      'turnOfRun',
      'sessionFileRefsByToolUseId',
      'runtimeTranscriptSignature',
    ]),
  };
}

/** Messages queued in an earlier run are in memory only once the session has been loaded. */
function pendingInputsToStore(session: SessionInstance, stored: StoredFields): StoredPendingInput[] {
  const own = session.pendingInputs.map(toStoredPendingInput);
  if (session.pendingInputsRestored) return own;
  const earlier = (stored.pendingInputs ?? []).filter((input) => !own.some(({ id }) => id === input.id));
  return [...earlier, ...own];
}

function formerSdkSessionIds(stored: StoredFields, current: string | undefined): string[] | undefined {
  const known = new Set([...(stored.formerSdkSessionIds ?? []), stored.sdkSessionId]);
  const former = [...known].filter((id) => id !== undefined).filter((id) => id !== current);
  return former.length > 0 ? former : undefined;
}

/** The whole sidecar of a session. Unless `hasTranscript`, the session's entries are not its conversation. */
export function rebuildSidecar(
  session: SessionInstance,
  stored: StoredFields,
  { run, hasTranscript }: { run: string; hasTranscript: boolean },
): OstralSidecar {
  const now = Date.now();
  const transcriptFields = hasTranscript
    ? buildSidecarTranscriptMetadataFromLoadedMessages(session, run)
    : preserveSidecarTranscriptMetadataWithoutLoadedMessages(session, stored);
  return {
    sidecarVersion: OSTRAL_SIDECAR_VERSION,
    sessionId: session.id,
    createdAt: session.createdAt ?? stored.createdAt ?? now,
    lastUsedAt: session.lastUsedAt ?? stored.lastUsedAt ?? now,
    ...transcriptFields,
    formerSdkSessionIds: formerSdkSessionIds(stored, transcriptFields.sdkSessionId),
    ...pickDefined(session, SESSION_OWNED_FIELDS),
    // Should the application end first, the next start shows that the work stands still. The turn's own end says better.
    ...(transcriptFields.turnOfRun === run && { hasUnread: true }),
    pendingInputs: pendingInputsToStore(session, stored),
    pendingUserActionRequests: materializePersistedPendingUserActionRequests(
      session.pendingUserActionRequests,
    ),
    ...pickDefined(stored, ['transcriptState', 'legacyDraftsNoticeShownAt']),
  };
}
