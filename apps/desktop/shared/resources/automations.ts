import type { Automation, AutomationRun } from '@ostral/core/automations/automation';
import type { CreateAutomationInput, UpdateAutomationInput } from '@ostral/core/automations/automation-input';

interface AutomationAddress {
  workspaceId: string;
  id: string;
}

export interface AutomationsResource {
  /** Sorted by name. */
  list: { params: { workspaceId: string }; result: readonly Automation[] };
  get: { params: AutomationAddress; result: Automation };
  create: { params: { workspaceId: string; input: CreateAutomationInput }; result: Automation };
  update: { params: AutomationAddress & { input: UpdateAutomationInput }; result: Automation };
  delete: { params: AutomationAddress; result: Automation };
  /** A run that could not start its session is answered too, with the status "failed". */
  run: { params: AutomationAddress; result: AutomationRun };
  /** The newest first. */
  listRuns: {
    params: { workspaceId: string; automationId: string; limit?: number };
    result: AutomationRun[];
  };
}
