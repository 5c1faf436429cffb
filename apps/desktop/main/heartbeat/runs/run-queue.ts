import type { Workspace } from '@ostral/core/config/stored-config';
import type { HeartbeatState } from '@ostral/core/heartbeat/heartbeat-state';
import { getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import { recordEventSpan } from '../../telemetry/event-span';
import { evaluateSchedule } from '../schedule/evaluate-schedule';
import { loadHeartbeatSchedulerState } from '../schedule/scheduler-state';
import type { HeartbeatServiceContext } from '../service-context';

export type HeartbeatRunTrigger = 'cron' | 'immediate';

/** Runs one workspace at a time, in the order in which they were queued. */
export class HeartbeatRunQueue {
  private readonly pending = new Map<string, HeartbeatRunTrigger>();
  private runningId: string | undefined;
  private loop: Promise<void> | undefined;

  constructor(
    private readonly context: Pick<
      HeartbeatServiceContext,
      'settings' | 'sessionManager' | 'broadcastHeartbeatState' | 'broadcastInvalidation'
    >,
    private readonly run: (workspace: Workspace, trigger: HeartbeatRunTrigger) => Promise<void>,
  ) {}

  get state(): HeartbeatState {
    return { runningWorkspaceIds: this.runningId ? [this.runningId] : [] };
  }

  isRunning(workspaceId: string): boolean {
    return this.runningId === workspaceId;
  }

  /** Ends when the queue is empty. A workspace that is running now runs once more. */
  runImmediately(workspaceIds: readonly string[]): Promise<void> {
    recordEventSpan('heartbeat.immediate_run', {
      'heartbeat.requested_count': workspaceIds.length,
      'heartbeat.requested_workspace_ids': workspaceIds.join(','),
    });
    for (const id of workspaceIds) this.pending.set(id, 'immediate');
    return this.drain();
  }

  runScheduled(workspaceIds: readonly string[]): Promise<void> {
    for (const id of workspaceIds) if (!this.pending.has(id)) this.pending.set(id, 'cron');
    return this.drain();
  }

  private drain(): Promise<void> {
    // Started a step later, so that a loop with nothing to do cannot end before it is stored.
    this.loop ??= Promise.resolve().then(() => this.drainRunQueue());
    return this.loop;
  }

  private async drainRunQueue(): Promise<void> {
    try {
      while (this.pending.size > 0) await this.runPass();
    } finally {
      this.loop = undefined;
    }
  }

  private async runPass(): Promise<void> {
    let ranAny = false;
    for (const id of [...this.pending.keys()]) {
      const canReachModel = await this.context.sessionManager.canReachModel();
      const trigger = this.pending.get(id) ?? 'cron';
      this.pending.delete(id);
      // Asked at the last moment: the user may have turned it off while an earlier run took its time.
      const workspace = getWorkspaces().find((candidate) => candidate.id === id);
      if (!workspace || !this.context.settings.getEnabledWorkspaceIds().includes(id)) continue;

      // A slot stays due until then, and a later tick queues it again. What the user has just asked for fails at once.
      if (!(canReachModel && this.useUpSlot(id)) && trigger === 'cron') continue;

      this.publish(id);
      await this.run(workspace, trigger).catch((error) =>
        mainLog.warn(`HeartbeatService: failed for workspace "${workspace.name}" (${id})`, error),
      );
      this.publish(undefined);
      ranAny = true;
    }
    if (ranAny) this.context.broadcastInvalidation('sessions');
  }

  /** False when that cannot be saved: the run would be repeated every minute. */
  private useUpSlot(workspaceId: string): boolean {
    try {
      const cron = this.context.settings.resolveForWorkspace(workspaceId)?.cron;
      if (cron) evaluateSchedule(loadHeartbeatSchedulerState(), workspaceId, cron, new Date()).save();
      return true;
    } catch (error) {
      mainLog.warn(`HeartbeatService: failed to save the schedule of workspace ${workspaceId}`, error);
      return false;
    }
  }

  private publish(runningId: string | undefined): void {
    this.runningId = runningId;
    this.context.broadcastHeartbeatState(this.state);
  }
}
