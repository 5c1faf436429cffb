/** With the weekday and the zone, since the agent counts days from it, such as "tomorrow". */
export const timeForAgent = (time: Date | number | string): string =>
  new Date(time).toLocaleString('en-US', {
    weekday: 'long',
    year: 'numeric',
    month: 'long',
    day: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    timeZoneName: 'short',
  });

const IN_UTC = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:\.\d+)?Z$/;
const twoDigits = (value: number) => String(value).padStart(2, '0');

/**
 * Puts a time that stands in UTC among data, as all stored ones do, on the user's clock: what is due in New York by the end of
 * the 31st would be due on the 1st. Any other text stays.
 */
export function isoTimeForAgent(text: string): string {
  const behind = IN_UTC.test(text) ? new Date(text).getTimezoneOffset() : 0;
  // In minutes. Neither UTC itself nor what is no real time has any.
  if (!behind) return text;
  const clock = new Date(Date.parse(text) - behind * 60_000).toISOString().slice(0, -1);
  const offset = Math.abs(behind);
  return `${clock}${behind > 0 ? '-' : '+'}${twoDigits(Math.floor(offset / 60))}:${twoDigits(offset % 60)}`;
}

/** What an answer says to the agent, with its times on the user's clock. */
export const jsonForAgent = (value: unknown): string =>
  JSON.stringify(value, (_key, part: unknown) => (typeof part === 'string' ? isoTimeForAgent(part) : part));
