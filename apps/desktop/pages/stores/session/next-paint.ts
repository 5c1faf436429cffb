import { withDeadline } from '@ostral/core/async/with-deadline';

/** A hidden window paints no frames. */
const HIDDEN_WINDOW_WAIT_MS = 250;

/** Resolves once what has been drawn so far is on the screen. */
export function nextPaint(): Promise<void> {
  const painted = new Promise<void>((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  return withDeadline(painted, HIDDEN_WINDOW_WAIT_MS);
}
