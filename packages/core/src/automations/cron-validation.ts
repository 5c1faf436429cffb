import { CronExpressionParser } from 'cron-parser';

/** Throws, naming the problem, unless the text is a valid five-field cron expression. */
export function validateAutomationCron(cron: string): void {
  if (cron.trim().split(/\s+/).length !== 5) throw new Error('Cron expression must have exactly 5 fields');
  // The strict parser insists on a seconds field.
  CronExpressionParser.parse(`0 ${cron.trim()}`, { strict: true });
}

export function isValidAutomationTimezone(timeZone: string): boolean {
  try {
    new Intl.DateTimeFormat('en-US', { timeZone });
    return true;
  } catch {
    return false;
  }
}
