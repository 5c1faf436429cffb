/**
 * Turns a byte count into a short label in steps of 1024: 1536 gives "1.5 KB".
 */
const UNITS = ['KB', 'MB', 'GB', 'TB'];

export function formatByteSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  const power = Math.min(Math.floor(Math.log2(bytes) / 10), UNITS.length);
  const value = bytes / 1024 ** power;
  return `${value.toFixed(value >= 100 ? 0 : 1)} ${UNITS[power - 1]}`;
}
