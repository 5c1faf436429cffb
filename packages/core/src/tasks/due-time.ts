import { isoTimeForAgent } from '../text/time-for-agent';

const HOUR_MS = 3_600_000;
const DAY_MS = 24 * HOUR_MS;

/**
 * A task that is due on a day, not at a time, has the last millisecond of that day where the user was then. It stays due on
 * that day where they are now. Nothing for a text that is not a time.
 */
export function parseDueTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? '');
  if (Number.isNaN(time)) return undefined;
  const endsHere = new Date(time).setHours(23, 59, 59, 999) === time;
  if (endsHere || time % 60_000 !== 59_999) return time;
  // From Hawaii, ten hours behind UTC, to New Zealand, each zone ends its days at another hour of it, which tells the day.
  const day = new Date(Math.ceil((time - 10 * HOUR_MS) / DAY_MS) * DAY_MS - 1);
  return new Date(day.getUTCFullYear(), day.getUTCMonth(), day.getUTCDate(), 23, 59, 59, 999).getTime();
}

/** For an agent, which knows only where the user is now. */
export function localDueTime(text: string | null): string | null {
  const due = parseDueTime(text);
  return due === undefined ? text : isoTimeForAgent(new Date(due).toISOString());
}
