import { type ReactNode, useEffect, useRef, useState } from 'react';

const ESTIMATED_HEIGHT = 36;

const listeners = new WeakMap<Element, (entry: IntersectionObserverEntry) => void>();
let observer: IntersectionObserver | undefined;

/** One observer serves every item of the page. */
function observe(element: Element, listener: (entry: IntersectionObserverEntry) => void): () => void {
  observer ??= new IntersectionObserver(
    (entries) => {
      for (const entry of entries) listeners.get(entry.target)?.(entry);
    },
    { rootMargin: '400px', scrollMargin: '400px' },
  );
  listeners.set(element, listener);
  observer.observe(element);
  return () => observer?.unobserve(element);
}

interface WindowedItemProps {
  /** Drawn wherever it is, as the item that is open, looked for or being dragged must be. */
  isPinned: boolean;
  children: ReactNode;
}

/**
 * A list item that is an empty box of its last height while it is far from view. Unlike in a virtual list every item
 * keeps its element, so several lists can share one scroll pane, and rows can be dragged between them.
 */
export function WindowedItem({ isPinned, children }: WindowedItemProps) {
  const ref = useRef<HTMLLIElement>(null);
  /** Null while it is near the view. */
  const [restingHeight, setRestingHeight] = useState<number | null>(ESTIMATED_HEIGHT);
  useEffect(
    () =>
      ref.current
        ? observe(ref.current, ({ isIntersecting, boundingClientRect }) =>
            setRestingHeight(
              isIntersecting ? null : Math.round(boundingClientRect.height) || ESTIMATED_HEIGHT,
            ),
          )
        : undefined,
    [],
  );
  return restingHeight === null || isPinned ? (
    <li ref={ref}>{children}</li>
  ) : (
    <li ref={ref} style={{ height: restingHeight }} />
  );
}
