/** Calls `measure` soon, and then at most once a frame while rows move in the scroll pane. */
export function watchViewport(viewport: HTMLElement, measure: () => void): () => void {
  let frame = 0;
  const schedule = () => {
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      measure();
    });
  };
  const observer = new ResizeObserver(schedule);
  // The content too: collapsing a group moves rows without a scroll.
  for (const element of [viewport, ...viewport.children]) observer.observe(element);
  viewport.addEventListener('scroll', schedule, { passive: true });
  schedule();
  return () => {
    cancelAnimationFrame(frame);
    observer.disconnect();
    viewport.removeEventListener('scroll', schedule);
  };
}
