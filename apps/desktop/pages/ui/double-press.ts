const DOUBLE_PRESS_MS = 700;

/**
 * A press so soon after a card or a request was opened, revised or sent is no approval of what is shown now: nobody can
 * have read it. A press that a busy page handles late counts from the event's own time, which is `pressedAt`.
 */
export function isDoublePress(since: number, pressedAt = performance.now()): boolean {
  return pressedAt - since < DOUBLE_PRESS_MS;
}
