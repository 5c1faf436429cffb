import { useLayoutEffect } from 'react';

/** When a card last came to this page or went. Either moves the pills beside it. */
export const cardMoves = { latestAt: Number.NEGATIVE_INFINITY };

/** By button that sends, when a card that went last moved it. */
const movedAt = new WeakMap<Element, number>();

export const sendButtonMovedAt = (button: Element) => movedAt.get(button) ?? Number.NEGATIVE_INFINITY;

/** Call this while the card that goes still has its place. */
function noteMovedButtons(): void {
  const topOf = (button: Element) => button.getBoundingClientRect().top;
  const tops = new Map(
    Array.from(document.querySelectorAll('[data-sends-card]'), (button) => [button, topOf(button)]),
  );
  queueMicrotask(() => {
    for (const [button, top] of tops) if (topOf(button) !== top) movedAt.set(button, performance.now());
  });
}

/** For each card, also as it folds and opens. */
export function useCardMoves(): void {
  useLayoutEffect(() => {
    cardMoves.latestAt = performance.now();
    return () => {
      cardMoves.latestAt = performance.now();
      noteMovedButtons();
    };
  }, []);
}
