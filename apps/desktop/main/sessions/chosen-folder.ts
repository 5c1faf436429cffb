import { expandPath } from '@ostral/shared/paths/portable-path';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { loadWorkspaceConfig } from '@ostral/shared/workspaces/workspace-config';

export interface ChatPlace {
  id: string;
  workspace: { id: string; rootPath: string };
  workingDirectory?: string;
}

/**
 * For another session that does the chat's work. "none" stands for a folder of its own: the chat's goes when that is deleted.
 * Nobody has chosen the workspace's default folder, which the user can move, and then name anew in one place.
 */
export function chosenFolderOf({ id, workspace, workingDirectory }: ChatPlace): string | undefined {
  const folder = workingDirectory === getSessionPath(workspace.rootPath, id) ? undefined : workingDirectory;
  const usual = loadWorkspaceConfig(workspace.rootPath)?.defaults?.workingDirectory;
  return folder === (usual ? expandPath(usual) : undefined) ? undefined : (folder ?? 'none');
}
