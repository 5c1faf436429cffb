import { countOf } from '../text/count-of';
import { parseCron } from './cron-schedule';
import { getScheduleProblem } from './schedule-labels';

const RECOMMENDED_DAILY_AUTOMATION_INTERVAL_HOURS = 24;
const RECOMMENDED_MIN_AUTOMATION_INTERVAL_HOURS = 4;

export interface AutomationWarning {
  code: 'frequent' | 'high-frequency';
  message: string;
}

/** Every day on which a cron fires has the same slots, so the count depends on neither the clock nor its changes. */
function countRunsPerDay(cron: string, timezone?: string): number {
  const { hour, minute } = parseCron(cron, timezone).fields;
  return hour.values.length * minute.values.length;
}

function formatCadence(hours: number): string {
  return Number.isInteger(hours) ? countOf(hours, 'hour') : countOf(Math.round(hours * 60), 'minute');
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
  const runsPerDay = countRunsPerDay(cron, timezone);
  const averageHours = 24 / runsPerDay;
  if (averageHours >= RECOMMENDED_DAILY_AUTOMATION_INTERVAL_HOURS) return [];

  const cadence = `Warning: this automation would run every ${formatCadence(averageHours)} (about ${runsPerDay} runs/day)`;
  if (averageHours < RECOMMENDED_MIN_AUTOMATION_INTERVAL_HOURS) {
    const message = `${cadence}. That can burn through monthly usage very quickly and may leave you without enough usage for normal work. Most users should not run automations this frequently; use once or twice a day unless you explicitly confirm this cadence is worth it. Use Sonnet if you insist on keeping this schedule.`;
    return [{ code: 'high-frequency', message }];
  }
  const message = `${cadence}, which is more than once a day and can use much more monthly usage than expected. Most automations should run once a day; use Sonnet and confirm this cadence explicitly if you still want it.`;
  return [{ code: 'frequent', message }];
}
