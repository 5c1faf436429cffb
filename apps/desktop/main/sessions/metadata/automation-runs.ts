import type { Automation } from '@ostral/core/automations/automation';
import type { SessionContext } from '../session-context';
import { saveBasics } from './session-changes';

/** The list of chats shows an automation as one of its runs, so they go by its present name and label. */
export function followAutomation(
  context: SessionContext,
  workspaceRootPath: string,
  { name: formerName }: Automation,
  { id, name, labelId: label }: Automation,
): void {
  for (const run of context.sessions.list()) {
    if (run.triggeredBy?.automationId !== id || run.workspace.rootPath !== workspaceRootPath) continue;
    const runName = run.name?.startsWith(formerName) ? name + run.name.slice(formerName.length) : run.name;
    if (run.name === runName && run.label === label) continue;
    Object.assign(run, { name: runName, label });
    saveBasics(context, run, { name: runName, label: label ?? null });
  }
}
