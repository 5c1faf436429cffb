import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { getMemoryDir } from '@ostral/shared/config/config-dir';
import { atomicWriteFileSync } from '@ostral/shared/files/atomic-write';
import { setAside } from '@ostral/shared/files/set-aside';
import { mainLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';

const HEARTBEAT_SCHEDULER_STATE_VERSION = 1;

const optionalTime = z.number().optional().catch(undefined);

/** Times are epoch milliseconds. */
const workspaceStateSchema = z.object({
  /** The cron and the time zone that the times belong to. */
  scheduleKey: z.string().min(1),
  lastEvaluatedAt: z.number(),
  lastScheduledFor: optionalTime,
  nextRunAt: optionalTime,
  lastCompletedRunAt: optionalTime,
});
export type HeartbeatWorkspaceSchedulerState = z.output<typeof workspaceStateSchema>;

const fileSchema = z.object({ states: z.record(z.string(), z.unknown()) }).catch({ states: {} });

/** By workspace id. Load, change and save it without yielding: each writer rewrites the whole file. */
export type HeartbeatSchedulerState = Map<string, HeartbeatWorkspaceSchedulerState>;

const statePath = () => join(getMemoryDir(), 'heartbeat-scheduler-state.json');

function parseStateFile(): unknown {
  const text = existsSync(statePath()) ? readFileSync(statePath(), 'utf8').trim() : '';
  try {
    return text && JSON.parse(text);
  } catch (error) {
    mainLog.warn('HeartbeatService: the scheduler state is not JSON; starting afresh', error);
    setAside(statePath());
    return null;
  }
}

export function loadHeartbeatSchedulerState(): HeartbeatSchedulerState {
  const states: HeartbeatSchedulerState = new Map();
  for (const [workspaceId, entry] of Object.entries(fileSchema.parse(parseStateFile()).states)) {
    const { data } = workspaceStateSchema.safeParse(entry);
    if (data) states.set(workspaceId, data);
  }
  return states;
}

export function saveHeartbeatSchedulerState(states: HeartbeatSchedulerState): void {
  const sorted = Object.fromEntries([...states].sort(([a], [b]) => a.localeCompare(b)));
  const file = { version: HEARTBEAT_SCHEDULER_STATE_VERSION, states: sorted };
  atomicWriteFileSync(statePath(), `${JSON.stringify(file, null, 2)}\n`, { createParents: true });
}

export function clearHeartbeatSchedulerState(): void {
  rmSync(statePath(), { force: true });
}

/** Compares the schedule alone, not the time of the last completed run. */
export function heartbeatSchedulerStatesEqual(
  stored: HeartbeatWorkspaceSchedulerState | undefined,
  next: HeartbeatWorkspaceSchedulerState,
): boolean {
  return (['scheduleKey', 'lastEvaluatedAt', 'lastScheduledFor', 'nextRunAt'] as const).every(
    (key) => stored?.[key] === next[key],
  );
}

/** The next run looks at what is new since `startedAt`: what came while this one worked may have escaped it. */
export function recordHeartbeatRunCompleted(workspaceId: string, startedAt: number): void {
  try {
    const states = loadHeartbeatSchedulerState();
    const entry = states.get(workspaceId);
    if (entry)
      saveHeartbeatSchedulerState(states.set(workspaceId, { ...entry, lastCompletedRunAt: startedAt }));
  } catch (error) {
    mainLog.warn(
      `HeartbeatService: failed to persist lastCompletedRunAt for workspace ${workspaceId}`,
      error,
    );
  }
}
