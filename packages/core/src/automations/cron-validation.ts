import { parseCron } from './cron-schedule';

/** Throws, naming the problem, unless the text is a valid five-field cron expression. */
export function validateAutomationCron(cron: string): void {
  parseCron(cron);
}

export function isValidAutomationTimezone(timeZone: string): boolean {
  try {
    new Intl.DateTimeFormat('en-US', { timeZone });
    return true;
  } catch {
    return false;
  }
}
