import type { TaskSweepSummaryResource } from '@ostral/contract/resources/tasks';
import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { z } from 'zod';
import type { ResourceHandlers } from '../../ipc/handlers';
import { answer, retryable } from './answer';
import type { TaskResourceDeps } from './resource-deps';

const listParams = z.object({ workspaceId: z.uuid() });

export function createTaskSweepSummaryHandler({
  sweepSummaries,
}: TaskResourceDeps): ResourceHandlers<TaskSweepSummaryResource> {
  return {
    list: (params) =>
      answer(
        { name: 'taskSweepSummary.list', style: retryable, fallback: 'Failed to load task sweep summary' },
        async () =>
          getTasksAlphaEnabled() ? sweepSummaries.get(listParams.parse(params).workspaceId) : null,
      ),
  };
}
