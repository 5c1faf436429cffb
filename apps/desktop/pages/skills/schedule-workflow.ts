import type { LoadedSkill } from '@ostral/core/skills/skill';
import { startChatWithMessage } from '../stores/session/start-chat';
import { reportActionFailure } from '../telemetry/report-action-failure';

/** Starts a chat in which the agent asks when the workflow should run, and creates the automation. */
export async function scheduleWorkflow(
  workspaceId: string,
  { slug, metadata: { name } }: LoadedSkill,
): Promise<void> {
  const message = `Schedule my workflow "${name}" (the skill \`${slug}\`). Ask me when it should run, then create an automation that runs it. Don't run it now.`;
  await startChatWithMessage(workspaceId, message, { name: `Schedule ${name}` }).catch((error: unknown) =>
    reportActionFailure('Failed to schedule workflow', 'workflow_schedule_failed', error),
  );
}
