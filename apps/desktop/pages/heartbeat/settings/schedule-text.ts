import { getNextAutomationRunDate } from '@ostral/core/automations/cron-schedule';
import { formatAutomationSchedule } from '@ostral/core/automations/schedule-labels';

/** Such as "12m", "3h 5m" or "2d 4h". Null for a cron that cannot be read. */
export function timeUntilNextRun(cron: string): string | null {
  try {
    const minutes = Math.ceil((getNextAutomationRunDate(cron).getTime() - Date.now()) / 60_000);
    const hours = Math.floor(minutes / 60);
    if (hours >= 24) return `${Math.floor(hours / 24)}d ${hours % 24}h`;
    return hours > 0 ? `${hours}h ${minutes % 60}m` : `${minutes}m`;
  } catch {
    return null;
  }
}

export function cronInWords(cron: string): string {
  try {
    return formatAutomationSchedule(cron);
  } catch {
    return cron;
  }
}
