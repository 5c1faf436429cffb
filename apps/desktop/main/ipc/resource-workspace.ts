/*
 * Settles which workspace a resource request is about, and refuses with 'input_invalid' when
 * neither the request nor its window gives one.
 */
import { WINDOW_WEB_CONTENTS_ID_PARAM } from './handlers';
import { Refusal } from './refusal';

export interface WindowWorkspaces {
  ensureWindowHasWorkspace(webContentsId: number): { workspaceId: string | null } | null;
}

/** The workspace that a request names, or else the one that its window shows. */
export function resolveResourceWorkspaceId(
  params: Record<string, unknown>,
  windows: WindowWorkspaces,
): string {
  const { workspaceId: named, [WINDOW_WEB_CONTENTS_ID_PARAM]: windowId } = params;
  // A blank name counts as not given. Any other is returned as sent, untrimmed and without a check
  // that such a workspace exists.
  if (typeof named === 'string' && named.trim()) return named;
  if (typeof windowId !== 'number' || !Number.isInteger(windowId))
    throw new Refusal('input_invalid', 'Resource request requires an active workspace');
  // No answer for the window, a null id and an empty id all lead to the same refusal.
  const workspaceId = windows.ensureWindowHasWorkspace(windowId)?.workspaceId;
  if (!workspaceId)
    throw new Refusal('input_invalid', 'Cannot determine active workspace for resource request');
  return workspaceId;
}
