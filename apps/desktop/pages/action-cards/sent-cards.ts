import type { ActionCard } from '@ostral/action-cards-core/action-card';
import { create } from 'zustand';
import { useDataStore } from '../stores/data/data-state';
import { getWorkspaceId } from '../stores/workspace/workspace-state';

interface PlacedCard {
  card: ActionCard;
  index: number;
  /** The list is that of the window's workspace. */
  workspaceId: string | null;
}

/** What this page is sending or has just sent. */
export const useSentCards = create<{ placed: readonly PlacedCard[] }>(() => ({ placed: [] }));

/**
 * Keeps a card where it stands until the answer is called. The list loses it as soon as it has gone, and a second press on
 * "Send" would meet the next draft there.
 */
export function keepInPlace(card: ActionCard): () => void {
  const index = useDataStore.getState().actionCards.findIndex(({ id }) => id === card.id);
  const kept = { card, index, workspaceId: getWorkspaceId() };
  useSentCards.setState(({ placed }) => ({ placed: [...placed, kept] }));
  return () => useSentCards.setState(({ placed }) => ({ placed: placed.filter((other) => other !== kept) }));
}

/** Puts back what the list has lost. */
export function withSentCards(listed: ActionCard[], placed: readonly PlacedCard[]): ActionCard[] {
  return placed
    .filter(
      ({ card, workspaceId }) => workspaceId === getWorkspaceId() && !listed.some(({ id }) => id === card.id),
    )
    .toSorted((a, b) => a.index - b.index)
    .reduce((cards, { card, index }) => cards.toSpliced(index, 0, { ...card, status: 'executed' }), listed);
}
