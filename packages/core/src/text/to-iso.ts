/** The ISO 8601 UTC form of a date text, or the text itself when it is not a date. */
export function toIso(dateText: string): string {
  const date = new Date(dateText);
  return Number.isNaN(date.getTime()) ? dateText : date.toISOString();
}
