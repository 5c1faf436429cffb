import { startChatWithMessage } from '../../stores/session/start-chat';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';
import { rendererErrorReporter } from '../../telemetry/error-reporter';

export async function startCreateWorkflowChat(): Promise<void> {
  const workspaceId = getWorkspaceId();
  if (!workspaceId) return;
  await startChatWithMessage(workspaceId, '/create-workflow', {
    name: 'Create a Workflow',
    skillSlugs: ['create-workflow'],
  }).catch((error: unknown) => rendererErrorReporter.reportError('Failed to create workflow session', error));
}
