const DAY = 86_400;
const UNITS = [
  ['y', 365 * DAY],
  ['mo', 30 * DAY],
  ['w', 7 * DAY],
  ['d', DAY],
  ['h', 3600],
  ['m', 60],
] as const;

/** How long ago a time was, rounded down to its largest unit: "45s", "3h", "2mo". */
export function formatCompactAge(time: number, now = Date.now()): string {
  const seconds = Math.max(0, (now - time) / 1000);
  const [unit, length] = UNITS.find(([, candidate]) => seconds >= candidate) ?? ['s', 1];
  return `${Math.floor(seconds / length)}${unit}`;
}
