import type { CardParams } from '@ostral/action-cards-core/action-card';
import { useEffect } from 'react';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { useStableCallback } from '../../ui/use-stable-callback';
import { isSendStarted } from '../card-handlers';
import { cardDrafts, paramOf, unsavedTexts, useCardDraft } from '../draft-store';
import type { ActionCardRenderProps } from '../render-props';

const SAVE_DELAY_MS = 500;

/** What the user types is saved in the card at the next pause, so that it outlives the page. */
export function useSavedTyping({ card, onSaveTyped }: ActionCardRenderProps, draft: CardParams): void {
  const { id, params } = card;
  const cardDraft = useCardDraft(id);
  const { fields, pendingSend } = cardDraft;
  const save = useStableCallback(async () => {
    // A send takes it along.
    if (isSendStarted(id)) return;
    const texts = unsavedTexts(cardDraft);
    const isAhead = (key: string) =>
      JSON.stringify(draft[key] || undefined) !== JSON.stringify(params[key] || undefined);
    const ahead = [...new Set(Object.keys(texts).map(paramOf))].filter(isAhead);
    const typed = Object.fromEntries(ahead.map((key) => [key, draft[key]]));
    const saved = ahead.length > 0 ? await onSaveTyped(typed) : card;
    if (saved) cardDrafts.setSaved(saved, texts);
  });
  useFlushOnLeave(save);
  useEffect(() => {
    const timer = setTimeout(save, SAVE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [save, fields, pendingSend]);
}
