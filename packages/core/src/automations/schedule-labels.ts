import cronstrue from 'cronstrue';
import { toErrorMessage } from '../errors/error-message';
import { parseCron, resolveAutomationTimezone } from './cron-schedule';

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

/** Why a stored schedule never runs. Only a file that was edited by hand, or written long ago, holds such a one. */
export function getScheduleProblem(cron: string, timezone?: string): string | undefined {
  try {
    formatTimezoneLabel(resolveAutomationTimezone(timezone));
    parseCron(cron, timezone);
    formatAutomationSchedule(cron, timezone);
  } catch (error) {
    return toErrorMessage(error);
  }
}
