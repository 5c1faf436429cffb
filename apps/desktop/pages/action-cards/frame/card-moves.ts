import { useLayoutEffect } from 'react';

/** When a card last came and last went on this page. Either moves others under the pointer. */
export const cardMoves = { cameAt: Number.NEGATIVE_INFINITY, wentAt: Number.NEGATIVE_INFINITY };

/** For each card, also as it folds and opens. */
export function useCardMoves(): void {
  useLayoutEffect(() => {
    cardMoves.cameAt = performance.now();
    return () => {
      cardMoves.wentAt = performance.now();
    };
  }, []);
}
