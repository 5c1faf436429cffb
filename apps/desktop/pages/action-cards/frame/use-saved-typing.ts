import type { CardParams } from '@ostral/action-cards-core/action-card';
import { isTypedByUser } from '@ostral/action-cards-core/params/param-changes';
import { useCallback, useEffect } from 'react';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { useLatest } from '../../ui/use-latest';
import { isSendStarted } from '../card-handlers';
import { useCardDraft } from '../draft-store';
import type { ActionCardRenderProps } from '../render-props';

const SAVE_DELAY_MS = 500;

/** What the user types is saved in the card at the next pause, so that it outlives the page. */
export function useSavedTyping(
  { card: { id, kind, params }, onSaveTyped }: ActionCardRenderProps,
  draft: CardParams,
): void {
  const hasTyped = Object.keys(useCardDraft(id).fields).length > 0;
  const isAhead = (key: string) =>
    isTypedByUser(kind, key) &&
    JSON.stringify(draft[key] || undefined) !== JSON.stringify(params[key] || undefined);
  const ahead = hasTyped ? Object.keys(draft).filter(isAhead) : [];
  const typed = Object.fromEntries(ahead.map((key) => [key, draft[key]]));
  const latest = useLatest({ typed, onSaveTyped });
  const save = useCallback(() => {
    const { typed, onSaveTyped } = latest.current;
    // A send takes it along.
    if (Object.keys(typed).length > 0 && !isSendStarted(id)) onSaveTyped(typed);
  }, [id, latest]);
  useFlushOnLeave(save);
  const text = JSON.stringify(typed);
  useEffect(() => {
    const timer = setTimeout(save, SAVE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [save, text]);
}
