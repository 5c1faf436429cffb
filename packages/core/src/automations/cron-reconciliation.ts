import {
  getMostRecentScheduledDate,
  getNextAutomationRunDate,
  getScheduledDatesBetween,
  resolveAutomationTimezone,
  startOfMinute,
} from './cron-schedule';
import { getZoneOffset } from './zone-offset';

const DAY_MS = 24 * 60 * 60 * 1000;

/** What one decision leaves for the next. All times are epoch milliseconds. */
export interface CronScheduleState {
  /** The search for due slots begins after this minute. It moves only when a slot runs. */
  lastEvaluatedAt: number;
  lastScheduledFor?: number;
  /** What the clocks showed at the last slot, written as if it were UTC. */
  lastLocalTime?: number;
  /** The slot that was to follow, in the zone of that time. */
  nextRunAt?: number;
}

/** Without a `nextState` there is nothing to save. */
export type CronScheduleDecision =
  | { kind: 'run'; scheduledFor: number; nextState: CronScheduleState }
  | { kind: 'none'; nextState?: CronScheduleState };

interface ReconcileInput {
  cron: string;
  timezone?: string;
  now: Date | number;
  previousState?: CronScheduleState | null;
}

/**
 * The next run was still to come, so the schedule has moved: it follows the machine's zone. After a journey west the
 * local time of the last run comes once more, where one east brings a new slot sooner.
 */
function isRepeatedByZone(
  localTime: number,
  minute: number,
  { lastLocalTime, nextRunAt = 0 }: CronScheduleState,
) {
  return nextRunAt > minute && lastLocalTime !== undefined && localTime <= lastLocalTime;
}

/**
 * Whether a slot has come due since the previous decision. Any number of missed slots run once, as the latest of
 * them; a first evaluation catches up nothing. Save `nextState` before starting the run, so that it never repeats.
 */
export function reconcileCronSchedule({
  cron,
  timezone,
  now,
  ...input
}: ReconcileInput): CronScheduleDecision {
  const minute = startOfMinute(now).getTime();
  // A clock that was far ahead for a while must not keep the schedule still until that date.
  const isFromAhead = (input.previousState?.lastEvaluatedAt ?? 0) > minute + DAY_MS;
  const previousState = isFromAhead ? undefined : input.previousState;
  const nextRunAt = getNextAutomationRunDate(cron, timezone, minute).getTime();
  const searchFrom = previousState?.lastEvaluatedAt ?? minute - 1;
  const [first, second] = getScheduledDatesBetween(cron, timezone, searchFrom, minute, 2);

  if (first) {
    const scheduledFor = (second ? getMostRecentScheduledDate(cron, timezone, minute + 1) : first).getTime();
    const lastLocalTime = scheduledFor + getZoneOffset(resolveAutomationTimezone(timezone), scheduledFor);
    if (previousState && isRepeatedByZone(lastLocalTime, minute, previousState))
      return { kind: 'none', nextState: { ...previousState, lastEvaluatedAt: minute } };
    return {
      kind: 'run',
      scheduledFor,
      nextState: { lastEvaluatedAt: minute, lastScheduledFor: scheduledFor, lastLocalTime, nextRunAt },
    };
  }
  return previousState
    ? { kind: 'none' }
    : { kind: 'none', nextState: { lastEvaluatedAt: minute, nextRunAt } };
}
