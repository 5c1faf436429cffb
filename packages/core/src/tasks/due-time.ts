import { isoTimeForAgent } from '../text/time-for-agent';

const HALF_A_DAY_MS = 12 * 3_600_000;

/**
 * A task that is due on a day, not at a time, has the last millisecond of that day where the user was then. It stays due on
 * that day where they are now, whose end is the nearest one. Nothing for a text that is not a time.
 */
export function parseDueTime(text: string | null | undefined): number | undefined {
  const time = Date.parse(text ?? '');
  if (Number.isNaN(time)) return undefined;
  return time % 60_000 === 59_999 ? new Date(time - HALF_A_DAY_MS).setHours(23, 59, 59, 999) : time;
}

/** For an agent, which knows only where the user is now. */
export function localDueTime(text: string | null): string | null {
  const due = parseDueTime(text);
  return due === undefined ? text : isoTimeForAgent(new Date(due).toISOString());
}
