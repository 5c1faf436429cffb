import { CronExpressionParser } from 'cron-parser';

type Instant = Date | number;

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

export function getSystemTimezone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
}

/** A schedule without a zone follows the machine's, whatever that is at the moment. */
export function resolveAutomationTimezone(timezone?: string): string {
  return timezone ?? getSystemTimezone();
}

/** A file that was edited by hand may hold any value as its cron. */
export function splitCronFields(cron: string): string[] {
  return String(cron).trim().split(/\s+/);
}

/** The strict parser insists on a seconds field. */
function toCronParserExpression(cron: string): string {
  const fields = splitCronFields(cron);
  if (fields.length !== 5) throw new Error('Cron expression must have exactly 5 fields');
  // To the parser "H" is a random number, and another one each time it is asked.
  if (fields.some((field) => /\bH/i.test(field))) throw new Error('Cron expression must not contain "H"');
  return `0 ${fields.join(' ')}`;
}

/** Throws, as does everything built on it, for an expression that the parser refuses. */
export function parseCron(cron: string, timezone?: string, from: Instant = Date.now()) {
  return CronExpressionParser.parse(toCronParserExpression(cron), {
    strict: true,
    tz: resolveAutomationTimezone(timezone),
    currentDate: new Date(from),
  });
}

/** Walks through the slots from an instant, which is never one of them. */
interface SlotWalk {
  next(): Date;
  prev(): Date;
}

/** The parser gives up at a clock change of half an hour, as on Lord Howe Island. The search then goes on a day later. */
function walkSlots(cron: string, timezone?: string, from: Instant = Date.now()): SlotWalk {
  let at = Number(from);
  let slots = parseCron(cron, timezone, at);
  function step(direction: 'next' | 'prev'): Date {
    let slot: Date;
    try {
      slot = slots[direction]().toDate();
    } catch {
      slots = parseCron(cron, timezone, at + (direction === 'next' ? DAY_MS : -DAY_MS));
      slot = slots[direction]().toDate();
    }
    at = slot.getTime();
    return slot;
  }
  return { next: () => step('next'), prev: () => step('prev') };
}

export function startOfMinute(instant: Instant): Date {
  return new Date(Math.floor(Number(instant) / MINUTE_MS) * MINUTE_MS);
}

/** The first slot strictly after `from`. */
export function getNextAutomationRunDate(cron: string, timezone?: string, from?: Instant): Date {
  return walkSlots(cron, timezone, from).next();
}

export function getNextAutomationRunDates(
  cron: string,
  timezone?: string,
  count = 3,
  from?: Instant,
): Date[] {
  const slots = walkSlots(cron, timezone, from);
  return Array.from({ length: count }, () => slots.next());
}

export function toAutomationNextRunIsos(
  cron: string,
  timezone?: string,
  count = 3,
  from?: Instant,
): string[] {
  return getNextAutomationRunDates(cron, timezone, count, from).map((date) => date.toISOString());
}

export function getScheduledDatesBetween(
  cron: string,
  timezone: string | undefined,
  fromExclusive: Instant,
  toInclusive: Instant,
  limit = Infinity,
): Date[] {
  const slots = walkSlots(cron, timezone, fromExclusive);
  const dates: Date[] = [];
  while (dates.length < limit) {
    const date = slots.next();
    if (Number(date) > Number(toInclusive)) break;
    dates.push(date);
  }
  return dates;
}

/**
 * The latest slot strictly before `from`. The parser's way back passes over one that a clock change has moved, such as
 * that of 2:00 to 3:00, and its way forwards does not.
 */
export function getMostRecentScheduledDate(
  cron: string,
  timezone?: string,
  from: Instant = Date.now(),
): Date {
  const slot = walkSlots(cron, timezone, from).prev();
  return getScheduledDatesBetween(cron, timezone, slot, Number(from) - 1).at(-1) ?? slot;
}
