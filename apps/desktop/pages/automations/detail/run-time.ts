import { isValidAutomationTimezone } from '@ostral/core/automations/cron-validation';

/** "Thu, Mar 5, 9:00 AM", in the automation's zone if that exists. */
export function formatRunTime(time: Date | number, timeZone: string | undefined): string {
  return new Date(time).toLocaleString(undefined, {
    timeZone: timeZone && isValidAutomationTimezone(timeZone) ? timeZone : undefined,
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  });
}
