const DOUBLE_PRESS_MS = 700;

/**
 * A press so soon after a card or a request was opened, revised or sent is no approval of what is shown now: nobody can
 * have read it.
 */
export function isDoublePress(since: number): boolean {
  return performance.now() - since < DOUBLE_PRESS_MS;
}
