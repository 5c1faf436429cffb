import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { isRecord } from '@ostral/core/json/is-record';
import { namePattern } from '@ostral/core/text/typed-pattern';

const HOUR_MS = 60 * 60_000;

interface CardFilters {
  kind?: string;
  recipient?: string;
  sinceHours?: number;
  limit?: number;
}

function entries(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function destinationNames(destination: unknown): unknown[] {
  if (!isRecord(destination)) return [];
  const people = entries(destination.recipients)
    .filter(isRecord)
    .flatMap(({ id, displayName }) => [id, displayName]);
  return [destination.chatId, destination.label, destination.to, ...people];
}

/** A card is found by everyone whom it reaches, also by a copy or an invitation, and as "Bo Berg" or "Berg, Bo". */
function matchesRecipient({ params, presentation }: ActionCard, recipient: string): boolean {
  const words = recipient.split(/[\s,]+/).map((word) => namePattern(word));
  return [
    presentation.targetLabel,
    ...destinationNames(params.destination),
    params.to,
    params.toOverride,
    params.replyAddressees,
    params.cc,
    params.bcc,
    ...entries(params.attendees),
    ...entries(params.recipients),
  ].some((name) => typeof name === 'string' && words.every((word) => word.test(name)));
}

/** A draft can wait for days: what was sent counts from then. */
const timeOf = ({ sentAt, createdAt }: ActionCard) => (sentAt ?? createdAt).getTime();

/** Keeps the backend's order, except that a limit takes the newest. */
export function filterActionCards(
  cards: readonly ActionCard[],
  { kind, recipient, sinceHours, limit }: CardFilters,
  now: number,
): ActionCard[] {
  const matches = cards.filter(
    (card) =>
      (!kind || card.kind === kind) &&
      (!recipient || matchesRecipient(card, recipient)) &&
      (!sinceHours || timeOf(card) >= now - sinceHours * HOUR_MS),
  );
  return limit ? matches.sort((a, b) => timeOf(b) - timeOf(a)).slice(0, limit) : matches;
}
