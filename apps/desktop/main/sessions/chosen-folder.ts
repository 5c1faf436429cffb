import type { SessionBinding } from '@ostral/core/sessions/session-binding';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';

export interface ChatPlace {
  id: string;
  workspace: { id: string; rootPath: string };
  workingDirectory?: string;
  connectionBinding?: SessionBinding;
}

/** For another session that does the chat's work. "none" stands for a folder of its own: the chat's goes when that is deleted. */
export function chosenFolderOf({ id, workspace, workingDirectory = 'none' }: ChatPlace): string {
  return workingDirectory === getSessionPath(workspace.rootPath, id) ? 'none' : workingDirectory;
}
