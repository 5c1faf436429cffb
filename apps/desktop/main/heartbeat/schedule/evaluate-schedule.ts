import { reconcileCronSchedule } from '@ostral/core/automations/cron-reconciliation';
import { resolveAutomationTimezone } from '@ostral/core/automations/cron-schedule';
import {
  type HeartbeatSchedulerState,
  type HeartbeatWorkspaceSchedulerState,
  heartbeatSchedulerStatesEqual,
  saveHeartbeatSchedulerState,
} from './scheduler-state';

/** Whether slots were passed over on the way to this one. Only telemetry asks. */
function isHeartbeatCatchup(
  previous: HeartbeatWorkspaceSchedulerState | undefined,
  slot: number,
  nextRunAt = 0,
): boolean {
  const interval = nextRunAt - slot;
  return (
    previous?.lastScheduledFor !== undefined && interval > 0 && slot - previous.lastScheduledFor > interval
  );
}

/** Compares a workspace's schedule with `now`, and can save that. Another cron or time zone starts it afresh. */
export function evaluateSchedule(
  states: HeartbeatSchedulerState,
  workspaceId: string,
  cron: string,
  now: Date,
) {
  const timezone = resolveAutomationTimezone();
  const scheduleKey = `${cron}:${timezone}`;
  const stored = states.get(workspaceId);
  const previousState = stored?.scheduleKey === scheduleKey ? stored : undefined;
  const decision = reconcileCronSchedule({ cron, timezone, now, previousState });

  const entry = decision.nextState && {
    scheduleKey,
    ...decision.nextState,
    lastCompletedRunAt: stored?.lastCompletedRunAt,
  };
  return {
    /** Uses up the slot that is due, if any. */
    save(): void {
      if (entry && !heartbeatSchedulerStatesEqual(stored, entry))
        saveHeartbeatSchedulerState(states.set(workspaceId, entry));
    },
    isDue: decision.kind === 'run',
    isCatchup:
      decision.kind === 'run' && isHeartbeatCatchup(previousState, decision.scheduledFor, entry?.nextRunAt),
  };
}
