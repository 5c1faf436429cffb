import type { Automation } from '@ostral/core/automations/automation';
import type { SessionContext } from '../session-context';
import { saveBasics } from './session-changes';

/**
 * The list of chats shows an automation as one of its runs, so they go by its present name and label. Any other change leaves
 * the runs as they are: the user may have taken the label off one.
 */
export function followAutomation(
  context: SessionContext,
  workspaceRootPath: string,
  former: Automation,
  { id, name, labelId }: Automation,
): void {
  if (name === former.name && labelId === former.labelId) return;
  for (const run of context.sessions.list()) {
    if (run.triggeredBy?.automationId !== id || run.workspace.rootPath !== workspaceRootPath) continue;
    if (run.name?.startsWith(former.name)) run.name = name + run.name.slice(former.name.length);
    if (labelId !== former.labelId) run.label = labelId;
    saveBasics(context, run, { name: run.name, label: run.label ?? null });
  }
}
