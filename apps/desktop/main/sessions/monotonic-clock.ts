/** Epoch milliseconds that never repeat or go back, so that they can order what happens within one millisecond. */
export function createMonotonicClock(): () => number {
  let last = 0;
  return () => {
    last = Math.max(Date.now(), last + 1);
    return last;
  };
}
