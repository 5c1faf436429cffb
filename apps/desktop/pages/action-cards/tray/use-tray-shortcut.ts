import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { useCallback, useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { isOverlayOpen } from '../../keyboard/is-overlay-open';
import { holdsText } from '../../keyboard/typing';
import { useLatest } from '../../ui/use-latest';
import { isSendStarted } from '../card-handlers';
import type { SendNow } from '../render-props';
import { focusedActionCardId, resolveTrayShortcutTarget } from './tray-targets';

/** Its body scrolls with the arrow keys, so that the card can be read before the next press. The browser would show no ring after a shortcut. */
function focusCard(cardId: string): void {
  document
    .querySelector<HTMLElement>(`[data-action-card-id="${CSS.escape(cardId)}"] [data-card-body]`)
    ?.focus({ focusVisible: true });
}

/**
 * Command or Control with Enter. It belongs to a text field outside the cards that holds text, to a message that has files
 * or is being spoken, and to a question that is being answered, unless the user has turned to a card. Answers the function with which cards
 * register.
 */
export function useTrayShortcut(
  cards: ActionCard[],
  expandedId: string | null,
  expand: (cardId: string) => void,
) {
  const senders = useRef(new Map<string, SendNow>());
  const take = useLatest(({ repeat, timeStamp }: KeyboardEvent): boolean => {
    const focusedId = focusedActionCardId(expandedId);
    const field = document.activeElement;
    const isWritten = holdsText(field) || field?.closest('[data-has-files]');
    if (!focusedId && (isWritten || document.querySelector('[data-is-dictating]'))) return false;
    // A held key would open and send one card after another, unread.
    if (repeat) return true;
    const question = document.querySelector('[data-is-being-answered]');
    if (question && ((!expandedId && !focusedId) || question.contains(document.activeElement))) return false;
    // A second press, for a card that is on its way.
    if (expandedId && isSendStarted(expandedId) && (focusedId ?? expandedId) === expandedId) return true;
    const candidates = cards.filter(({ id }) => !isSendStarted(id));
    const target = resolveTrayShortcutTarget(candidates, expandedId, focusedId);
    // A card behind a dialog is not being looked at.
    if (!target || isOverlayOpen()) return false;
    const { action, cardId } = target;
    if (action === 'open') {
      flushSync(() => expand(cardId));
      focusCard(cardId);
    }
    return action === 'open' || (senders.current.get(cardId)?.(timeStamp) ?? false);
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
