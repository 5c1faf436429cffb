/**
 * Aborted when the user stops the turn, or an urgent message cuts the call short. The SDK leaves open what it gives a
 * handler besides the arguments.
 */
export function callSignal(extra: unknown): AbortSignal {
  return (extra as { signal: AbortSignal }).signal;
}
