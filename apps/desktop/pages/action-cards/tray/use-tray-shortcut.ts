import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { useCallback, useEffect, useRef } from 'react';
import { isOverlayOpen } from '../../keyboard/is-overlay-open';
import { useLatest } from '../../ui/use-latest';
import { getCardDraft } from '../draft-store';
import type { SendNow } from '../render-props';
import { focusedActionCardId, resolveTrayShortcutTarget } from './tray-targets';

/** A press this soon after one that sent a card is a double press, and not an approval of the next card. */
const DOUBLE_PRESS_MS = 700;

/** Command or Control with Enter, taken ahead of the composer. Answers the function with which cards register. */
export function useTrayShortcut(
  cards: ActionCard[],
  expandedId: string | null,
  expand: (cardId: string) => void,
) {
  const senders = useRef(new Map<string, SendNow>());

  const lastSend = useRef(Number.NEGATIVE_INFINITY);
  const take = useLatest(({ repeat }: KeyboardEvent): boolean => {
    const candidates = cards.filter(({ id }) => getCardDraft(id).sendResult !== 'succeeded');
    const target = resolveTrayShortcutTarget(candidates, expandedId, focusedActionCardId());
    // A card behind a dialog is not being looked at.
    if (!target || isOverlayOpen()) return false;
    // A held key would open and send one card after another, unread.
    if (repeat) return true;
    const { action, cardId } = target;
    if (action === 'expand') {
      expand(cardId);
      return true;
    }
    if (performance.now() - lastSend.current < DOUBLE_PRESS_MS) return true;
    const isTaken = senders.current.get(cardId)?.() ?? false;
    if (isTaken) lastSend.current = performance.now();
    return isTaken;
  });

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      const isShortcut = event.key === 'Enter' && (event.metaKey || event.ctrlKey) && !event.isComposing;
      if (!isShortcut || !take.current(event)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    }
    document.addEventListener('keydown', onKeyDown, { capture: true });
    return () => document.removeEventListener('keydown', onKeyDown, { capture: true });
  }, [take]);

  return useCallback((cardId: string, sendNow: SendNow | null) => {
    if (sendNow) senders.current.set(cardId, sendNow);
    else senders.current.delete(cardId);
  }, []);
}
