/*
 * Turns one tick into queued heartbeat runs. It stops early when no workspace is enabled or
 * background execution is not ready. Otherwise it compares the stored schedule of each enabled
 * workspace with `now`, records the decision in one span, and hands the due workspaces that are
 * not running to the queue. Errors are reported here and go no further; one that comes from a
 * single schedule leaves the other workspaces' checks going.
 */
import type { Attributes } from '@opentelemetry/api';
import { reportError } from '@ostral/shared/logging/error-reporter';
import { mainLog } from '@ostral/shared/logging/logger';
import { getBackgroundExecutionReadiness } from '@ostral/shared/scheduler/background-readiness';
import { recordEventSpan } from '../../telemetry/event-span';
import type { HeartbeatRunQueue } from '../runs/run-queue';
import type { HeartbeatSettingsStore } from '../settings/settings-store';
import { evaluateSchedule } from './evaluate-schedule';
import { loadHeartbeatSchedulerState } from './scheduler-state';

function reportTickFailure(error: unknown, attributes?: Attributes): void {
  mainLog.error('HeartbeatService: tick failed', error);
  reportError(error, { 'error.type': 'heartbeat_tick_failed', ...attributes });
}

/** A deferred tick saves nothing, so the first ready one still sees the slots that passed. */
function defersTick(enabledCount: number): boolean {
  const readiness = getBackgroundExecutionReadiness();
  if (readiness.ok) return false;
  const { reason, retryAfterMs, awakeForMs } = readiness;
  // `awakeForMs` can be missing, and -1 cannot be mistaken for a real duration.
  recordEventSpan('heartbeat.tick', {
    'heartbeat.deferred': true,
    'heartbeat.deferred_reason': reason,
    'heartbeat.deferred_retry_after_ms': retryAfterMs,
    'heartbeat.power.awake_for_ms': awakeForMs ?? -1,
    'heartbeat.enabled_workspace_count': enabledCount,
  });
  mainLog.info('HeartbeatService: cron deferred - background execution not ready', {
    reason,
    retryAfterMs,
    awakeForMs,
  });
  return true;
}

/** A slot is used up as its run begins. One that comes while the workspace's run is under way is left out. */
function findDueWorkspaces(
  settings: HeartbeatSettingsStore,
  queue: HeartbeatRunQueue,
  workspaceIds: string[],
  now: Date,
) {
  // One map serves the whole loop, and each save writes all of it. Do not await between this load
  // and the last save: a run that completed meanwhile would have its `lastCompletedRunAt`
  // overwritten with the old value.
  const states = loadHeartbeatSchedulerState();
  const due: string[] = [];
  const catchup: string[] = [];
  for (const workspaceId of workspaceIds) {
    const resolved = settings.resolveForWorkspace(workspaceId);
    if (!resolved) continue;
    try {
      const { isDue, isCatchup, save } = evaluateSchedule(states, workspaceId, resolved.cron, now);
      // A due slot of a workspace that is not running stays unsaved here; the queue saves it just
      // before the run. If the model cannot be reached then, the slot is still due at the next
      // tick.
      if (!isDue || queue.isRunning(workspaceId)) save();
      if (isDue) due.push(workspaceId);
      if (isCatchup) catchup.push(workspaceId);
    } catch (error) {
      // One workspace's bad cron must not hold up the others.
      reportTickFailure(error, { 'workspace.id': workspaceId });
    }
  }
  return { due, catchup };
}

/**
 * For 'queued' and ['a', 'b'] this gives `heartbeat.queued_count` 2 and
 * `heartbeat.queued_workspace_ids` 'a,b'.
 */
function describeWorkspaces(group: string, ids: string[]): Attributes {
  return { [`heartbeat.${group}_count`]: ids.length, [`heartbeat.${group}_workspace_ids`]: ids.join(',') };
}

/** Queues the workspaces that are due, and ends when they have run. Never rejects. */
export async function runMinuteTick(
  settings: HeartbeatSettingsStore,
  queue: HeartbeatRunQueue,
  now: Date,
): Promise<void> {
  try {
    const enabled = settings.getEnabledWorkspaceIds();
    if (enabled.length === 0 || defersTick(enabled.length)) return;

    const { due, catchup } = findDueWorkspaces(settings, queue, enabled, now);
    // Nothing is awaited since the schedules were checked, so `isRunning` still gives the same
    // answers. If a and b are due and b is running, a is queued and b is reported as skipped.
    const queued = due.filter((id) => !queue.isRunning(id));
    recordEventSpan('heartbeat.tick', {
      'heartbeat.enabled_workspace_count': enabled.length,
      'heartbeat.due': due.length > 0,
      ...describeWorkspaces('queued', queued),
      ...describeWorkspaces(
        'skipped_inflight',
        due.filter((id) => queue.isRunning(id)),
      ),
      ...describeWorkspaces('catchup', catchup),
    });
    if (queued.length === 0) return;
    mainLog.info('HeartbeatService: cron due — running heartbeat');
    // Awaited so that a rejection reaches the catch below. The promise covers the queue's whole
    // loop, including workspaces that others have queued.
    await queue.runScheduled(queued);
  } catch (error) {
    reportTickFailure(error);
  }
}
