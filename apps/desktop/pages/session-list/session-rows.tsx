import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
import type { SessionListMeta } from '../stores/session/session-list-meta';
import { watchViewport } from './watch-viewport';

const ROW_HEIGHT = 36;
/** Rows are drawn this far beyond the view, so that fast scrolling shows no gap. */
const MARGIN = 20 * ROW_HEIGHT;

/** The positions of a list's rows that are near the view, from `start` up to `end`. */
function useNearRows(viewportRef: RefObject<HTMLElement | null>) {
  const listRef = useRef<HTMLDivElement>(null);
  const [start, setStart] = useState(0);
  const [end, setEnd] = useState(() => Math.ceil(window.innerHeight / ROW_HEIGHT));
  useEffect(() => {
    const [viewport, list] = [viewportRef.current, listRef.current];
    if (!viewport || !list) return;
    return watchViewport(viewport, () => {
      const [pane, { top }] = [viewport.getBoundingClientRect(), list.getBoundingClientRect()];
      setStart(Math.max(0, Math.floor((pane.top - top - MARGIN) / ROW_HEIGHT)));
      setEnd(Math.max(0, Math.ceil((pane.bottom - top + MARGIN) / ROW_HEIGHT)));
    });
  }, [viewportRef]);
  return { listRef, start, end };
}

interface SessionRowsProps {
  label: string;
  sessions: readonly SessionListMeta[];
  viewportRef: RefObject<HTMLElement | null>;
  /** Whether a row is drawn wherever it is. */
  isPinned: (session: SessionListMeta) => boolean;
  renderRow: (session: SessionListMeta) => ReactNode;
}

/**
 * A list box that draws only the rows near the view, with gaps of the right height for the others. With thousands of
 * rows in the page, every key typed and every menu opened would be slow.
 */
export function SessionRows({ label, sessions, viewportRef, isPinned, renderRow }: SessionRowsProps) {
  const { listRef, start, end } = useNearRows(viewportRef);
  const children: ReactNode[] = [];
  let next = 0;
  function skipTo(index: number): void {
    const height = (index - next) * ROW_HEIGHT;
    if (height > 0) children.push(<div key={next} className="[overflow-anchor:none]" style={{ height }} />);
    next = index + 1;
  }
  for (const [index, session] of sessions.entries()) {
    if ((index < start || index >= end) && !isPinned(session)) continue;
    skipTo(index);
    children.push(renderRow(session));
  }
  skipTo(sessions.length);

  return (
    <div ref={listRef} role="listbox" aria-label={label}>
      {children}
    </div>
  );
}
