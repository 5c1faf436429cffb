import type { CardParams } from '@ostral/action-cards-core/action-card';
import { useEffect, useRef } from 'react';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { useStableCallback } from '../../ui/use-stable-callback';
import { isSendStarted } from '../card-handlers';
import { cardDrafts, paramOf, unsavedFields, useCardDraft } from '../draft-store';
import type { ActionCardRenderProps } from '../render-props';

const SAVE_INTERVAL_MS = 1000;

/**
 * What the user types is saved in the card from the first key on, so that it outlives the page, and the agent reads it
 * before it changes the card.
 */
export function useSavedTyping({ card, onSaveTyped }: ActionCardRenderProps, draft: CardParams): void {
  const { id, params } = card;
  const cardDraft = useCardDraft(id);
  const { fields, pendingSend } = cardDraft;
  const savedAt = useRef(Number.NEGATIVE_INFINITY);
  const save = useStableCallback(async () => {
    // A send takes it along.
    if (isSendStarted(id)) return;
    const unsaved = unsavedFields(cardDraft);
    const ahead = unsaved
      .map(paramOf)
      .filter((key) => JSON.stringify(draft[key] || undefined) !== JSON.stringify(params[key] || undefined));
    if (ahead.length > 0) savedAt.current = performance.now();
    const typed = Object.fromEntries(ahead.map((key) => [key, draft[key]]));
    const saved = ahead.length > 0 ? await onSaveTyped(typed) : card;
    if (saved) cardDrafts.setSaved(saved, unsaved, fields);
  });
  useFlushOnLeave(save);
  useEffect(() => {
    const timer = setTimeout(save, Math.max(0, savedAt.current + SAVE_INTERVAL_MS - performance.now()));
    return () => clearTimeout(timer);
  }, [save, fields, pendingSend]);
}
