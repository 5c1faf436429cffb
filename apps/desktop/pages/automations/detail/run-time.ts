import { isValidAutomationTimezone } from '@ostral/core/automations/cron-validation';
import { isForeignTimezone } from '@ostral/core/automations/schedule-labels';

/**
 * "Thu, Mar 5, 9:00 AM", in the automation's zone if that exists, which is named where the user's clock shows another
 * time. The runs of a yearly one differ in the year alone.
 */
export function formatRunTime(time: Date | number, timezone: string | undefined): string {
  const date = new Date(time);
  const timeZone = timezone && isValidAutomationTimezone(timezone) ? timezone : undefined;
  return date.toLocaleString(undefined, {
    timeZone,
    timeZoneName: isForeignTimezone(timeZone) ? 'short' : undefined,
    year: date.getFullYear() === new Date().getFullYear() ? undefined : 'numeric',
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  });
}
