import { toErrorMessage } from './error-message';

/** The value followed by its causes, outermost first. A chain that loops is cut at the first repeat. */
export function causeChain(value: unknown): unknown[] {
  const chain = new Set<unknown>();
  let current = value;
  while (current !== undefined && current !== null && !chain.has(current)) {
    chain.add(current);
    current = current instanceof Error ? current.cause : undefined;
  }
  return [...chain];
}

/** The message of the innermost cause, or nothing when the error has no cause. */
export function getRootCauseMessage(error: unknown): string | undefined {
  const chain = causeChain(error);
  return chain.length > 1 ? toErrorMessage(chain.at(-1)) : undefined;
}
