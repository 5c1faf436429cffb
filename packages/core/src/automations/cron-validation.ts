import { parseCron, splitCronFields } from './cron-schedule';
import { formatAutomationSchedule } from './schedule-labels';

/** How many values each field has. */
const FIELD_SIZES = [60, 24, 31, 12, 7];

/** Throws, naming the problem, unless the text is a five-field cron expression that means what it says. */
export function validateAutomationCron(cron: string): void {
  parseCron(cron);
  // The parser takes "*/90" minutes for once an hour.
  for (const [index, field] of splitCronFields(cron).entries())
    for (const [, step] of field.matchAll(/\/(\d+)/g))
      if (Number(step) > (FIELD_SIZES[index] ?? 0))
        throw new Error(
          `Cron step ${step} is longer than its field. Use the next field for longer intervals.`,
        );
  formatAutomationSchedule(cron);
}

export function isValidAutomationTimezone(timeZone: string): boolean {
  try {
    new Intl.DateTimeFormat('en-US', { timeZone });
    return true;
  } catch {
    return false;
  }
}
