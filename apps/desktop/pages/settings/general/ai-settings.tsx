import { type ReactNode, useEffect, useRef } from 'react';
import { useLocation } from '../../routes/navigation';

/** Leaves the sections above time to take their size. */
const SCROLL_DELAY_MS = 50;

/** Holds the AI connections and the chat defaults. A link to the section "connections" scrolls here. */
export function AiSettings({ children }: { children?: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  const isLinkedTo = useLocation(
    ({ match }) => match?.kind === 'settings-subpage' && match.section === 'connections',
  );

  useEffect(() => {
    if (!isLinkedTo) return;
    const timer = setTimeout(
      () => ref.current?.scrollIntoView({ behavior: 'smooth', block: 'start' }),
      SCROLL_DELAY_MS,
    );
    return () => clearTimeout(timer);
  }, [isLinkedTo]);

  return (
    <div ref={ref} className="flex scroll-mt-6 flex-col gap-8 empty:hidden">
      {children}
    </div>
  );
}
