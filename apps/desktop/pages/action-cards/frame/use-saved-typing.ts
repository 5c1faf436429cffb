import type { CardParams } from '@ostral/action-cards-core/action-card';
import { useEffect, useRef } from 'react';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { useStableCallback } from '../../ui/use-stable-callback';
import { isSendStarted } from '../card-handlers';
import { cardDrafts, hidesRevision, paramOf, unsavedFields, useCardDraft } from '../draft-store';
import type { ActionCardRenderProps } from '../render-props';

const SAVE_INTERVAL_MS = 1000;

/**
 * What the user types is saved in the card from the first key on, so that it outlives the page, and the agent reads it
 * before it changes the card.
 */
export function useSavedTyping({ card, onSaveTyped }: ActionCardRenderProps, draft: CardParams): void {
  const { id, params } = card;
  const cardDraft = useCardDraft(id);
  const { fields, basis, pendingSend } = cardDraft;
  const savedAt = useRef(Number.NEGATIVE_INFINITY);
  const save = useStableCallback(async () => {
    // A send takes it along.
    if (isSendStarted(id)) return;
    const unsaved = unsavedFields(cardDraft);
    const isAhead = (key: string) =>
      JSON.stringify(draft[key] || undefined) !== JSON.stringify(params[key] || undefined);
    const ahead = unsaved.filter((name) => isAhead(paramOf(name)));
    const typed = Object.fromEntries(ahead.map((name) => [paramOf(name), draft[paramOf(name)]]));
    const over = Object.fromEntries(
      ahead.map((name) => [paramOf(name), basis[name]?.card.params[paramOf(name)]]),
    );
    if (ahead.length > 0) savedAt.current = performance.now();
    const saved = ahead.length > 0 ? await onSaveTyped(typed, over) : card;
    if (saved) cardDrafts.setSaved(saved, unsaved, fields);
  });
  useFlushOnLeave(save);
  const interval = hidesRevision(cardDraft, card) ? 0 : SAVE_INTERVAL_MS;
  useEffect(() => {
    const timer = setTimeout(save, Math.max(0, savedAt.current + interval - performance.now()));
    return () => clearTimeout(timer);
  }, [save, fields, pendingSend, interval]);
}
