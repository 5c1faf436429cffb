import {
  getMostRecentScheduledDate,
  getNextAutomationRunDate,
  getScheduledDatesBetween,
  startOfMinute,
} from './cron-schedule';

const DAY_MS = 24 * 60 * 60 * 1000;

/** What one decision leaves for the next. All times are epoch milliseconds. */
export interface CronScheduleState {
  /** The search for due slots begins after this minute. It moves only when a slot runs. */
  lastEvaluatedAt: number;
  lastScheduledFor?: number;
  /** The slot that follows. */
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
    const nextState = { lastEvaluatedAt: minute, lastScheduledFor: scheduledFor, nextRunAt };
    return { kind: 'run', scheduledFor, nextState };
  }
  if (previousState?.nextRunAt === nextRunAt) return { kind: 'none' };
  return { kind: 'none', nextState: { lastEvaluatedAt: minute, ...previousState, nextRunAt } };
}
