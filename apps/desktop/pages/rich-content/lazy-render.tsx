import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { isMarked } from './is-marked';

const LAZY_RENDER_MARGIN_PX = 300;

function isNearViewport(box: Element): boolean {
  const { top, bottom } = box.getBoundingClientRect();
  return bottom > -LAZY_RENDER_MARGIN_PX && top < window.innerHeight + LAZY_RENDER_MARGIN_PX;
}

/** Without its words the copy would be incomplete. Pictures have none, and a page can hold thousands. */
const isMissingFromCopy = (box: Element) => box.querySelector('[data-loading]') !== null && isMarked(box);

interface LazyRenderProps {
  children: ReactNode;
  placeholder: ReactNode;
  /** Creates the content wherever it is. */
  isWanted?: boolean;
  rootMargin?: string;
  className?: string;
}

/** Creates its content when it first comes near the viewport, is wanted or is copied, and keeps it from then on. */
export function LazyRender({
  children,
  placeholder,
  isWanted,
  rootMargin = `${LAZY_RENDER_MARGIN_PX}px`,
  className,
}: LazyRenderProps) {
  const boxRef = useRef<HTMLDivElement>(null);
  const [shown, setShown] = useState(false);

  useLayoutEffect(() => {
    const box = boxRef.current;
    if (shown || !box) return;
    if (
      isWanted ||
      typeof IntersectionObserver === 'undefined' ||
      isNearViewport(box) ||
      isMissingFromCopy(box)
    )
      return setShown(true);
    const observer = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && setShown(true),
      // The root margin alone does not reach into a scrolling pane, such as the transcript's.
      { rootMargin, scrollMargin: rootMargin },
    );
    observer.observe(box);
    const showIfMissing = () => isMissingFromCopy(box) && setShown(true);
    document.addEventListener('copy', showIfMissing, { capture: true });
    return () => {
      observer.disconnect();
      document.removeEventListener('copy', showIfMissing, { capture: true });
    };
  }, [shown, isWanted, rootMargin]);

  return (
    <div ref={boxRef} className={className}>
      {shown ? children : placeholder}
    </div>
  );
}

export function BlockLoadingPlaceholder({ label }: { label: string }) {
  return (
    <div
      data-loading
      className="flex min-h-20 select-none items-center justify-center rounded-lg border bg-foreground/2 text-muted-foreground text-xs"
    >
      {label}
    </div>
  );
}
