/*
 * Runs the automations of the configured workspaces and is the one place through which the UI
 * handlers and the agents' tools change them. Each workspace has its own store, executor and
 * scheduler, held in a map that is brought in line with the workspace configuration before a
 * lookup. A change is written by the store first, then announced, and where it may affect
 * retention the session janitor is asked to sweep. The ticker calls tick, which hands the time to
 * the schedulers, while run starts a single automation at once. The set of runs at work is shared
 * by the executors of all workspaces.
 */
import type { AutomationEnabledChange } from '@ostral/contract/pushed-events';
import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import { getSelectedSessionConnectionSlug } from '@ostral/core/sessions/session-binding';
import { quoteName } from '@ostral/core/text/quoted-text';
import { compactAutomationRuns } from '@ostral/shared/automations/run-history';
import { getDefaultLlmConnection, getLlmConnection } from '@ostral/shared/config/llm-connections';
import { getWorkspaceByNameOrId, getWorkspaces } from '@ostral/shared/config/workspaces';
import { mainLog } from '@ostral/shared/logging/logger';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getBackgroundExecutionReadiness } from '@ostral/shared/scheduler/background-readiness';
import { SchedulerService } from '@ostral/shared/scheduler/scheduler-service';
import type { Identified, KnownRecords } from '@ostral/shared/session-tools/known-records';
import type { SessionRetentionRule } from '@ostral/shared/sessions/generated-session-retention';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';
import type { ToolServer } from '../session-runtime/ports';
import { type ChatPlace, chosenFolderOf } from '../sessions/chosen-folder';
import type { SessionJanitor } from '../sessions/janitor/session-janitor';
import { followAutomation } from '../sessions/metadata/automation-runs';
import type { SessionManager } from '../sessions/session-manager';
import { recordEventSpan } from '../telemetry/event-span';
import { AutomationExecutor } from './automation-executor';
import { AutomationScheduler } from './automation-scheduler';
import { AutomationStore } from './automation-store';
import { createAutomationsToolServer } from './automations-tool-server';
import type { RunSessions } from './run-session';
import { DELETED, toToolView } from './tool-results';

interface AutomationServiceDeps {
  sessionManager: RunSessions & Pick<SessionManager, 'context'>;
  sessionJanitor: Pick<SessionJanitor, 'registerRuleProvider' | 'kick'>;
  broadcastInvalidation(resource: 'automations'): void;
  broadcastEnabledChange(change: AutomationEnabledChange): void;
}

interface AutomationWorkspaceContext {
  store: AutomationStore;
  executor: AutomationExecutor;
  scheduler: AutomationScheduler;
}

/**
 * Only a whole number of at least 1 yields a rule: 5 keeps the five latest, while null, 0 or 2.5
 * yield none, so that nothing is cleared away on account of that automation.
 */
function retentionRules(workspaceId: string, automations: readonly Automation[]): SessionRetentionRule[] {
  return automations.flatMap(({ id: automationId, sessionRetentionCount: keepLatest }) =>
    keepLatest && keepLatest >= 1 && Number.isInteger(keepLatest)
      ? { source: 'automation', workspaceId, automationId, keepLatest }
      : [],
  );
}

/**
 * The instructions and workflows that the prompt of a new automation counts on may lie in the folder of its chat. Nobody has
 * chosen the workspace's default one: `keepFolder` holds an automation there, unless the user has moved that folder.
 */
function chosenFolderFor(chat: ChatPlace): string | undefined {
  const usual = loadWorkspaceConfig(chat.workspace.rootPath)?.defaults?.workingDirectory;
  const folder = chosenFolderOf(chat);
  // With a default of "~/Work", a chat in the expanded path of that folder gives undefined, and
  // one in "/clients/berg" gives that path. The default has to be expanded first, or the same
  // folder in its portable form would pass for a chosen one.
  return folder === (usual ? expandPath(usual) : 'none') ? undefined : folder;
}

/** Runs are on the default connection. With another for the chat, the user has chosen who reads its files, and who is paid. */
function describeConnection({ connectionBinding }: ChatPlace): string | undefined {
  const own = getLlmConnection(getSelectedSessionConnectionSlug(connectionBinding) ?? '');
  const usual = getLlmConnection(getDefaultLlmConnection() ?? '');
  // Slugs are compared and not names. Where either connection cannot be found there is nothing to
  // compare, and the agent is told nothing.
  if (!own || !usual || own.slug === usual.slug) return undefined;
  return `The runs use the default AI connection, ${quoteName(usual.name)}, and not ${quoteName(own.name)} as this chat does. Tell the user, since another provider then reads what a run reads.`;
}

