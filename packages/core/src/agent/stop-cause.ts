export type StopCause = 'user_stop' | 'silent_stop' | 'superseded' | 'timeout' | 'internal_error';

/** An explicit stop ends the engine process; any other only interrupts its turn. */
export function isExplicitStop(cause: StopCause): boolean {
  return cause === 'user_stop' || cause === 'silent_stop' || cause === 'superseded';
}
