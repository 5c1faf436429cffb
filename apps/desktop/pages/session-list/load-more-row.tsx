import { type RefObject, useEffect, useRef } from 'react';
import { Spinner } from '../ui/spinner';

interface LoadMoreRowProps {
  viewportRef: RefObject<HTMLElement | null>;
  onVisible: () => void;
}

/** Key it by the number of rows: when a new page leaves it in view, it has to report that afresh. */
export function LoadMoreRow({ viewportRef, onVisible }: LoadMoreRowProps) {
  const ref = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && onVisible(),
      {
        root: viewportRef.current,
        rootMargin: '100px',
      },
    );
    if (ref.current) observer.observe(ref.current);
    return () => observer.disconnect();
  }, [viewportRef, onVisible]);

  return (
    <div ref={ref} className="flex h-9 items-center justify-center text-muted-foreground">
      <Spinner />
    </div>
  );
}
