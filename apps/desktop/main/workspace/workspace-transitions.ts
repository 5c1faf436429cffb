/*
 * Carries out switching, creating and deleting workspaces across the backend, the stored
 * configuration and the open windows. Creating and deleting ask the backend first and touch local
 * state only once it has agreed, so a refused or unreachable backend leaves this side as it was.
 * Deletions run through a queue held in lastDeletion, while switches and creations do not wait for
 * it. Windows learn of a changed list through the 'workspaces' invalidation.
 */
import type { WindowContext } from '@ostral/contract/window-context';
import type { Workspace } from '@ostral/core/config/stored-config';
import { pickWorkspaceSuccessor } from '@ostral/core/workspaces/workspace-plans';
import { loadStoredConfig } from '@ostral/shared/config/config-file';
import { removeWorkspace } from '@ostral/shared/config/remove-workspace';
import { addWorkspace, setDefaultWorkspace } from '@ostral/shared/config/workspaces';
import { generateUniqueWorkspacePath } from '@ostral/shared/workspaces/workspace-folders';
import { getDefaultWorkspacesDir } from '@ostral/shared/workspaces/workspace-paths';
import { z } from 'zod';
import { track } from '../analytics/analytics';
import { buildUrl, jsonRequest } from '../backend/api-client';
import type { BackendFetch } from '../backend/backend-fetch';
import { broadcastInvalidation } from '../ipc/broadcast';
import { failureMessage } from '../ipc/failure-message';
import { RETRY, Refusal } from '../ipc/refusal';
import { logTransition } from './log-transition';
import type { WorkspaceContextController } from './workspace-context-controller';

const createdWorkspace = z.object({ id: z.string().min(1), name: z.string() });
/**
 * Accepts both shapes of error body and reduces them to a string: { error: 'Taken' } and { error:
 * { message: 'Taken' } } both give 'Taken'.
 */
const refusal = z.object({
  error: z.union([z.string(), z.object({ message: z.string() }).transform(({ message }) => message)]),
});

/**
 * Only reads and throws, so a refusal here leaves everything untouched. It has to run inside the
 * queue, where the configuration already reflects the deletion before it.
 */
function planDeletion(workspaceId: string): { workspace: Workspace; successorWorkspaceId: string } {
  const config = loadStoredConfig();
  if (!config) throw new Error('Failed to load configuration');
  const workspace = config.workspaces.find(({ id }) => id === workspaceId);
  if (!workspace) throw new Refusal('resource_not_found', 'Workspace not found');
  const successorWorkspaceId = pickWorkspaceSuccessor(config.workspaces, workspaceId);
  if (!successorWorkspaceId) throw new Refusal('input_invalid', 'Cannot delete the last workspace');
  return { workspace, successorWorkspaceId };
}

