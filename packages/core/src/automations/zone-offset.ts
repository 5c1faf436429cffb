const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/** How many milliseconds the zone's clocks are ahead of UTC at an instant. */
export function getZoneOffset(timeZone: string, instant: number): number {
  const parts = new Intl.DateTimeFormat('en-US', { timeZone, timeZoneName: 'longOffset' }).formatToParts(
    instant,
  );
  const name = parts.find(({ type }) => type === 'timeZoneName')?.value ?? '';
  const [, sign, hours, minutes] = /([+-])(\d+):(\d+)/.exec(name) ?? [];
  const size = Number(hours ?? 0) * HOUR_MS + Number(minutes ?? 0) * MINUTE_MS;
  return sign === '-' ? -size : size;
}

/** Whether the clocks go forward and back by something else than whole hours, as on Lord Howe Island. */
export function hasUnevenClockChanges(timeZone: string, instant: number): boolean {
  const year = new Date(instant).getUTCFullYear();
  const [january = 0, july = 0] = [0, 6].map((month) => getZoneOffset(timeZone, Date.UTC(year, month)));
  return (january - july) % HOUR_MS !== 0;
}

/** `localTime` is written as if it were UTC. One that a clock change repeats means the first of the two. */
export function localTimeToInstant(localTime: number, timeZone: string): number {
  const instant = localTime - getZoneOffset(timeZone, localTime - DAY_MS);
  return localTime - getZoneOffset(timeZone, instant);
}
