import type { CardParams } from '@ostral/action-cards-core/action-card';
import { isTypedByUser } from '@ostral/action-cards-core/params/param-changes';
import { useEffect } from 'react';
import { useFlushOnLeave } from '../../ui/use-flush-on-leave';
import { useStableCallback } from '../../ui/use-stable-callback';
import { isSendStarted } from '../card-handlers';
import { cardDrafts, useCardDraft } from '../draft-store';
import type { ActionCardRenderProps } from '../render-props';

const SAVE_DELAY_MS = 500;

/** What the user types is saved in the card at the next pause, so that it outlives the page. */
export function useSavedTyping(
  { card: { id, kind, params }, onSaveTyped }: ActionCardRenderProps,
  draft: CardParams,
): void {
  const { fields, isUnsaved } = useCardDraft(id);
  const isAhead = (key: string) =>
    isTypedByUser(kind, key) &&
    JSON.stringify(draft[key] || undefined) !== JSON.stringify(params[key] || undefined);
  const ahead = isUnsaved ? Object.keys(draft).filter(isAhead) : [];
  const typed = Object.fromEntries(ahead.map((key) => [key, draft[key]]));
  const save = useStableCallback(async () => {
    // A send takes it along.
    if (ahead.length === 0 || isSendStarted(id)) return;
    if (await onSaveTyped(typed)) cardDrafts.setSaved(id, fields);
  });
  useFlushOnLeave(save);
  useEffect(() => {
    const timer = setTimeout(save, SAVE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [save, fields]);
}
