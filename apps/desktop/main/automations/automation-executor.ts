import { randomUUID } from 'node:crypto';
import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import type { SessionTrigger } from '@ostral/core/sessions/session-fields';
import { findFolder, WAKE_MS } from '@ostral/shared/files/folder-reach';
import { mainLog } from '@ostral/shared/logging/logger';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { loadAllSkills } from '@ostral/shared/skills/skill-storage';
import { failureMessage } from '../ipc/failure-message';
import type { AutomationStore } from './automation-store';
import {
  buildRunSessionOptions,
  describeEarlierRuns,
  describeLostWorkflows,
  prepareRunPrompt,
  type RunSessions,
  runPromptToEnd,
} from './run-session';

const SESSION_SCHEDULE_OFFSET_MS = 60 * 60 * 1000;
const PUT_OFF = 'Put off until the AI provider can be reached and serves your account.';
/** Each has an engine and the user's MCP servers, and after a day away every schedule is due. */
const MAX_RUNS_AT_WORK = 3;

interface ExecutorDeps {
  workspaceId: string;
  store: AutomationStore;
  sessionManager: RunSessions;
  runsAtWork: Set<AutomationRun>;
  onRunRecorded(): void;
  onSessionGenerated(): void;
}

/** Carries out the runs of one workspace. A run is in flight while its session is created, not while the agent works. */
export class AutomationExecutor {
  private readonly inFlight = new Set<AutomationRun>();
  private readonly lastExecutedSlots = new Map<string, number>();

  constructor(private readonly deps: ExecutorDeps) {}

  hasAnyActiveRuns(): boolean {
    return this.inFlight.size > 0;
  }

  hasRoom(): boolean {
    return this.deps.runsAtWork.size < MAX_RUNS_AT_WORK;
  }

  canReachModel(): Promise<boolean> {
    return this.deps.sessionManager.canReachModel();
  }

  /** Tells the user once why nothing has happened. The slot stays due. */
  putOff({ id: automationId }: Automation, scheduledFor: number): void {
    if (this.deps.store.listRuns(automationId, 1)[0]?.error === PUT_OFF) return;
    const run = { id: randomUUID(), automationId, scheduledFor, startedAt: Date.now() };
    this.record({ ...run, trigger: 'schedule', status: 'skipped', error: PUT_OFF });
  }

  clearAutomation(automationId: string): void {
    this.lastExecutedSlots.delete(automationId);
  }

  /** A run without a slot is a manual one, and is never skipped. Rejects only when the run cannot be recorded. */
  async execute(automation: Automation, scheduledFor?: number, dueSince?: number): Promise<AutomationRun> {
    const run: AutomationRun = {
      id: randomUUID(),
      automationId: automation.id,
      ...(scheduledFor === undefined
        ? { trigger: 'manual' }
        : { trigger: 'schedule', scheduledFor, dueSince }),
      status: 'started',
      startedAt: Date.now(),
    };
    if (scheduledFor !== undefined) {
      const error = this.reasonToSkip(automation.id, scheduledFor);
      if (error) return this.record({ ...run, status: 'skipped', error });
      this.lastExecutedSlots.set(automation.id, scheduledFor);
    }

    this.record(run);
    this.inFlight.add(run);
    try {
      return await this.startSession(automation, run);
    } catch (error) {
      return this.recordFailure(run, error);
    } finally {
      this.inFlight.delete(run);
    }
  }

  private reasonToSkip(automationId: string, slot: number): string | undefined {
    if ([...this.inFlight].some((run) => run.automationId === automationId))
      return 'Previous run still in progress';
    return this.lastExecutedSlots.get(automationId) === slot ? 'Scheduled time already executed' : undefined;
  }

  private async startSession(automation: Automation, run: AutomationRun): Promise<AutomationRun> {
    const { workspaceId, store, sessionManager, runsAtWork } = this.deps;
    const earlierRuns = describeEarlierRuns(
      automation,
      run,
      store.listRuns(automation.id),
      sessionManager.getSessions(workspaceId),
      (sessionId) => getSessionPath(store.workspaceRootPath, sessionId),
    );
    const { id: sessionId, workingDirectory } = await sessionManager.createSession(
      workspaceId,
      buildRunSessionOptions(automation, run),
    );
    if (workingDirectory) await findFolder(workingDirectory, WAKE_MS);
    const skillSlugs = loadAllSkills(store.workspaceRootPath, workingDirectory).map(({ slug }) => slug);
    const prompt = prepareRunPrompt(automation.prompt, skillSlugs);
    sessionManager.setSessionSchedule(sessionId, run.startedAt + SESSION_SCHEDULE_OFFSET_MS);
    this.deps.onSessionGenerated();

    const completed: AutomationRun = { ...run, status: 'completed', sessionId, completedAt: Date.now() };
    // Nobody waits for the turn. A later record of the run says how it ended.
    runsAtWork.add(run);
    const blocks = [...earlierRuns, ...describeLostWorkflows(prompt.text, skillSlugs)];
    runPromptToEnd(sessionManager, sessionId, prompt, blocks)
      .finally(() => runsAtWork.delete(run))
      .then(
        () => this.record({ ...completed, isUnderWay: false }),
        (error: unknown) => {
          mainLog.error(`[automation ${automation.id}] sendMessage failed for session ${sessionId}:`, error);
          this.recordFailure({ ...run, sessionId }, error);
        },
      )
      .catch((error: unknown) =>
        mainLog.error(`[automation ${automation.id}] Failed to record the run:`, error),
      );
    return this.record({ ...completed, isUnderWay: true });
  }

  /**
   * The agent has brought in a retry what the run had failed to. What it says once the user has sent a draft of the run's is no
   * result, and leaves the chat without a description.
   */
  recordRetried({ automationId, runId }: SessionTrigger): void {
    const { workspaceId, store, sessionManager } = this.deps;
    const run = store.listRuns(automationId).find(({ id }) => id === runId);
    if (run?.status !== 'failed') return;
    const chat = sessionManager.getSessions(workspaceId).find(({ id }) => id === run.sessionId);
    if (chat?.description) this.record({ ...run, status: 'completed', error: undefined });
  }

  private recordFailure(run: AutomationRun, cause: unknown): AutomationRun {
    const error = failureMessage(cause, 'Automation run failed');
    return this.record({ ...run, status: 'failed', isUnderWay: false, error, completedAt: Date.now() });
  }

  private record(run: AutomationRun): AutomationRun {
    this.deps.store.appendRun(run);
    this.deps.onRunRecorded();
    return run;
  }
}
