/**
 * Turns the gap between two times into a short age, rounded to whole minutes, hours or days.
 */
const MINUTE = 60;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Empty for a time that is not set. */
export function formatRelativeAge(timeMs: number, nowMs: number): string {
  if (timeMs <= 0) return '';
  const seconds = (nowMs - timeMs) / 1000;
  // A time ahead of now ends here too. From 45 s on, the minutes round to at least 1.
  if (seconds < 45) return 'just now';
  if (seconds < HOUR) return `${Math.round(seconds / MINUTE)}m ago`;
  if (seconds < DAY) return `${Math.round(seconds / HOUR)}h ago`;
  return `${Math.round(seconds / DAY)}d ago`;
}
