import { type RefCallback, useCallback, useState } from 'react';

/** Whether the text of the element given the ref is wider than its box. */
export function useIsOverflowing(): [RefCallback<HTMLElement>, boolean] {
  const [isOverflowing, setOverflowing] = useState(false);
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const observer = new ResizeObserver(() => setOverflowing(element.scrollWidth - element.clientWidth > 1));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [ref, isOverflowing];
}
