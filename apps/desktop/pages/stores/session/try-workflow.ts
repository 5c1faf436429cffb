import type { LoadedSkill } from '@ostral/core/skills/skill';
import { getWorkspaceId } from '../workspace/workspace-state';
import { showFailure } from './session-failures';
import { runWorkflow } from './start-chat';

/** Runs a workflow in the window's workspace, and tells the user when it could not be started. */
export async function tryWorkflow(skill: LoadedSkill): Promise<void> {
  const workspaceId = getWorkspaceId();
  if (workspaceId)
    await runWorkflow(workspaceId, skill).catch((error: unknown) =>
      showFailure('Failed to run workflow', error),
    );
}
