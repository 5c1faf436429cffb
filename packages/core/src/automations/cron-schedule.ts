import { CronExpressionParser } from 'cron-parser';

type Instant = Date | number;

const MINUTE_MS = 60_000;

export function getSystemTimezone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC';
}

/** A schedule without a zone follows the machine's, whatever that is at the moment. */
export function resolveAutomationTimezone(timezone?: string): string {
  return timezone ?? getSystemTimezone();
}

export function splitCronFields(cron: string): string[] {
  return cron.trim().split(/\s+/);
}

/** The strict parser insists on a seconds field. */
function toCronParserExpression(cron: string): string {
  const fields = splitCronFields(cron);
  if (fields.length !== 5) throw new Error('Cron expression must have exactly 5 fields');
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

export function startOfMinute(instant: Instant): Date {
  return new Date(Math.floor(Number(instant) / MINUTE_MS) * MINUTE_MS);
}

/** The first slot strictly after `from`. */
export function getNextAutomationRunDate(cron: string, timezone?: string, from?: Instant): Date {
  return parseCron(cron, timezone, from).next().toDate();
}

export function getNextAutomationRunDates(
  cron: string,
  timezone?: string,
  count = 3,
  from?: Instant,
): Date[] {
  const slots = parseCron(cron, timezone, from);
  return Array.from({ length: count }, () => slots.next().toDate());
}

export function toAutomationNextRunIsos(
  cron: string,
  timezone?: string,
  count = 3,
  from?: Instant,
): string[] {
  return getNextAutomationRunDates(cron, timezone, count, from).map((date) => date.toISOString());
}

/** The latest slot strictly before `from`. */
export function getMostRecentScheduledDate(cron: string, timezone?: string, from?: Instant): Date {
  return parseCron(cron, timezone, from).prev().toDate();
}

export function getScheduledDatesBetween(
  cron: string,
  timezone: string | undefined,
  fromExclusive: Instant,
  toInclusive: Instant,
  limit = Infinity,
): Date[] {
  const slots = parseCron(cron, timezone, fromExclusive);
  const dates: Date[] = [];
  while (dates.length < limit) {
    const date = slots.next().toDate();
    if (Number(date) > Number(toInclusive)) break;
    dates.push(date);
  }
  return dates;
}
