/*
 * Lists and replaces the views of a workspace. Both handlers parse their params before entering
 * `answer`, so a malformed request rejects, while a failure in the storage comes back as an error
 * answer. An update hands over the complete list and then broadcasts the change.
 */
import type { ViewsResource } from '@ostral/contract/resources/views';
import { isRecord } from '@ostral/core/json/is-record';
import type { SessionListView } from '@ostral/core/sessions/session-list-view';
import { getWorkspaceByNameOrId } from '@ostral/shared/config/workspaces';
import { ipcLog } from '@ostral/shared/logging/logger';
import { listViews, saveViews } from '@ostral/shared/views/views-storage';
import { z } from 'zod';
import { answer } from '../ipc/answer';
import type { ResourceHandlers } from '../ipc/handlers';
import { requireWorkspace } from '../ipc/require-workspace';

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
      return answer('Failed to load views', 'retry', () => {
        // A lenient lookup, unlike the one in `update`: an unknown workspace is logged and reads
        // as one without views, so the page gets an empty list instead of an error.
        const workspace = getWorkspaceByNameOrId(workspaceId);
        if (workspace) return listViews(workspace.rootPath);
        ipcLog.error(`views.list: Workspace not found: ${workspaceId}`);
        return [];
      });
    },

    update: async (params) => {
      const { workspaceId, views } = updateParams.parse(params);
      return answer('Failed to save views', 'final', () => {
        saveViews(requireWorkspace(workspaceId).rootPath, views);
        // Stays after the save, so that a failed one announces nothing.
        broadcastInvalidation('views');
        return null;
      });
    },
  };
}
