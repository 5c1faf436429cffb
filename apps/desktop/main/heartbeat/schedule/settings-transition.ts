import { mainLog } from '@ostral/shared/logging/logger';
import type { HeartbeatRunQueue } from '../runs/run-queue';
import type { HeartbeatSettingsStore, SettingsListener } from '../settings/settings-store';
import { evaluateSchedule } from './evaluate-schedule';
import { loadHeartbeatSchedulerState, saveHeartbeatSchedulerState } from './scheduler-state';

/** A schedule starts at the minute of enabling. A slot in that very minute is left to the immediate run. */
function restartSchedules(settings: HeartbeatSettingsStore, enabled: string[], disabled: string[]): void {
  const states = loadHeartbeatSchedulerState();
  const removed = [...enabled, ...disabled].filter((id) => states.delete(id));
  if (removed.length > 0) saveHeartbeatSchedulerState(states);
  for (const workspaceId of enabled) {
    const resolved = settings.resolveForWorkspace(workspaceId);
    if (resolved) evaluateSchedule(states, workspaceId, resolved.cron, new Date()).save();
  }
}

/** Schedules the workspaces that a write turned on and runs them at once, and forgets those it turned off. */
export function followSettingsTransitions(
  settings: HeartbeatSettingsStore,
  queue: HeartbeatRunQueue,
): SettingsListener {
  return (previous, next) => {
    const before = previous?.workspaceIds ?? [];
    const enabled = next.workspaceIds.filter((id) => !before.includes(id));
    const disabled = before.filter((id) => !next.workspaceIds.includes(id));
    try {
      if (enabled.length + disabled.length > 0) restartSchedules(settings, enabled, disabled);
    } catch (error) {
      mainLog.warn('HeartbeatService: failed to update scheduler state after settings change', error);
    }
    if (enabled.length > 0)
      queue
        .runImmediately(enabled)
        .catch((error) =>
          mainLog.warn('HeartbeatService: requestImmediateHeartbeatRun after settings update failed', error),
        );
  };
}
