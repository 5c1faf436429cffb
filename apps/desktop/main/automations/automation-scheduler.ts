import { randomUUID } from 'node:crypto';
import type { Automation } from '@ostral/core/automations/automation';
import { reconcileCronSchedule } from '@ostral/core/automations/cron-reconciliation';
import { reportError } from '@ostral/shared/logging/error-reporter';
import { getBackgroundExecutionReadiness } from '@ostral/shared/scheduler/background-readiness';
import { markSpanError } from '@ostral/shared/telemetry/record-error';
import { withSpan } from '@ostral/shared/telemetry/spans';
import { failureMessage } from '../ipc/failure-message';
import type { AutomationExecutor } from './automation-executor';
import type { AutomationStore } from './automation-store';

/** Starts the automations of one workspace whose slots have come due. */
export class AutomationScheduler {
  private isRunning = false;
  /** A file or schedule stays broken until somebody mends it, and is reported only when it begins to fail. */
  private failures = new Set<string>();
  private previousFailures = new Set<string>();

  constructor(
    private readonly workspaceId: string,
    private readonly store: AutomationStore,
    private readonly executor: AutomationExecutor,
  ) {}

  /** Never rejects: a broken file or schedule is reported, and holds up no other automation or workspace. */
  async tick(now: number): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    this.previousFailures = this.failures;
    this.failures = new Set();
    try {
      await this.runPass(now);
    } catch (error) {
      this.reportTickFailure(error);
    } finally {
      this.isRunning = false;
    }
  }

  /**
   * For a run that the user starts: while a slot is due, which may have to wait for other runs, theirs is the run for it, and
   * the work is not done twice. One that cannot reach the model leaves it due.
   */
  async takeDueSlot(
    { id, enabled, cron, timezone }: Automation,
    now: number,
  ): Promise<{ scheduledFor: number; dueSince?: number } | undefined> {
    const read = () => {
      const previousState = this.store.getSchedulerState(id);
      return { previousState, decision: reconcileCronSchedule({ cron, timezone, now, previousState }) };
    };
    if (!enabled || read().decision.kind !== 'run' || !(await this.executor.canReachModel()))
      return undefined;
    // A pass may have taken it meanwhile.
    const { previousState, decision } = read();
    if (decision.kind !== 'run') return undefined;
    this.store.setSchedulerState(id, decision.nextState);
    return { scheduledFor: decision.scheduledFor, dueSince: previousState?.lastEvaluatedAt };
  }

  private runPass(now: number): Promise<void> {
    // One whose runs take longer than its interval would else have every place that becomes free.
    const ranAt = (id: string) => this.store.getSchedulerState(id)?.lastEvaluatedAt ?? 0;
    const ids = this.enabledAutomations()
      .map(({ id }) => id)
      .sort((one, other) => ranAt(one) - ranAt(other));
    const attributes = {
      'automation.workspace_id': this.workspaceId,
      'automation.tick.evaluated_count': ids.length,
    };
    return withSpan('automation.tick', attributes, async (span) => {
      const readiness = ids.length > 0 && getBackgroundExecutionReadiness();
      // Nothing is saved, so the first pass that is ready finds the slots that went by.
      if (readiness && !readiness.ok) {
        span.setAttributes({
          'automation.tick.deferred': true,
          'automation.tick.deferred_reason': readiness.reason,
          'automation.tick.deferred_retry_after_ms': readiness.retryAfterMs,
          'automation.power.awake_for_ms': readiness.awakeForMs ?? -1,
        });
        return;
      }

      let runsStarted = 0;
      let answer: Promise<boolean> | undefined;
      const canReachModel = () => (answer ??= this.executor.canReachModel());
      for (const id of ids) {
        // The slots of the rest stay due until the next pass.
        if (!this.executor.hasRoom()) break;
        // It may have been edited, paused or deleted while the earlier ones were started.
        const automation = this.enabledAutomations().find((candidate) => candidate.id === id);
        try {
          if (automation && (await this.reconcileAutomation(automation, now, canReachModel)))
            runsStarted += 1;
        } catch (error) {
          this.reportTickFailure(error, id);
        }
      }
      span.setAttribute('automation.tick.runs_started', runsStarted);
    });
  }

  private enabledAutomations(): Automation[] {
    return this.store.list().filter(({ enabled }) => enabled);
  }

  private reconcileAutomation(
    automation: Automation,
    now: number,
    canReachModel: () => Promise<boolean>,
  ): Promise<boolean> {
    const { id, cron, timezone } = automation;
    const attributes = {
      'automation.id': id,
      'automation.cron': cron,
      'automation.timezone': timezone ?? '',
    };
    return withSpan('automation.reconcile', attributes, async (span) => {
      const previousState = this.store.getSchedulerState(id);
      const decision = reconcileCronSchedule({ cron, timezone, now, previousState });
      span.setAttributes({
        'automation.decision': decision.kind,
        'automation.last_scheduled_for': decision.nextState?.lastScheduledFor,
        'automation.next_run_at': decision.nextState?.nextRunAt,
      });
      if (decision.kind === 'run' && !(await canReachModel())) {
        this.executor.putOff(automation, decision.scheduledFor);
        return false;
      }
      // Saved first, so that a run which fails or ends the process is not repeated.
      if (decision.nextState) this.store.setSchedulerState(id, decision.nextState);
      if (decision.kind !== 'run') return false;
      span.setAttribute('automation.scheduled_for', decision.scheduledFor);
      await this.safeExecute(automation, decision.scheduledFor, previousState?.lastEvaluatedAt);
      return true;
    });
  }

  private safeExecute(automation: Automation, scheduledFor: number, dueSince?: number): Promise<void> {
    const startedAt = Date.now();
    const attributes = {
      'automation.id': automation.id,
      'automation.trigger': 'schedule',
      'automation.scheduled_for': scheduledFor,
    };
    return withSpan('automation.run', attributes, async (span) => {
      try {
        const { status } = await this.executor.execute(automation, scheduledFor, dueSince);
        span.setAttributes({
          'automation.run.status': status,
          'automation.duration_ms': Date.now() - startedAt,
        });
      } catch (error) {
        markSpanError(span, error);
        span.setAttribute('error.type', 'automation_execute_failed');
        reportError(error, { 'error.type': 'automation_execute_failed', 'automation.id': automation.id });
        try {
          this.store.appendRun({
            id: randomUUID(),
            automationId: automation.id,
            trigger: 'schedule',
            scheduledFor,
            dueSince,
            status: 'failed',
            error: failureMessage(error, 'Automation execution failed'),
            startedAt,
          });
        } catch {
          // The history is what could not be written, and that has been reported.
        }
      }
    });
  }

  private reportTickFailure(error: unknown, automationId?: string): void {
    const failure = `${automationId}: ${error}`;
    this.failures.add(failure);
    if (this.previousFailures.has(failure)) return;
    reportError(error, {
      'error.type': 'scheduler_tick_failed',
      'automation.workspace_id': this.workspaceId,
      'automation.id': automationId,
    });
  }
}
