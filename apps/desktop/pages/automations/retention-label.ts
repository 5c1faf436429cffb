/**
 * Words a retention count; null, undefined and 0 keep all.
 */
export function formatRetention(count: number | null | undefined): string {
  if (!count) return 'Keep all';
  return count === 1 ? 'Latest run' : `Latest ${count} runs`;
}
