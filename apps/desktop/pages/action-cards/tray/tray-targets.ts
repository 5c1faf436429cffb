import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { isSendStarted } from '../card-handlers';
import { isActionCardSendable } from '../sendable';

/**
 * The card to open once `sentId` is on its way: the chat's own next that can be sent, wrapping to the front. What an earlier
 * run has drafted may be out of date, also beside a draft of that run which the latest has revised.
 */
export function nextSendableCardId(
  cards: readonly ActionCard[],
  chatId: string,
  sentId: string,
): string | null {
  const own = cards.filter(({ sessionId }) => sessionId === chatId);
  const at = own.findIndex(({ id }) => id === sentId);
  const others = [...own.slice(at + 1), ...own.slice(0, Math.max(at, 0))];
  return others.find((card) => isActionCardSendable(card) && !isSendStarted(card.id))?.id ?? null;
}

/** Beside the cards the focus only rests, once one has been sent: whoever was in that is at the open one. */
export function focusedActionCardId(expandedId: string | null): string | null {
  const focused = document.activeElement;
  const card = focused?.closest('[data-action-card-id]')?.getAttribute('data-action-card-id');
  return card ?? (focused?.closest('[data-action-cards]') ? expandedId : null);
}

/** The shortcut sends only the card that is open and has the focus. Any other it opens and moves into first. */
export function resolveTrayShortcutTarget(
  candidates: readonly ActionCard[],
  expandedId: string | null,
  focusedId: string | null,
): { action: 'send' | 'open'; cardId: string } | null {
  const withId = (wanted: string | null) => candidates.find(({ id }) => id === wanted);
  const card = withId(focusedId) ?? withId(expandedId) ?? candidates[0];
  if (!card) return null;
  if (card.id !== expandedId || card.id !== focusedId) return { action: 'open', cardId: card.id };
  return isActionCardSendable(card) ? { action: 'send', cardId: card.id } : null;
}
