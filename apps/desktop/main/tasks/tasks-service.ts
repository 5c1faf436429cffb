/*
 * Runs two delivery queues, one for scheduled follow-ups and one for session wakes, and builds the
 * tool server through which an agent works on tasks. A scheduler drives both queues, and start
 * also ticks each of them once by itself. Whatever the queues change is announced through the same
 * broadcastInvalidation. The tools don't go through the queues: they get task operations built
 * over the records that a session already knows.
 */
import type { DueScheduledDispatch } from '@ostral/core/tasks/scheduled-dispatch';
import type { SessionWake } from '@ostral/core/tasks/session-wake';
import { mainLog } from '@ostral/shared/logging/logger';
import { SchedulerService } from '@ostral/shared/scheduler/scheduler-service';
import type { Identified, KnownRecords } from '@ostral/shared/session-tools/known-records';
import type { TasksServerContext, ToolServer } from '../session-runtime/ports';
import { DeliveryQueue } from './delivery/delivery-queue';
import { followUpDelivery } from './delivery/follow-up-delivery';
import { wakeDelivery } from './delivery/wake-delivery';
import type { TaskSweepSummaryStore } from './sweep-summary-store';
import type { TaskDeps } from './task-deps';
import { TaskOperations } from './task-operations';
import type { TaskRunner } from './task-runner';
import { createTasksServer } from './tools/tasks-server';

interface TasksServiceDeps extends TaskDeps {
  taskRunner: TaskRunner;
  sweepSummaries: TaskSweepSummaryStore;
}

/** The agent's side of the task system: its tools, and the delivery of what falls due each minute. */
export class TasksService {
  private readonly followUps: DeliveryQueue<DueScheduledDispatch>;
  private readonly wakes: DeliveryQueue<SessionWake>;
  /**
   * The queues are ticked in turn, so wakes wait for the follow-ups to finish, and a rejected
   * follow-up tick skips the wakes of that run.
   */
  private readonly scheduler = new SchedulerService(async () => {
    await this.runScheduledDispatchTick();
    await this.runSessionWakeTick();
  });

  constructor(private readonly deps: TasksServiceDeps) {
    this.followUps = new DeliveryQueue(followUpDelivery(deps), deps.broadcastInvalidation);
    this.wakes = new DeliveryQueue(wakeDelivery(deps), deps.broadcastInvalidation);
  }

  start(): void {
    this.scheduler.start();
    // What fell due while the app was closed is looked for at once. Unlike in the scheduler's
    // callback, the two ticks run side by side, and each catches its own failure, so that one
    // can't hold back the other or end as an unhandled rejection.
    this.runScheduledDispatchTick().catch((error: unknown) =>
      mainLog.warn('[tasks] initial scheduled dispatch tick failed', error),
    );
    this.runSessionWakeTick().catch((error: unknown) =>
      mainLog.warn('[tasks] initial session wake tick failed', error),
    );
  }

  /** Waits for a delivery that is under way: if it went unmarked, the next launch would send it again. */
  async stop(): Promise<void> {
    // The scheduler goes first, so that it starts no new tick while the queues are being waited
    // for.
    this.scheduler.stop();
    await Promise.all([this.followUps.interrupt(), this.wakes.interrupt()]);
  }

  runScheduledDispatchTick(now = new Date()): Promise<void> {
    return this.followUps.tick(now);
  }

  runSessionWakeTick(now = new Date()): Promise<void> {
    return this.wakes.tick(now);
  }

  createMcpServer(context: TasksServerContext, known?: KnownRecords): ToolServer {
    // A function and not a finished object, because operations are tied to one set of known
    // records and the server decides which set to pass.
    const depsOf = (seen: KnownRecords) => ({
      ...this.deps,
      operations: new TaskOperations(this.deps, seen),
    });
    return createTasksServer(context, depsOf, known);
  }

  /** Rejects when the backend does not answer. */
  readKnown(workspaceId: string, known: KnownRecords): Promise<Identified[]> {
    return new TaskOperations(this.deps, known).readKnown(workspaceId);
  }
}
