import cronstrue from 'cronstrue';
import { resolveAutomationTimezone } from './cron-schedule';

/** The zone's short name as of now, such as "PDT" in summer and "PST" in winter. */
export function formatTimezoneLabel(timeZone: string): string {
  const parts = new Intl.DateTimeFormat('en-US', {
    timeZone,
    timeZoneName: 'short',
    hour: 'numeric',
  }).formatToParts();
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? timeZone;
}

/** "At 09:00 AM, Monday through Friday (PST)". */
export function formatAutomationSchedule(cron: string, timezone?: string): string {
  const words = cronstrue.toString(cron, { throwExceptionOnParseError: true, use24HourTimeFormat: false });
  const label = formatTimezoneLabel(resolveAutomationTimezone(timezone));
  return label ? `${words} (${label})` : words;
}
