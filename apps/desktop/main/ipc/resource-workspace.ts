import { fail, type IpcFailure } from '@ostral/contract/envelope';
import { WINDOW_WEB_CONTENTS_ID_PARAM } from './handlers';

export interface WindowWorkspaces {
  ensureWindowHasWorkspace(webContentsId: number): { workspaceId: string | null } | null;
}

export type WorkspaceResolution = { ok: true; workspaceId: string } | { ok: false; response: IpcFailure };

/** The workspace that a request names, or else the one that its window shows. */
export function resolveResourceWorkspaceId(
  params: Record<string, unknown>,
  windows: WindowWorkspaces,
): WorkspaceResolution {
  const { workspaceId: named, [WINDOW_WEB_CONTENTS_ID_PARAM]: windowId } = params;
  if (typeof named === 'string' && named.trim()) return { ok: true, workspaceId: named };
  if (typeof windowId !== 'number' || !Number.isInteger(windowId)) {
    return { ok: false, response: fail('input_invalid', 'Resource request requires an active workspace') };
  }
  const workspaceId = windows.ensureWindowHasWorkspace(windowId)?.workspaceId;
  return workspaceId
    ? { ok: true, workspaceId }
    : {
        ok: false,
        response: fail('input_invalid', 'Cannot determine active workspace for resource request'),
      };
}