/** The automations of all workspaces. A workspace may be given by its id or by its name. */
export class AutomationService {
  private readonly workspaces = new Map<string, AutomationWorkspaceContext>();
  /** The runs of all workspaces whose agents are at work. */
  private readonly runsAtWork = new Set<AutomationRun>();
  private readonly ticker = new SchedulerService(() => this.tick());

  constructor(private readonly deps: AutomationServiceDeps) {
    // The janitor gets a function and not a list, so the rules are built from the automations as
    // they are when it asks.
    deps.sessionJanitor.registerRuleProvider('automations', () => this.buildSessionRetentionRules());
    deps.sessionManager.events.addSessionTerminalOutcomeListener(({ workspaceId, triggeredBy, reason }) => {
      // A retry in the chat of a run ends outside the executor that started it, so its success is
      // learned from the session's outcome. Sessions that no automation triggered are passed over,
      // as are other endings and workspaces without a context.
      if (triggeredBy && reason === 'complete')
        this.workspaces.get(workspaceId)?.executor.recordRetried(triggeredBy);
    });
  }

  start(): void {
    this.syncWorkspaces();
    this.ticker.start();
  }

  stop(): void {
    this.ticker.stop();
  }

  /** A run that is in flight in a removed workspace finishes on its own. */
  syncWorkspaces(): void {
    const roots = new Map(getWorkspaces().map(({ id, rootPath }) => [id, rootPath]));
    // A workspace whose root has moved loses its context here and gets a new one in the second
    // loop, since a store is bound to one path for life. Deleting from a Map while iterating over
    // it is allowed.
    for (const [id, { store }] of this.workspaces)
      if (roots.get(id) !== store.workspaceRootPath) this.workspaces.delete(id);
    for (const [id, rootPath] of roots)
      if (!this.workspaces.has(id)) this.workspaces.set(id, this.createContext(id, rootPath));
  }

  list(workspace: string): readonly Automation[] {
    return this.getWorkspace(workspace).store.list();
  }

  get(workspace: string, id: string): Automation {
    return this.getWorkspace(workspace).store.get(id);
  }

  create(workspace: string, input: unknown): Automation {
    const automation = this.getWorkspace(workspace).store.create(input);
    this.invalidate();
    this.requestSweep();
    return automation;
  }

  update(
    workspace: string,
    id: string,
    input: unknown,
    source: AutomationEnabledChange['source'] = 'user',
  ): Automation {
    const { store } = this.getWorkspace(workspace);
    // The former state has to be fetched before the write: the sessions of earlier runs follow the
    // difference in name and label, and the switch is announced only if the value of enabled
    // differs.
    const before = store.get(id);
    const automation = store.update(id, input);
    followAutomation(this.deps.sessionManager.context, store.workspaceRootPath, before, automation);
    if (automation.enabled !== before.enabled) this.onEnabledTransition(workspace, automation, source);
    this.invalidate();
    this.requestSweep();
    return automation;
  }

  keepFolder(workspace: string, folder: string): void {
    this.getWorkspace(workspace).store.keepFolder(folder);
    this.invalidate();
  }

  delete(workspace: string, id: string): Automation {
    const { store, executor } = this.getWorkspace(workspace);
    // An unknown id throws here, before the executor drops anything or the change is announced.
    const removed = store.delete(id);
    executor.clearAutomation(id);
    this.invalidate();
    return removed;
  }

  /**
   * Runs it now, even while it is paused or the machine has just woken. Where it is at work already, that is the run: two at a
   * time would draft everything twice.
   */
  async run(workspace: string, id: string, now = Date.now()): Promise<AutomationRun> {
    const { store, executor, scheduler } = this.getWorkspace(workspace);
    const automation = store.get(id);
    // This comes before the due slot is taken, so that pressing the button during a run does not
    // use up a slot.
    const atWork = store.listRuns(id).find(({ isUnderWay }) => isUnderWay);
    if (atWork) return atWork;
    // A broken schedule keeps nobody from running it.
    const due = await scheduler.takeDueSlot(automation, now).catch(() => undefined);
    // If a slot is due, this run takes its place and the next tick does not run it again.
    // Otherwise both values are undefined and the run counts as manual.
    return executor.execute(automation, due?.scheduledFor, due?.dueSince);
  }

  listRuns(workspace: string, automationId: string, limit?: number): AutomationRun[] {
    return this.getWorkspace(workspace).store.listRuns(automationId, limit);
  }

  hasActiveRuns(): boolean {
    return [...this.workspaces.values()].some(({ executor }) => executor.hasAnyActiveRuns());
  }

