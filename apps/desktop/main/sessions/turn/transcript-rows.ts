import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { buildTranscriptEntrySessionEvent } from '@ostral/core/sessions/session-event';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { SystemEntryFields } from '@ostral/core/transcript/system-subtypes';
import { runtimeSessionEntryId } from '../../session-runtime/local/runtime-binding';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** The ids of a row that the application makes itself. */
export function newRowIds(session: SessionInstance): Pick<SessionEntry, 'uuid' | 'session_id'> {
  return { uuid: generateMessageId(), session_id: runtimeSessionEntryId(session) };
}

/** Adds a row to the live transcript and shows it. Persisting is the caller's choice. */
export function appendEntry({ events }: SessionContext, session: SessionInstance, entry: SessionEntry): void {
  session.entries.push(entry);
  events.sendEvent(buildTranscriptEntrySessionEvent(session.id, entry), session.workspace.id);
}

export function emitOstralNotice(
  context: SessionContext,
  session: SessionInstance,
  notice: SystemEntryFields['ostral_notice'],
): void {
  appendEntry(context, session, {
    type: 'system',
    subtype: 'ostral_notice',
    ...notice,
    ...newRowIds(session),
  });
}

export function emitOstralError(
  context: SessionContext,
  session: SessionInstance,
  error: SystemEntryFields['ostral_error'],
): void {
  appendEntry(context, session, {
    type: 'system',
    subtype: 'ostral_error',
    ...withoutUndefined(error),
    ...newRowIds(session),
  });
}
