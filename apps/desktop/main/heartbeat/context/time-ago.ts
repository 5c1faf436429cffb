import { isoTimeForAgent } from '@ostral/core/text/time-for-agent';

export function formatTimeAgo(time: number): string {
  const minutes = Math.floor((Date.now() - time) / 60_000);
  const hours = Math.floor(minutes / 60);
  if (minutes < 60) return `${minutes}m ago`;
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}

/** Empty when there was no run, and for a time from a clock that was ahead for a while. */
export function formatLastRun(lastRunAt = Number.NaN): string {
  const date = new Date(lastRunAt);
  if (!(date.getTime() <= Date.now())) return '';
  return `${isoTimeForAgent(date.toISOString())} (${formatTimeAgo(lastRunAt)})`;
}
