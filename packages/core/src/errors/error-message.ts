/** The message of anything that can be thrown. */
export function toErrorMessage(value: unknown): string {
  if (value instanceof Error) return value.message;
  try {
    return String(value);
  } catch {
    // An object without a prototype has no text form of its own.
    return Object.prototype.toString.call(value);
  }
}

export function toError(value: unknown): Error {
  return value instanceof Error ? value : new Error(toErrorMessage(value));
}
