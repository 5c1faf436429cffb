import { isValidAutomationTimezone } from '@ostral/core/automations/cron-validation';

/** "Thu, Mar 5, 9:00 AM", in the automation's zone if that exists. The runs of a yearly one differ in the year alone. */
export function formatRunTime(time: Date | number, timeZone: string | undefined): string {
  const date = new Date(time);
  return date.toLocaleString(undefined, {
    timeZone: timeZone && isValidAutomationTimezone(timeZone) ? timeZone : undefined,
    year: date.getFullYear() === new Date().getFullYear() ? undefined : 'numeric',
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  });
}