  /** For one workspace, or else for all. */
  async tick(now = Date.now(), workspace?: string): Promise<void> {
    // Asked every minute, or a stretch without any enabled automation would pass for a sleep and cost the next its first slot.
    getBackgroundExecutionReadiness();
    this.syncWorkspaces();
    const due = workspace ? [this.getWorkspace(workspace)] : this.workspaces.values();
    // The workspaces take turns. The iterator reads the live map, so one that a sync removes
    // during an await is no longer visited.
    for (const { scheduler } of due) await scheduler.tick(now);
  }

  createMcpServer(chat: ChatPlace, known?: KnownRecords): ToolServer {
    const workspace = chat.workspace.id;
    return createAutomationsToolServer(
      {
        // The store is looked up at each call, because a chat can outlive the context that was
        // current when its tools were made.
        getStore: () => this.getWorkspace(workspace).store,
        describeConnection: () => describeConnection(chat),
        // The input is spread last, so a workingDirectory that it carries replaces the folder of
        // the chat.
        create: (input) => this.create(workspace, { workingDirectory: chosenFolderFor(chat), ...input }),
        update: (id, input) => this.update(workspace, id, input, 'agent'),
        delete: (id) => this.delete(workspace, id),
      },
      known,
    );
  }

  /** Those that an agent knows, as its tools would show them now. */
  readKnown(workspace: string, known: KnownRecords): Identified[] {
    return known.idsWith('cron').map((id) => {
      // A deleted automation is still answered for under its id, so the agent can learn that it is
      // gone.
      const automation = this.list(workspace).find((each) => each.id === id);
      return automation ? { ...toToolView(automation), id } : { ...DELETED, id };
    });
  }

  private getWorkspace(nameOrId: string): AutomationWorkspaceContext {
    this.syncWorkspaces();
    const workspace = getWorkspaceByNameOrId(nameOrId);
    const context = workspace && this.workspaces.get(workspace.id);
    if (!context) throw new Error(`Workspace ${nameOrId} not found`);
    return context;
  }

  private createContext(workspaceId: string, rootPath: string): AutomationWorkspaceContext {
    try {
      // The history is compacted once per context, before the store is made. A failure is only
      // logged, as the automations can work with a history that was not compacted.
      compactAutomationRuns(rootPath);
    } catch (error) {
      mainLog.warn(`[automations] Failed to compact the run history of workspace ${workspaceId}:`, error);
    }
    const store = new AutomationStore(rootPath);
    // The executor reports back through two callbacks: a recorded run makes the views reload, and
    // a new session may push an older one beyond the number to keep.
    const executor = new AutomationExecutor({
      workspaceId,
      store,
      sessionManager: this.deps.sessionManager,
      runsAtWork: this.runsAtWork,
      onRunRecorded: () => this.invalidate(),
      onSessionGenerated: () => this.requestSweep(),
    });
    return { store, executor, scheduler: new AutomationScheduler(workspaceId, store, executor) };
  }

  private buildSessionRetentionRules(): SessionRetentionRule[] {
    this.syncWorkspaces();
    return [...this.workspaces].flatMap(([workspaceId, { store }]) => {
      // An unreadable automation file costs only its own workspace the rules. The empty list means
      // that none of its sessions are cleared by them.
      try {
        return retentionRules(workspaceId, store.list());
      } catch (error) {
        mainLog.warn(`[automations] No retention rules for workspace ${workspaceId}:`, error);
        return [];
      }
    });
  }

  private onEnabledTransition(
    workspaceId: string,
    { id, name, enabled }: Automation,
    source: AutomationEnabledChange['source'],
  ): void {
    // The caller gets here only when the value has changed, so the former one is simply the
    // opposite.
    recordEventSpan('automation.enabled_changed', {
      'automation.id': id,
      'automation.workspace_id': workspaceId,
      'automation.source': source,
      'automation.enabled': enabled,
      'automation.previously_enabled': !enabled,
    });
    this.deps.broadcastEnabledChange({
      workspaceId,
      automationId: id,
      name,
      enabled,
      source,
      at: Date.now(),
    });
  }

  private invalidate(): void {
    this.deps.broadcastInvalidation('automations');
  }

  /**
   * Nobody waits for the sweep. Its failure is caught here, as it must neither fail the change
   * that asked for it nor end as an unhandled rejection.
   */
  private requestSweep(): void {
    this.deps.sessionJanitor
      .kick()
      .catch((error: unknown) => mainLog.warn('[automations] Session sweep failed:', error));
  }
}
