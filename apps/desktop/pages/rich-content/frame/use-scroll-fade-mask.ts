import { useEffect, useRef, useState } from 'react';

/** Fades each side of a scrolling container beyond which there is more to see. */
export function useScrollFadeMask(size = 24) {
  const scrollRef = useRef<HTMLDivElement>(null);
  const [moreBefore, setMoreBefore] = useState(false);
  const [moreAfter, setMoreAfter] = useState(false);

  useEffect(() => {
    const area = scrollRef.current;
    if (!area) return;
    const measure = () => {
      const beyond = area.scrollWidth - area.clientWidth;
      // What begins on the right is scrolled to below zero.
      const before = area.scrollLeft + (getComputedStyle(area).direction === 'rtl' ? beyond : 0);
      setMoreBefore(before > 1);
      setMoreAfter(before < beyond - 1);
    };
    const observer = new ResizeObserver(measure);
    for (const element of [area, ...area.children]) observer.observe(element);
    area.addEventListener('scroll', measure, { passive: true });
    return () => {
      observer.disconnect();
      area.removeEventListener('scroll', measure);
    };
  }, []);

  const maskImage =
    moreBefore || moreAfter
      ? `linear-gradient(to right, transparent, black ${moreBefore ? size : 0}px, black calc(100% - ${moreAfter ? size : 0}px), transparent)`
      : undefined;
  return { scrollRef, maskImage };
}
