import { manifestForKind } from '@ostral/action-cards-core/manifest';
import {
  createOstralContextBlock,
  fitsContextLimit,
  OSTRAL_CONTEXT_BLOCK_LIMITS,
  type OstralContextBlock,
  truncateContextContent,
} from '@ostral/core/agent/context-block';
import { quoteName, quoteText, withoutSpecialTags } from '@ostral/core/text/quoted-text';
import { timeOfChange } from '@ostral/core/text/time-of-change';
import type { SessionEntry, SystemEntry } from '@ostral/core/transcript/session-entry';

export interface SynthesizedEvents {
  /** At most one. */
  contextBlocks: OstralContextBlock[];
  /** The rows to mark as delivered once the send is accepted. */
  deliveredUuids: string[];
}

function nameCard({
  action_kind,
  action_card_id,
  title,
}: SystemEntry<'action_card_resolution' | 'awaited_reply_resolution'>): string {
  // A title can hold names that strangers chose for themselves.
  return [action_kind, action_card_id, title && quoteName(title)].filter(Boolean).join(', ');
}

function renderActionCard(row: SystemEntry<'action_card_resolution'>): string {
  const card = `The action card you prepared (${nameCard(row)})`;
  const changed =
    row.changedByUser &&
    `The user first changed its ${row.changedByUser.join(', ')}: see how with list_action_cards, statuses: ["${row.resolution}"], and check your other work on the same matter against it.`;
  if (row.resolution === 'dismissed') {
    const dismissed = row.isUnconfirmed
      ? `${card} was dismissed by the user after a failed send that may have gone out all the same. Have them check before you draft it again.`
      : `${card} was dismissed by the user.`;
    return [dismissed, changed].filter(Boolean).join(' ');
  }
  // Only the user can attach files, which is soon forgotten.
  const lacksFiles = manifestForKind(row.action_kind)?.attachments && !/^Files: /m.test(row.header ?? '');
  return [
    `${card} was executed on ${timeOfChange(Date.parse(row.executed_at))}.`,
    changed,
    lacksFiles && 'It went without attachments: tell the user if it was to have some.',
    row.callId &&
      `The call id is ${row.callId}. Nothing wakes you when the call ends: let a "sleep" in the background do so, read the call's status with vapi_call_status until it has ended, and tell the user what was said.`,
    row.awaitedReplyNote,
  ]
    .filter(Boolean)
    .join(' ');
}

/** Leaves room for the marks around it, which must close even when the reply is cut. */
const MAX_REPLY_CHARS = OSTRAL_CONTEXT_BLOCK_LIMITS.resolved_events - 1000;

function renderAwaitedReply(row: SystemEntry<'awaited_reply_resolution'>): string {
  const body = row.body?.trim() ? row.body : undefined;
  if (row.outcome === 'timeout')
    // Who finds no reply yet would promise to tell the user of it.
    return `[You were awaiting a reply to the card that was sent (${nameCard(row)}). Nothing wakes you for it any more.]\n${body ?? '(The awaited-reply window elapsed.)'}`;
  return `[A reply landed on the thread you were awaiting (${nameCard(row)}).]\n${body ? quoteText(truncateContextContent(withoutSpecialTags(body), MAX_REPLY_CHARS)) : '(the reply had no readable text body)'}\n\nRead it and decide how to respond.`;
}

function renderUndelivered(entry: SessionEntry): string | undefined {
  if (entry.type !== 'system' || entry.deliveredAt || !entry.uuid) return undefined;
  if (entry.subtype === 'action_card_resolution') return renderActionCard(entry);
  return entry.subtype === 'awaited_reply_resolution' ? renderAwaitedReply(entry) : undefined;
}

const wrap = (texts: string[]) => ['<resolved_events>', ...texts, '</resolved_events>'].join('\n');

/** Tells the model what happened since its last turn. Events that do not fit wait for the next turn. */
export function synthesizeUndeliveredEvents(entries: readonly SessionEntry[]): SynthesizedEvents {
  const texts: string[] = [];
  const deliveredUuids: string[] = [];
  for (const entry of entries) {
    const text = renderUndelivered(entry);
    if (text === undefined) continue;
    // The first goes in whatever its length, cut if need be, or it would hold up all later ones for good.
    if (
      texts.length > 0 &&
      !fitsContextLimit(wrap([...texts, text]), OSTRAL_CONTEXT_BLOCK_LIMITS.resolved_events)
    )
      break;
    texts.push(text);
    deliveredUuids.push(entry.uuid);
  }
  const contextBlocks = texts.length > 0 ? [createOstralContextBlock('resolved_events', wrap(texts))] : [];
  return { contextBlocks, deliveredUuids };
}

/** Puts marked rows in the place of the old ones; the caller persists the session. */
export function markSessionEntriesDelivered(
  entries: SessionEntry[],
  uuids: readonly string[],
  deliveredAt: string,
): void {
  if (uuids.length === 0) return;
  const delivered = new Set(uuids);
  for (const [index, entry] of entries.entries()) {
    if (entry.type === 'system' && delivered.has(entry.uuid)) entries[index] = { ...entry, deliveredAt };
  }
}
