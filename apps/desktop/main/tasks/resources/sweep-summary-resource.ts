/*
 * Answers with the stored sweep summary of a workspace. The gate is read inside the callback at
 * each call; while it is off the answer is null, not an empty list, and the params are not parsed.
 */
import type { TaskSweepSummaryResource } from '@ostral/contract/resources/tasks';
import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import type { TaskResourceDeps } from './resource-deps';

const listParams = z.object({ workspaceId: z.uuid() });

export function createTaskSweepSummaryHandler({
  sweepSummaries,
}: TaskResourceDeps): ResourceHandlers<TaskSweepSummaryResource> {
  return {
    list: (params) =>
      answer('Failed to load task sweep summary', 'retry', async () =>
        getTasksAlphaEnabled() ? sweepSummaries.get(listParams.parse(params).workspaceId) : null,
      ),
  };
}
