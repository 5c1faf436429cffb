import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import { applyAutomationUpdate, newAutomation } from '@ostral/core/automations/automation-changes';
import {
  parseCreateAutomationInput,
  parseUpdateAutomationInput,
} from '@ostral/core/automations/automation-input';
import { startOfMinute } from '@ostral/core/automations/cron-schedule';
import {
  type AutomationSchedulerState,
  loadAutomationSchedulerState,
  loadAutomations,
  saveAutomationConfig,
  saveAutomationSchedulerState,
} from '@ostral/shared/automations/automation-files';
import { appendAutomationRun, loadAutomationRuns } from '@ostral/shared/automations/run-history';
import { listLabels } from '@ostral/shared/config/labels';
import { getWorkspaceAutomationConfigPath } from '@ostral/shared/workspaces/workspace-paths';

function findAutomation(automations: readonly Automation[], id: string): Automation {
  const automation = automations.find((candidate) => candidate.id === id);
  if (!automation) throw new Error(`No automation with ID '${id}' found.`);
  return automation;
}

/** The three automation files of one workspace. Every change is synchronous, so no two can interleave. */
export class AutomationStore {
  private definitions: { fileStamp: string; automations: Automation[] } | undefined;
  private schedulerStates: AutomationSchedulerState[] | undefined;

  constructor(readonly workspaceRootPath: string) {}

  /** Sorted by name. The file is read again only when it changed, as it does by seeding, a merge or a hand. */
  list(): readonly Automation[] {
    const stats = statSync(getWorkspaceAutomationConfigPath(this.workspaceRootPath), {
      throwIfNoEntry: false,
    });
    const fileStamp = `${stats?.ino}:${stats?.mtimeMs}:${stats?.size}`;
    if (this.definitions?.fileStamp !== fileStamp) {
      const automations = loadAutomations(this.workspaceRootPath).sort((a, b) =>
        a.name.localeCompare(b.name),
      );
      this.definitions = { fileStamp, automations };
    }
    return this.definitions.automations;
  }

  get(id: string): Automation {
    return findAutomation(this.list(), id);
  }

  create(rawInput: unknown): Automation {
    const input = parseCreateAutomationInput(rawInput);
    this.assertKnownLabelId(input.labelId);
    const automation = newAutomation(randomUUID(), input, Date.now());
    if (automation.enabled) this.beginSchedule(automation);
    this.save([...loadAutomations(this.workspaceRootPath), automation]);
    return automation;
  }

  update(id: string, rawInput: unknown): Automation {
    const input = parseUpdateAutomationInput(rawInput);
    const automations = loadAutomations(this.workspaceRootPath);
    const current = findAutomation(automations, id);
    // A label that was deleted since may stay.
    if (input.labelId !== current.labelId) this.assertKnownLabelId(input.labelId);
    const updated = applyAutomationUpdate(current, input, Date.now());
    // The form sends every field, and a new name or prompt must not lose a run that waits for the provider.
    const fields = ['cron', 'timezone', 'enabled'] as const;
    if (fields.some((field) => updated[field] !== current[field])) this.beginSchedule(updated);
    this.save(automations.map((automation) => (automation === current ? updated : automation)));
    return updated;
  }

  /**
   * For all in use that name no folder, which would otherwise move on with the workspace's default. One that was never switched
   * on, such as a starter, has no work in any yet.
   */
  keepFolder(workingDirectory: string): void {
    const automations = loadAutomations(this.workspaceRootPath);
    const runs = this.getLatestTerminalRuns();
    const wouldMove = ({ id, enabled, workingDirectory: own }: Automation) =>
      !own && (enabled || runs.has(id));
    if (!automations.some(wouldMove)) return;
    this.save(
      automations.map((automation) =>
        wouldMove(automation) ? { ...automation, workingDirectory } : automation,
      ),
    );
  }

  /** Its runs stay in the history. */
  delete(id: string): Automation {
    const automations = loadAutomations(this.workspaceRootPath);
    const removed = findAutomation(automations, id);
    this.setSchedulerState(id, undefined);
    this.save(automations.filter((automation) => automation !== removed));
    return removed;
  }

  appendRun(run: AutomationRun): void {
    appendAutomationRun(this.workspaceRootPath, run);
  }

  listRuns(automationId: string, limit?: number): AutomationRun[] {
    return loadAutomationRuns(this.workspaceRootPath, automationId, limit);
  }

  /** By automation id. */
  getLatestTerminalRuns(): Map<string, AutomationRun> {
    const runs = loadAutomationRuns(this.workspaceRootPath, undefined, Infinity);
    const ended = runs.filter(({ status }) => status !== 'started');
    // The newest come first, and the last entry of a key stays.
    return new Map(ended.reverse().map((run) => [run.automationId, run]));
  }

  getSchedulerState(automationId: string): AutomationSchedulerState | undefined {
    return this.readSchedulerStates().find((state) => state.automationId === automationId);
  }

  /** Without a state, the automation counts as never evaluated. */
  setSchedulerState(
    automationId: string,
    next: Omit<AutomationSchedulerState, 'automationId'> | undefined,
  ): void {
    const states = this.readSchedulerStates().filter((state) => state.automationId !== automationId);
    if (next) states.push({ automationId, ...next });
    states.sort((a, b) => a.automationId.localeCompare(b.automationId));
    saveAutomationSchedulerState(this.workspaceRootPath, states);
    this.schedulerStates = states;
  }

  /**
   * One that is new, changed or resumed does not catch up on its past, but on what it misses from now on: the machine
   * may go to sleep, or have just woken, before the first look at it.
   */
  private beginSchedule({ id, enabled, updatedAt }: Automation): void {
    const lastEvaluatedAt = startOfMinute(updatedAt).getTime();
    this.setSchedulerState(id, enabled ? { lastEvaluatedAt } : undefined);
  }

  private readSchedulerStates(): AutomationSchedulerState[] {
    this.schedulerStates ??= loadAutomationSchedulerState(this.workspaceRootPath);
    return this.schedulerStates;
  }

  private save(automations: Automation[]): void {
    saveAutomationConfig(this.workspaceRootPath, automations);
    this.definitions = undefined;
  }

  private assertKnownLabelId(labelId: string | null | undefined): void {
    if (labelId && !listLabels(this.workspaceRootPath).some(({ id }) => id === labelId))
      throw new Error(`Label '${labelId}' not found`);
  }
}
