/*
 * Turns wheel, key and mouse events into actions for `zoomReducer`, which computes the view.
 * Beside that view the hook keeps only the viewport element and the origin of a drag in progress.
 * The listeners for moving and releasing exist only while there is such an origin.
 */
import { type MouseEvent as ReactMouseEvent, useEffect, useReducer, useState } from 'react';
import { readSvgSize } from './diagram-size';
import { DEFAULT_VIEW, type Point, zoomReducer } from './zoom-reducer';

export type MermaidZoom = ReturnType<typeof useMermaidZoom>;

/** Zoom and pan of the fullscreen diagram, by wheel, pinch, keys and dragging. */
export function useMermaidZoom(svg: string) {
  const [state, dispatch] = useReducer(zoomReducer, DEFAULT_VIEW);
  // State, not a ref: the viewport lies in a portal, which is filled after this hook's first effects.
  const [container, containerRef] = useState<HTMLElement | null>(null);
  /** While dragging, where the pointer would be if the diagram were centred. */
  const [dragOrigin, setDragOrigin] = useState<Point>();

  useEffect(() => {
    if (!container) return;
    const onWheel = (event: WheelEvent) => {
      event.preventDefault();
      event.stopPropagation();
      const { left, top, width, height } = container.getBoundingClientRect();
      // Measured from the middle of the viewport, as `translate` is. With left 100 and width 800,
      // a pointer at 600 gives x = 100.
      const anchor = { x: event.clientX - left - width / 2, y: event.clientY - top - height / 2 };
      // Browsers report a trackpad pinch as a wheel event with `ctrlKey` set.
      dispatch({ type: 'wheel-zoom', anchor, deltaY: event.deltaY, isTrackpadPinch: event.ctrlKey });
    };
    // A passive listener could not prevent the default scrolling or page zoom.
    container.addEventListener('wheel', onWheel, { passive: false });
    return () => container.removeEventListener('wheel', onWheel);
  }, [container]);

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (!(event.metaKey || event.ctrlKey) || !['=', '+', '-', '0'].includes(event.key)) return;
      event.preventDefault();
      // The same keys zoom the whole window while no diagram is open.
      event.stopPropagation();
      dispatch(
        event.key === '0'
          ? { type: 'reset' }
          : { type: 'zoom-step', direction: event.key === '-' ? 'out' : 'in' },
      );
    };
    // The capture phase comes first, so the keys are stopped before they reach handlers deeper in
    // the page.
    window.addEventListener('keydown', onKeyDown, true);
    return () => window.removeEventListener('keydown', onKeyDown, true);
  }, []);

  useEffect(() => {
    if (!dragOrigin) return;
    const onMove = ({ clientX, clientY }: MouseEvent) =>
      dispatch({ type: 'pan-to', translate: { x: clientX - dragOrigin.x, y: clientY - dragOrigin.y } });
    const onRelease = () => setDragOrigin(undefined);
    // On the window, so that a drag goes on and can end outside the viewport.
    window.addEventListener('mousemove', onMove);
    window.addEventListener('mouseup', onRelease);
    return () => {
      window.removeEventListener('mousemove', onMove);
      window.removeEventListener('mouseup', onRelease);
    };
  }, [dragOrigin]);

  return {
    state,
    isDragging: dragOrigin !== undefined,
    containerRef,
    reset: () => dispatch({ type: 'reset' }),
    stopAnimating: () => dispatch({ type: 'stop-animating' }),
    zoomByStep: (direction: 'in' | 'out') => dispatch({ type: 'zoom-step', direction }),
    zoomToPreset: (preset: number) => dispatch({ type: 'zoom-preset', preset }),
    zoomToFit() {
      const diagram = readSvgSize(svg);
      const viewport = container?.getBoundingClientRect();
      // Without a readable size or a viewport there is no ratio to compute, so the view is reset.
      dispatch(diagram && viewport ? { type: 'zoom-to-fit', viewport, diagram } : { type: 'reset' });
    },
    startDrag(event: ReactMouseEvent) {
      if (event.button !== 0) return;
      event.preventDefault();
      // A press at 300 with an offset of 40 stores 260; moving to 320 then gives 60, so the
      // diagram follows without a jump.
      setDragOrigin({ x: event.clientX - state.translate.x, y: event.clientY - state.translate.y });
    },
  };
}
