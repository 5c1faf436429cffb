/*
 * Turns one session event into the next session record and a list of effects for the caller to
 * carry out. The reducers copy what they change and leave the old record intact, so the effects
 * can be worked out afterwards by comparing the record before with the one after. Streamed text
 * lives in the runtime apart from the entries until an entry replaces it or the turn goes idle.
 * Effects are only described here, not performed.
 */
import type { SessionEvent } from '@ostral/core/sessions/session-event';
import { deriveLastMessageRole } from '@ostral/core/sessions/session-preview';
import { isOstralErrorEntry } from '@ostral/core/transcript/entry-predicates';
import type { SessionEntry } from '@ostral/core/transcript/session-entry';
import { withoutEndedTasks } from './background-tasks';
import { type ClientSession, withRuntime } from './client-session';
import { foldGoalProjection } from './goal-projection';
import { reduceSessionPatch } from './reduce-session-patch';

export type SessionSideEffect =
  | { type: 'set_api_outage'; active: boolean }
  | { type: 'notify_browser_wait'; requestId: string; reason: string };

const OUTAGE_CODES = ['service_error', 'provider_error'];

/**
 * An error entry without a code is compared as an empty string, which matches neither code.
 */
function isOutageEntry(entry: SessionEntry): boolean {
  return isOstralErrorEntry(entry) && OUTAGE_CODES.includes(entry.errorCode ?? '');
}

/** Touches nothing but `runtime.streaming`, so a delta costs the same however long the transcript is. */
function reduceTextDelta(
  session: ClientSession,
  event: Extract<SessionEvent, { type: 'text_delta' }>,
): ClientSession {
  const { targetUuid, parentToolUseId, delta } = event;
  const { streaming } = session.runtime;
  // A steered-in message starts a new text without the turn ending in between.
  const text = streaming?.targetUuid === targetUuid ? streaming.text + delta : delta;
  // An empty text becomes null, so a stream that exists has at least one character. With `Hi` held
  // for one target, a further `!` gives `Hi!`, while `!` for another target gives just `!`.
  return withRuntime(session, {
    streaming: text ? { targetUuid, text, ...(parentToolUseId && { parentToolUseId }) } : null,
  });
}

function reduceTranscriptEntry(
  session: ClientSession,
  { entry, replaces }: Extract<SessionEvent, { type: 'transcript_entry' }>,
): ClientSession {
  const { streaming, goalProjection, backgroundTasks } = session.runtime;
  // Only the new entry is examined; when it yields no role, the earlier one stands.
  const lastMessageRole = deriveLastMessageRole([entry]) ?? session.lastMessageRole;
  const index = replaces ? session.entries.findLastIndex(({ uuid }) => uuid === replaces) : -1;
  // The check for a negative index matters: `with(-1, entry)` would overwrite the last entry
  // instead of failing. An entry whose target is not in the list is appended.
  const entries = index < 0 ? [...session.entries, entry] : session.entries.with(index, entry);
  // The goal and the tasks are carried forward from this one entry, without going through the
  // transcript again.
  return withRuntime(
    { ...session, entries, lastMessageRole },
    {
      streaming: replaces && replaces === streaming?.targetUuid ? null : streaming,
      goalProjection: foldGoalProjection(goalProjection, entry),
      backgroundTasks: withoutEndedTasks(backgroundTasks, entry),
    },
  );
}

function reduceSessionEvent(session: ClientSession, event: SessionEvent): ClientSession {
  switch (event.type) {
    case 'text_delta':
      return reduceTextDelta(session, event);
    case 'transcript_entry':
      return reduceTranscriptEntry(session, event);
    case 'ostral_update':
      return reduceSessionPatch(session, event.patch);
    default:
      return session;
  }
}

function sideEffectsOf(
  before: ClientSession,
  after: ClientSession,
  event: SessionEvent,
): SessionSideEffect[] {
  if (event.type === 'transcript_entry')
    return isOutageEntry(event.entry) ? [{ type: 'set_api_outage', active: true }] : [];
  if (event.type !== 'ostral_update') return [];

  const { patch } = event;
  // The same patch also adds a pending request to the record; this effect comes on top of that.
  if (patch.kind === 'browser_wait_for_user')
    return [{ type: 'notify_browser_wait', requestId: patch.requestId, reason: patch.reason }];
  // Only the step into idle counts, so a repeated idle patch yields no second effect.
  if (patch.kind === 'session_state' && patch.state === 'idle' && before.runtime.sessionState !== 'idle') {
    // The turn that an outage broke goes idle too, and that is no sign of recovery.
    const lastEntry = after.entries.at(-1);
    // A turn that ends with an empty transcript also counts as one that worked.
    return lastEntry && isOutageEntry(lastEntry) ? [] : [{ type: 'set_api_outage', active: false }];
  }
  return [];
}

/** The next record of a loaded session, and what the store has to do besides keeping it. */
export function applySessionEvent(session: ClientSession, event: SessionEvent) {
  const nextSession = reduceSessionEvent(session, event);
  return { nextSession, sideEffects: sideEffectsOf(session, nextSession, event) };
}
