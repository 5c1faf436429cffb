/*
 * Gives agents the tools to create, list, change and delete the automations of their workspace,
 * and to list the labels for them. What a tool shows is noted in the known records, and a change
 * or deletion is first checked against them, so an agent does not overwrite what it has not seen.
 * Schedules go through a confirmation step before anything is saved. Reading goes to the store,
 * writing through the callbacks of the service.
 */
import { createSdkMcpServer, type SdkTool, tool } from '@ostral/claude-agent-sdk/tools';
import type { Automation } from '@ostral/core/automations/automation';
import { applyAutomationUpdate, newAutomation } from '@ostral/core/automations/automation-changes';
import {
  parseCreateAutomationInput,
  parseUpdateAutomationInput,
} from '@ostral/core/automations/automation-input';
import { EFFORT_OPTIONS } from '@ostral/core/models/effort';
import { listLabels } from '@ostral/shared/config/labels';
import { toolsOfEachAgent } from '@ostral/shared/session-tools/each-agent';
import type { KnownRecords } from '@ostral/shared/session-tools/known-records';
import { jsonResult, textResult } from '@ostral/shared/session-tools/tool-result';
import { z } from 'zod';
import type { ToolServer } from '../session-runtime/ports';
import type { AutomationStore } from './automation-store';
import { FIELD_DESCRIPTIONS, TOOL_DESCRIPTIONS } from './tool-descriptions';
import { automationResult, confirmationResult, DELETED, toListEntry, toToolView } from './tool-results';

/** The automations of the session's workspace. Changes go through the service, which announces them. */
interface WorkspaceAutomations {
  /**
   * Only the reading side of the store is offered, so a tool cannot write past the service and
   * leave a change unannounced.
   */
  getStore(): Pick<AutomationStore, 'workspaceRootPath' | 'list' | 'get' | 'getLatestTerminalRuns'>;
  /** What the agent has to know of the connection on which runs are, if anything. */
  describeConnection(): string | undefined;
  create(input: object): Automation;
  update(id: string, input: unknown): Automation;
  delete(id: string): Automation;
}

const nonEmpty = z.string().min(1);
const effort = z.enum(EFFORT_OPTIONS);
const commonFields = {
  timezone: z.string().optional(),
  allow_frequent_schedule: z.boolean().optional().describe(FIELD_DESCRIPTIONS.allowFrequentSchedule),
};

function createAutomationTools(automations: WorkspaceAutomations, known: KnownRecords): SdkTool[] {
  // Returns its argument so that it can wrap a value on its way into a result. Each automation
  // that reaches the agent has to pass through here, or a later change to it would be checked
  // against an outdated view.
  function show(automation: Automation): Automation {
    known.show(automation.id, toToolView(automation));
    return automation;
  }

  const create = tool(
    'create_automation',
    TOOL_DESCRIPTIONS.create,
    {
      name: nonEmpty,
      prompt: nonEmpty,
      cron: nonEmpty,
      model: nonEmpty.optional(),
      effort: effort.optional(),
      label_id: nonEmpty.optional().describe(FIELD_DESCRIPTIONS.labelId),
      enabled: z.boolean().optional().describe(FIELD_DESCRIPTIONS.enabledAtCreation),
      ...commonFields,
    },
    async ({ allow_frequent_schedule: confirmed, label_id: labelId, enabled = true, ...fields }) => {
      const input = parseCreateAutomationInput({ ...fields, labelId, enabled });
      // The proposal shows the defaults filled in, such as the model, but no id, since nothing is
      // saved yet.
      const proposal = { ...newAutomation('', input, Date.now()), id: undefined };
      // An hourly cron without allow_frequent_schedule ends here with a question and writes
      // nothing. A confirmationResult of undefined means that there is nothing to ask, and the
      // automation is created.
      const confirmation = confirmed ? undefined : confirmationResult('create', proposal);
      return (
        confirmation ?? automationResult(show(automations.create(input)), automations.describeConnection())
      );
    },
  );

  const list = tool(
    'list_automations',
    TOOL_DESCRIPTIONS.list,
    { enabled_only: z.boolean().optional() },
    async ({ enabled_only: enabledOnly }) => {
      const store = automations.getStore();
      // The last runs are read in one go for all automations, not once for each entry.
      const lastRuns = store.getLatestTerminalRuns();
      const entries = store
        .list()
        .filter(({ enabled }) => enabled || !enabledOnly)
        .map((automation) => toListEntry(show(automation), lastRuns.get(automation.id)));
      return jsonResult({ type: 'automation_list', automations: entries, count: entries.length });
    },
  );

  const labels = tool('list_automation_labels', TOOL_DESCRIPTIONS.listLabels, {}, async () => {
    const entries = listLabels(automations.getStore().workspaceRootPath).map(({ id, name, icon }) => ({
      id,
      name,
      icon,
    }));
    return jsonResult({ type: 'automation_labels', labels: entries, count: entries.length });
  });

  const update = tool(
    'update_automation',
    TOOL_DESCRIPTIONS.update,
    {
      id: nonEmpty,
      name: z.string().optional(),
      prompt: z.string().optional(),
      cron: z.string().optional(),
      model: nonEmpty.nullish(),
      effort: effort.nullish(),
      label_id: nonEmpty.nullish().describe(FIELD_DESCRIPTIONS.clearableLabelId),
      enabled: z.boolean().optional().describe(FIELD_DESCRIPTIONS.enabled),
      ...commonFields,
    },
    async ({ id, allow_frequent_schedule: confirmed, label_id: labelId, ...fields }) => {
      const current = automations.getStore().get(id);
      const input = parseUpdateAutomationInput({ ...fields, labelId });
      // The refusal comes before the confirmation: there is no point in asking about a schedule
      // while the agent's picture of the automation is out of date.
      const refusal = known.refuse(id, toToolView(current), input);
      if (refusal) return textResult(refusal);
      // A new prompt or name alone does not ask again, and neither does pausing. Switching on a
      // paused automation does, even with its cron unchanged, since its schedule takes effect only
      // then.
      const setsSchedule = input.cron || input.timezone || (input.enabled && !current.enabled);
      const confirmation =
        setsSchedule && !confirmed
          ? confirmationResult('update', applyAutomationUpdate(current, input, Date.now()))
          : undefined;
      return confirmation ?? automationResult(show(automations.update(id, input)));
    },
  );

  const remove = tool('delete_automation', TOOL_DESCRIPTIONS.delete, { id: nonEmpty }, async ({ id }) => {
    const refusal = known.refuse(id, toToolView(automations.getStore().get(id)));
    if (refusal) return textResult(refusal);
    // The name is taken from the removed automation, as it cannot be looked up afterwards. The
    // same answer goes into the known records, which from then on hold the automation as deleted.
    const answer = { ...DELETED, id, name: automations.delete(id).name };
    known.show(id, answer);
    return jsonResult(answer);
  });

  return [create, list, labels, update, remove];
}

export function createAutomationsToolServer(
  automations: WorkspaceAutomations,
  known?: KnownRecords,
): ToolServer {
  return createSdkMcpServer({
    name: 'automations',
    version: '1.0.0',
    alwaysLoad: true,
    tools: toolsOfEachAgent((seen) => createAutomationTools(automations, seen), known),
  });
}
