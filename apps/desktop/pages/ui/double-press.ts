const DOUBLE_PRESS_MS = 700;

/**
 * A press so soon after a card or a request was opened, revised or sent is no approval of what is shown now: nobody can
 * have read it.
 */
export function isDoublePress(since: number, at = performance.now()): boolean {
  return at - since < DOUBLE_PRESS_MS;
}
