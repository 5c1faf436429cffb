/*
 * Lists all task list items of a workspace by reading the backend page by page. Params are checked
 * before the gate, so malformed ones are refused even while it is off.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { TaskListItemsResource } from '@ostral/contract/resources/tasks';
import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { dataOrThrow } from '../backend-answer';
import type { TaskResourceDeps } from './resource-deps';

const TASK_LIST_ITEMS_PAGE_SIZE = 200;
/**
 * Together with the page size this bounds one listing: 50 pages of 200 rows are 10,000 rows.
 */
const TASK_LIST_ITEMS_MAX_PAGES = 50;

const listParams = z.object({ workspaceId: z.uuid() });

export function createTaskListItemsHandler({
  taskApi,
}: TaskResourceDeps): ResourceHandlers<TaskListItemsResource> {
  async function listAll(workspaceId: string): Promise<unknown[]> {
    const limit = TASK_LIST_ITEMS_PAGE_SIZE;
    const items: unknown[] = [];
    // Pages are read in turn because only a short page shows the end. With 250 items, offset 0
    // gives 200 and offset 200 gives 50, which ends the loop.
    for (let index = 0; index < TASK_LIST_ITEMS_MAX_PAGES; index++) {
      const request = taskApi.listTaskListItems(workspaceId, { limit, offset: index * limit });
      const page = await dataOrThrow(request, 'task list items list failed');
      items.push(...page);
      if (page.length < limit) return items;
    }
    // Reached when the 50th page is full as well. The listing then fails instead of passing off a
    // cut list as complete.
    throw new Error('Task list item pagination exceeded the main-process safety cap');
  }

  return {
    list: async (params) => {
      const parsed = listParams.safeParse(params);
      if (!parsed.success) return fail('input_invalid', 'Invalid task list items command');
      if (!getTasksAlphaEnabled()) return ok([]);
      const fallback = 'Failed to load task list items';
      return answer(fallback, 'unavailable', () => listAll(parsed.data.workspaceId));
    },
  };
}
