import { type RefObject, useLayoutEffect, useRef } from 'react';

const MIN_HEIGHT_PX = 240;
const PAGE_HEADER_CLEARANCE_PX = 64;
const WINDOW_SHARE = 0.7;

function measure(card: HTMLElement): void {
  // A banner above the page moves its header down.
  const chatTop = card.closest('[data-focus-zone="chat"]')?.getBoundingClientRect().top ?? 0;
  const roomAbove = card.closest('[data-composer-dock]')
    ? card.getBoundingClientRect().bottom - Math.max(chatTop, PAGE_HEADER_CLEARANCE_PX)
    : Number.POSITIVE_INFINITY;
  const height = Math.max(MIN_HEIGHT_PX, Math.min(roomAbove, window.innerHeight * WINDOW_SHARE));
  card.style.setProperty('--card-max-height', `${height}px`);
}

/** Keeps an open card inside the window. Above the composer it grows upwards, so its room ends at the page's header. */
export function useCardMaxHeight(): RefObject<HTMLElement | null> {
  const ref = useRef<HTMLElement>(null);
  // At each render, as the first pill beneath the card lifts it.
  useLayoutEffect(() => {
    if (ref.current) measure(ref.current);
  });
  useLayoutEffect(() => {
    const card = ref.current;
    if (!card) return;
    const remeasure = () => measure(card);
    window.addEventListener('resize', remeasure);
    // A growing composer lifts the card too, whose recipients would leave the window.
    const observer = new ResizeObserver(remeasure);
    for (const around of ['[data-composer-dock]', '[data-focus-zone="chat"]']) {
      const element = card.closest(around);
      if (element) observer.observe(element);
    }
    return () => {
      window.removeEventListener('resize', remeasure);
      observer.disconnect();
    };
  }, []);
  return ref;
}
