import { fail, ok } from '@ostral/contract/envelope';
import type { ViewsResource } from '@ostral/contract/resources/views';
import { isRecord } from '@ostral/core/json/is-record';
import type { SessionListView } from '@ostral/core/sessions/session-list-view';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { listViews, saveViews } from '@ostral/shared/views/views-storage';
import { z } from 'zod';
import { failureMessage } from '../ipc/failure-message';
import type { ResourceHandlers } from '../ipc/handlers';

const listParams = z.object({ workspaceId: z.string().min(1) });
// Only the pages interpret a view, so each is stored as it comes.
const updateParams = listParams.extend({ views: z.array(z.custom<SessionListView>(isRecord)) });

export function createViewsHandler({
  broadcastInvalidation,
}: {
  broadcastInvalidation(resource: 'views'): void;
}): ResourceHandlers<ViewsResource> {
  return {
    list: async (params) => {
      const { workspaceId } = listParams.parse(params);
      try {
        const workspace = getWorkspaceByNameOrId(workspaceId);
        if (workspace) return ok(listViews(workspace.rootPath));
        ipcLog.error(`views.list: Workspace not found: ${workspaceId}`);
        return ok([]);
      } catch (error) {
        return fail('internal', failureMessage(error, 'Failed to load views'), { kind: 'retry' });
      }
    },

    update: async (params) => {
      const { workspaceId, views } = updateParams.parse(params);
      try {
        const workspace = getWorkspaceByNameOrId(workspaceId);
        if (!workspace) return fail('resource_not_found', 'Workspace not found');
        saveViews(workspace.rootPath, views);
        broadcastInvalidation('views');
        return ok(null);
      } catch (error) {
        return fail('internal', failureMessage(error, 'Failed to save views'));
      }
    },
  };
}
