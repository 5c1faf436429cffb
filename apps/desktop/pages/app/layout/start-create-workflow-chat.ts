/*
 * Opens a chat in the active workspace with a slash command as its first message, and does nothing
 * when there is no workspace.
 */
import { showFailure } from '../../stores/session/session-failures';
import { startChatWithMessage } from '../../stores/session/start-chat';
import { getWorkspaceId } from '../../stores/workspace/workspace-state';

export async function startCreateWorkflowChat(): Promise<void> {
  const workspaceId = getWorkspaceId();
  if (!workspaceId) return;
  // A rejected start ends in a shown failure, so callers may drop the promise.
  await startChatWithMessage(workspaceId, '/create-workflow', {
    name: 'Create a Workflow',
    skillSlugs: ['create-workflow'],
  }).catch((error: unknown) =>
    showFailure('Failed to create workflow session', error, 'Could not start the chat'),
  );
}
