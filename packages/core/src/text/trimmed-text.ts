/** The value trimmed, or nothing when it is blank or not a text. */
export function trimmedText(value: unknown): string | undefined {
  return (typeof value === 'string' && value.trim()) || undefined;
}
