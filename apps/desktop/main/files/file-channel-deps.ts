import type { Sender } from '@ostral/host/facets/channels';
import type { Host } from '@ostral/host/host';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';

export interface FileChannelDeps {
  host: Pick<Host, 'app' | 'channels' | 'dialogs' | 'shell' | 'thumbnails' | 'fileDrag'>;
  windowManager: { getWorkspaceForWindow(windowId: number): string | null | undefined };
  /** An end-to-end test can answer the next open-file dialog in advance. */
  testControl?: { takeOpenFileDialogPaths(): string[] | null };
}

/** A page reaches only the sessions of the workspace that its window shows. */
export function getWorkspaceRootForEvent(
  { windowManager }: FileChannelDeps,
  sender: Sender,
  purpose: string,
): string {
  const workspaceId = windowManager.getWorkspaceForWindow(sender.id);
  if (!workspaceId) throw new Error(`Cannot determine workspace for ${purpose}`);
  const workspace = getWorkspaceByNameOrId(workspaceId);
  if (!workspace) throw new Error(`Workspace not found: ${workspaceId}`);
  return workspace.rootPath;
}
