import cronstrue from 'cronstrue';
import { toErrorMessage } from '../errors/error-message';
import { getSystemTimezone, parseCron, resolveAutomationTimezone, splitCronFields } from './cron-schedule';

/** The zone's short name as of now, such as "PDT" in summer and "PST" in winter. */
export function formatTimezoneLabel(timeZone: string): string {
  const parts = new Intl.DateTimeFormat('en-US', {
    timeZone,
    timeZoneName: 'short',
    hour: 'numeric',
  }).formatToParts();
  return parts.find(({ type }) => type === 'timeZoneName')?.value ?? timeZone;
}

/** A zone whose clock is not the user's has to be named wherever one of its times stands. */
export function isForeignTimezone(timezone?: string): boolean {
  return (
    formatTimezoneLabel(resolveAutomationTimezone(timezone)) !== formatTimezoneLabel(getSystemTimezone())
  );
}

/**
 * A step begins anew with each hour, day, month and year: "every 14 days" is the 1st, the 15th and the 29th. It is a step
 * only where it fills its hour or day, and else the values that it stands for.
 */
function nameUnevenSteps(cron: string): string {
  const { minute, hour, dayOfMonth, month, dayOfWeek } = parseCron(cron).fields;
  const values = [minute, hour, dayOfMonth, month, dayOfWeek].map((field) => field.values.map(String));
  return splitCronFields(cron)
    .map((field, index) => {
      const step = Number(/\/(\d+)/.exec(field)?.[1] ?? 1);
      const count = values[index]?.length ?? 0;
      const isEven = count > 1 && step * count === [60, 24][index];
      return step === 1 || isEven ? field : values[index]?.join(',');
    })
    .join(' ');
}

/** "At 09:00 AM, Monday through Friday". */
export function describeCron(cron: string): string {
  return cronstrue.toString(nameUnevenSteps(cron), {
    throwExceptionOnParseError: true,
    use24HourTimeFormat: false,
  });
}

/** "At 09:00 AM, Monday through Friday (PST)". */
export function formatAutomationSchedule(cron: string, timezone?: string): string {
  const words = describeCron(cron);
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
