/** "1 session", "1,200 sessions". */
export function formatCount(count: number, noun: string): string {
  // Only exactly 1 is singular, so 0 gives "0 sessions". The noun must form its plural with a
  // plain s.
  return `${count.toLocaleString()} ${noun}${count === 1 ? '' : 's'}`;
}

/**
 * The order of the parts and the month names follow the user's locale.
 */
export function formatDay(date: Date | number, { withYear = false } = {}): string {
  return new Date(date).toLocaleDateString(undefined, {
    month: 'short',
    day: 'numeric',
    year: withYear ? 'numeric' : undefined,
  });
}
