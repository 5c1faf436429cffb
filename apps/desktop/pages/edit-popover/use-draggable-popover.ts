import { type MouseEvent as ReactMouseEvent, useEffect, useRef, useState } from 'react';

const DEFAULT_HEIGHT = 480;
const MIN_WIDTH = 300;
const MIN_HEIGHT = 250;
const EDGE_MARGIN = 20;
/** Keeps the handle out of the strip that drags the window. */
const TOP_MARGIN = 50;

interface Gesture {
  kind: 'drag' | 'resize';
  move: (event: MouseEvent) => void;
}

/** In a window too small for both limits, the lower one wins. */
function limit(value: number, lower: number, upper: number): number {
  return Math.max(lower, Math.min(value, upper));
}

/** Lives with the open popover, so each opening starts at the anchor with the starting size. */
export function useDraggablePopover(width: number) {
  const popoverRef = useRef<HTMLDivElement>(null);
  const [chosenSize, setSize] = useState<{ width: number; height: number }>();
  const [dragOffset, setOffset] = useState({ x: 0, y: 0 });
  const [gesture, setGesture] = useState<Gesture | null>(null);

  useEffect(() => {
    if (!gesture) return;
    const listening = new AbortController();
    document.addEventListener('mousemove', gesture.move, { signal: listening.signal });
    document.addEventListener('mouseup', () => setGesture(null), { signal: listening.signal });
    return () => listening.abort();
  }, [gesture]);

  function handleDragStart(start: ReactMouseEvent): void {
    start.preventDefault();
    const box = popoverRef.current?.getBoundingClientRect();
    if (!box) return;
    setGesture({
      kind: 'drag',
      move({ clientX, clientY }) {
        const left = limit(
          box.left + clientX - start.clientX,
          EDGE_MARGIN,
          window.innerWidth - EDGE_MARGIN - box.width,
        );
        const top = limit(
          box.top + clientY - start.clientY,
          TOP_MARGIN,
          window.innerHeight - EDGE_MARGIN - box.height,
        );
        setOffset({ x: dragOffset.x + left - box.left, y: dragOffset.y + top - box.top });
      },
    });
  }

  function handleResizeStart(start: ReactMouseEvent): void {
    start.preventDefault();
    start.stopPropagation();
    const box = popoverRef.current?.getBoundingClientRect();
    if (!box) return;
    setGesture({
      kind: 'resize',
      move: ({ clientX, clientY }) =>
        setSize({
          width: Math.max(MIN_WIDTH, box.width + clientX - start.clientX),
          height: Math.max(MIN_HEIGHT, box.height + clientY - start.clientY),
        }),
    });
  }

  // In a low window the full height would put the handle out of reach.
  const maxHeight = `max(${MIN_HEIGHT}px, var(--radix-popover-content-available-height))`;
  const anchoredSize = { width, height: DEFAULT_HEIGHT, maxHeight };
  return {
    popoverRef,
    anchoredSize,
    containerSize: chosenSize ?? anchoredSize,
    dragOffset,
    isDragging: gesture?.kind === 'drag',
    handleDragStart,
    handleResizeStart,
  };
}