/** Keeps the backend, the configuration and the windows in step when workspaces come, go or are switched. */
export class WorkspaceTransitionCoordinator {
  /**
   * The tail of the deletion queue. It never rejects, since deleteWorkspace stores a version with
   * the error swallowed.
   */
  private lastDeletion: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly backendFetch: BackendFetch,
    private readonly contexts: WorkspaceContextController,
    private readonly sessions: { closeWorkspace(workspace: Workspace): Promise<void> },
  ) {}

  switchWindowWorkspace(windowId: number, workspaceId: string): WindowContext {
    // Has to be read before the switch, which replaces the window's context. Switching to the
    // workspace already shown is logged but not tracked.
    const previousWorkspaceId = this.contexts.getWindowContext(windowId).workspaceId;
    const context = this.contexts.switchWindowWorkspace(windowId, workspaceId);
    if (previousWorkspaceId && previousWorkspaceId !== context.workspaceId) {
      track('desktop_workspace_switched', {
        from_workspace_id: previousWorkspaceId,
        to_workspace_id: context.workspaceId,
      });
    }
    logTransition('switch', {
      windowId,
      previousWorkspaceId,
      nextWorkspaceId: context.workspaceId,
      route: context.route,
    });
    return context;
  }

  /** The backend gives the workspace its id and final name before anything is written here. */
  async createWorkspace(
    requestedName: string,
  ): Promise<{ workspace: Workspace; windowContext: WindowContext | null }> {
    const response = await this.backendFetch(
      '/api/v1/workspaces',
      jsonRequest('POST', { name: requestedName }),
    );
    if (!response.ok) {
      // A body that is not JSON becomes null, fails the schema and leaves no reason, so the
      // message falls back to the status, as in "Backend workspace create failed: 502".
      const reason = refusal.safeParse(await response.json().catch(() => null)).data?.error;
      throw new Error(`Backend workspace create failed: ${reason ?? response.status}`);
    }
    // A reply without a usable id or name throws here, before the configuration is touched.
    const { id, name } = createdWorkspace.parse(await response.json());
    // The folder is derived from the name the backend returned, which may differ from the
    // requested one.
    const workspace = addWorkspace({
      id,
      name,
      rootPath: generateUniqueWorkspacePath(name, getDefaultWorkspacesDir()),
    });
    setDefaultWorkspace(id);
    const windowContext = this.contexts.adoptWorkspaceInFocusedWindow(id);
    track('desktop_workspace_created', { workspace_id: id });
    broadcastInvalidation('workspaces');
    logTransition('create', {
      workspaceId: id,
      workspaceName: name,
      rootPath: workspace.rootPath,
      invalidation: 'workspaces',
    });
    return { workspace, windowContext };
  }

  /** One at a time, so that two deletions cannot both pass the last-workspace check. */
  deleteWorkspace(workspaceId: string): Promise<{ success: true; windowContext: WindowContext | null }> {
    // With only A and B left, deleting both at once removes A first; B is planned after that,
    // finds no successor and is refused.
    const deletion = this.lastDeletion.then(() => this.deleteNow(workspaceId));
    // A failed deletion must not block the next one. The caller still sees the failure, because it
    // gets the promise without this catch.
    this.lastDeletion = deletion.catch(() => {});
    return deletion;
  }

  /**
   * The order matters. The default and the windows move to the successor and the sessions are
   * closed while the workspace still exists locally; only then is it removed. A failure on the
   * backend stops before any of that.
   */
  private async deleteNow(workspaceId: string) {
    const { workspace, successorWorkspaceId } = planDeletion(workspaceId);
    await this.deleteOnBackend(workspaceId);
    // The configuration is loaded again because the default may have changed during the request.
    if (loadStoredConfig()?.defaultWorkspaceId === workspaceId) setDefaultWorkspace(successorWorkspaceId);
    const rebound = this.contexts.rebindWindowsFromDeletedWorkspace(workspaceId, successorWorkspaceId);
    await this.sessions.closeWorkspace(workspace);
    try {
      // A false result is turned into an error, so neither the tracking nor the success reply
      // below is reached.
      if (!(await removeWorkspace(workspaceId))) throw new Error('Failed to delete workspace');
    } finally {
      // It may have left the list, and something on the disk.
      broadcastInvalidation('workspaces');
    }
    track('desktop_workspace_deleted', { workspace_id: workspaceId });
    logTransition('delete', {
      workspaceId,
      successorWorkspaceId,
      affectedWindowCount: rebound.length,
      invalidation: 'workspaces',
    });
    // Null when no window had to move; otherwise the context of the first one that did.
    return { success: true as const, windowContext: rebound[0] ?? null };
  }

  private async deleteOnBackend(id: string): Promise<void> {
    const response = await this.backendFetch(buildUrl('/api/v1/workspaces/{id}', { id }), {
      method: 'DELETE',
    }).catch((error) => {
      throw new Refusal('internal', failureMessage(error, 'Cannot reach server to delete workspace.'), RETRY);
    });
    // A 404 counts as deleted. That lets a deletion be repeated when the backend part succeeded
    // earlier but a local step failed.
    if (!response.ok && response.status !== 404) {
      throw new Refusal(
        'internal',
        `Failed to delete workspace from server (HTTP ${response.status}). Try again later.`,
        RETRY,
      );
    }
  }
}
