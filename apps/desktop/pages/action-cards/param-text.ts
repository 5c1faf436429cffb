/** A card's params are as they were stored, which need not fit its kind. */
export function paramText(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
