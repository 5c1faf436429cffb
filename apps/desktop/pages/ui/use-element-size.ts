import { type RefCallback, useCallback, useRef, useState } from 'react';

interface ElementSize {
  width: number | null;
  height: number | null;
}

/** The border-box size of the element given the ref; null until it has been measured once. */
export function useElementSize(): [RefCallback<Element>, ElementSize] {
  const [size, setSize] = useState<ElementSize>({ width: null, height: null });
  const observer = useRef<ResizeObserver>(undefined);

  const ref = useCallback((element: Element | null) => {
    observer.current?.disconnect();
    if (!element) return;
    observer.current = new ResizeObserver(([entry]) => {
      const box = entry?.borderBoxSize?.[0];
      if (box) setSize({ width: box.inlineSize, height: box.blockSize });
    });
    observer.current.observe(element);
  }, []);

  return [ref, size];
}
