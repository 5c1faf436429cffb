/*
 * Estimates how often a schedule fires on average over the coming week and words a warning in one
 * of two grades. The count of runs gives the mean interval in hours, which picks both the grade
 * and the text.
 */
import { countOf } from '../text/count-of';
import { getScheduledDatesBetween, parseCron, splitCronFields } from './cron-schedule';
import { getScheduleProblem } from './schedule-labels';

const WEEK_HOURS = 7 * 24;
const RECOMMENDED_DAILY_AUTOMATION_INTERVAL_HOURS = 24;
const RECOMMENDED_MIN_AUTOMATION_INTERVAL_HOURS = 4;

export interface AutomationWarning {
  code: 'frequent' | 'high-frequency';
  message: string;
}

/** Every day on which a cron fires has the same slots. In UTC, a clock change does not count. */
function countRunsInComingWeek(cron: string): number {
  const { hour, minute } = parseCron(cron).fields;
  // Looking for days rather than slots keeps the search to at most seven dates. "30 9,17 * * 1-5"
  // becomes "0 0 * * 1-5": 5 days × 2 hours × 1 minute = 10 runs.
  const midnight = ['0', '0', ...splitCronFields(cron).slice(2)].join(' ');
  const now = Date.now();
  const days = getScheduledDatesBetween(midnight, 'UTC', now, now + WEEK_HOURS * 3_600_000);
  return days.length * hour.values.length * minute.values.length;
}

function formatCadence(hours: number): string {
  return hours >= 1 ? countOf(Math.round(hours), 'hour') : countOf(Math.round(hours * 60), 'minute');
}

/** At most one warning, for a schedule that runs more than once a day. One that cannot be read never runs. */
export function getAutomationWarnings({
  cron,
  timezone,
}: {
  cron: string;
  timezone?: string;
}): AutomationWarning[] {
  if (getScheduleProblem(cron, timezone)) return [];
  // Those 10 runs average 16.8 hours. A week without runs gives Infinity, which the next check
  // lets through without a warning.
  const averageHours = WEEK_HOURS / countRunsInComingWeek(cron);
  if (averageHours >= RECOMMENDED_DAILY_AUTOMATION_INTERVAL_HOURS) return [];

  const runsPerDay = Math.round(24 / averageHours);
  // At 16.8 hours the rounded figure is 1, which would jar with "more than once a day" below, so
  // it is left out.
  const runs = runsPerDay > 1 ? ` (about ${runsPerDay} runs/day)` : '';
  const cadence = `Warning: this automation would run every ${formatCadence(averageHours)}${runs}`;
  if (averageHours < RECOMMENDED_MIN_AUTOMATION_INTERVAL_HOURS) {
    const message = `${cadence}. That can burn through monthly usage very quickly and may leave you without enough usage for normal work. Most users should not run automations this frequently; use once or twice a day unless you explicitly confirm this cadence is worth it. Use Sonnet if you insist on keeping this schedule.`;
    return [{ code: 'high-frequency', message }];
  }
  const message = `${cadence}, which is more than once a day and can use much more monthly usage than expected. Most automations should run once a day; use Sonnet and confirm this cadence explicitly if you still want it.`;
  return [{ code: 'frequent', message }];
}
