import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { buildTranscriptEntrySessionEvent } from '@ostral/core/sessions/session-event';
import { generateMessageId } from '@ostral/core/transcript/message-id';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import type { SystemEntryFields } from '@ostral/core/transcript/system-subtypes';
import { runtimeSessionEntryId } from '../../session-runtime/local/runtime-binding';
import type { SessionContext } from '../session-context';
import type { SessionInstance } from '../session-instance';

/** The ids of a row that the application makes, with the uuid of the engine's own copy where there is one. */
export function newRowIds(
  session: SessionInstance,
  uuid = generateMessageId(),
): Pick<SessionEntry, 'uuid' | 'session_id'> {
  return { uuid, session_id: runtimeSessionEntryId(session) };
}

/** Adds a row to the live transcript and shows it, in place of the text streamed as `replaces`. The caller persists. */
export function appendEntry(
  { events }: SessionContext,
  session: SessionInstance,
  entry: SessionEntry,
  replaces?: string,
): void {
  session.entries.push(entry);
  events.sendEvent(buildTranscriptEntrySessionEvent(session.id, entry, replaces), session.workspace.id);
}

/** Rows are replaced, never changed, so whoever holds one can tell by identity whether it is still the same. */
export function replaceEntry(
  { events }: SessionContext,
  session: SessionInstance,
  index: number,
  entry: SessionEntry,
): void {
  const replaces = session.entries[index]?.uuid;
  session.entries[index] = entry;
  events.sendEvent(buildTranscriptEntrySessionEvent(session.id, entry, replaces), session.workspace.id);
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
