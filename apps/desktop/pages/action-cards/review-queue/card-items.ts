/*
 * Turns action cards into items for the review queue, in the order given. For each card it builds
 * a short summary from the presentation and the params, then an overview that depends on the
 * status and reuses the summary's target. The caller passes the current time, so all ages in one
 * call are measured from the same moment.
 */
import type { ActionCard, CardParams } from '@ostral/action-cards-core/action-card';
import type { ActionCardStatus } from '@ostral/action-cards-core/status';
import { isRecord } from '@ostral/core/json/is-record';
import type { TodoTask } from '@ostral/core/tasks/task';
import { trimmedText } from '@ostral/core/text/trimmed-text';
import { describeSendError } from '../describe-send-error';
import { type ReviewItemSummary, type ReviewQueueItem, tasksBySession } from './review-item';

const ACTION_NOUNS = {
  email: 'email',
  reply: 'reply',
  message: 'message',
  invite: 'invitation',
  action: 'action',
};
/**
 * These kinds override the noun of their action, so a phone call is a "call" whatever its
 * presentation says.
 */
const KIND_NOUNS = new Map([
  ['phone_call', 'call'],
  ['google_calendar_create_event', 'event'],
]);

/**
 * Typed by status, so a new status doesn't compile until it has labels.
 */
const STATUS_LABELS: Record<ActionCardStatus, Pick<ReviewItemSummary, 'statusLabel' | 'responseLabel'>> = {
  pending: { statusLabel: 'Needs approval', responseLabel: 'Approve or dismiss it' },
  awaiting_auth: { statusLabel: 'Needs connection', responseLabel: 'Reconnect the account' },
  executing: { statusLabel: 'Sending', responseLabel: 'Wait for the result' },
  failed: { statusLabel: 'Failed', responseLabel: 'Retry or dismiss it' },
  executed: { statusLabel: 'Sent', responseLabel: 'Nothing to do' },
  dismissed: { statusLabel: 'Dismissed', responseLabel: 'Nothing to do' },
};

function actionNoun({ kind, presentation }: ActionCard): string {
  return KIND_NOUNS.get(kind) ?? ACTION_NOUNS[presentation.action];
}

/**
 * A time that is zero, negative or not finite counts as unknown, and one in the future as "just
 * now". The seconds pick the unit, and the count is then rounded: 50 seconds give "1m ago", and
 * 5400 give "2h ago".
 */
export function formatRelativeTimeAgo(ms: number, now: number): string {
  if (!Number.isFinite(ms) || ms <= 0) return 'unknown time';
  const seconds = Math.floor((now - ms) / 1000);
  if (seconds < 45) return 'just now';
  if (seconds < 3600) return `${Math.round(seconds / 60)}m ago`;
  return seconds < 86_400 ? `${Math.round(seconds / 3600)}h ago` : `${Math.round(seconds / 86_400)}d ago`;
}

function recipientFromParams({ destination, to }: CardParams): string | null {
  // A destination record wins over the plain "to" field, which is then not read at all.
  if (!isRecord(destination)) return trimmedText(to) ?? null;
  const recipients: unknown[] = Array.isArray(destination.recipients) ? destination.recipients : [];
  // Params are loosely typed, so an entry may be a record or a bare text. A display name goes
  // before an id, and entries without either are dropped from the joined list.
  const names = recipients.map((entry) =>
    isRecord(entry) ? (trimmedText(entry.displayName) ?? trimmedText(entry.id)) : trimmedText(entry),
  );
  // The || turns an empty list of names into null, so the overview leaves out its "to …" part.
  return (
    trimmedText(destination.to) ??
    trimmedText(destination.chatId) ??
    (names.filter(Boolean).join(', ') || null)
  );
}

function summarizeActionCardItem(card: ActionCard): ReviewItemSummary {
  const { kind, params, presentation, status } = card;
  // The presentation goes first and the params fill its gaps. An empty platform name gives way to
  // the kind in the title.
  return {
    title: `${presentation.platformName || kind} ${actionNoun(card)} card`,
    target: presentation.targetLabel ?? recipientFromParams(params),
    subject: presentation.subject ?? trimmedText(params.subject) ?? null,
    message: trimmedText(params.message) ?? null,
    ...STATUS_LABELS[status],
  };
}

function actionCardOverview(
  card: ActionCard,
  { target }: ReviewItemSummary,
  age: string,
): ReviewQueueItem['overview'] {
  const noun = actionNoun(card);
  const { platformName } = card.presentation;
  switch (card.status) {
    case 'awaiting_auth':
      return {
        title: `Reconnect ${platformName || 'this app'}`,
        body: `${platformName || 'This app'} needs to be reconnected before Ostral can send this card.`,
      };
    case 'executing':
      return {
        title: `Sending the ${noun}`,
        body: 'The send is in progress. Keep the card visible until Ostral records the result.',
      };
    case 'failed':
      // The described error is the same text as on the card itself; the general sentence is for a
      // failure without a recorded error.
      return {
        title: `Retry or edit the ${noun}`,
        body: card.sendError
          ? describeSendError(card.sendError).message
          : 'The last send attempt failed. Review the draft before retrying.',
      };
    default:
      return {
        title: `Review the ${noun}`,
        body: `Ostral prepared this ${noun} ${age}; review it before sending${target ? ` to ${target}` : ''}.`,
      };
  }
}

export function buildActionCardReviewItems(
  cards: readonly ActionCard[],
  tasks: readonly TodoTask[],
  now: number,
): ReviewQueueItem[] {
  const taskOf = tasksBySession(tasks);
  return cards.map((card) => {
    const { id, sessionId } = card;
    // An invalid date gives NaN, which becomes 0. The item can still be sorted, and its age reads
    // "unknown time".
    const sortTimestampMs = card.latestEventCreatedAt.getTime() || 0;
    const summary = summarizeActionCardItem(card);
    const overview = actionCardOverview(card, summary, formatRelativeTimeAgo(sortTimestampMs, now));
    // A card whose session has no task in the list still gets an item, with null as its task.
    const task = taskOf.get(sessionId ?? '') ?? null;
    return { kind: 'action-card', id, sessionId, sortTimestampMs, card, task, summary, overview };
  });
}
