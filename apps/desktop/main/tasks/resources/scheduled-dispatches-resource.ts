/*
 * Lists, creates, changes and cancels scheduled dispatches. Params are parsed inside the callback
 * given to `answer`, before any request is started, so malformed input sends nothing. The three
 * changing operations all pass their request through `change`, which unwraps the reply and then
 * broadcasts.
 */
import type { ScheduledDispatchesResource } from '@ostral/contract/resources/tasks';
import {
  newScheduledDispatchSchema,
  type ScheduledTaskDispatch,
  scheduledDispatchPatchSchema,
} from '@ostral/core/tasks/scheduled-dispatch';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { type BackendAnswer, dataOrThrow } from '../backend-answer';
import { gated, gatedList } from './gate';
import type { TaskResourceDeps } from './resource-deps';

const UPDATE_FAILED = 'Failed to update scheduled dispatch';

const inWorkspace = z.object({ workspaceId: z.string().min(1) });
/**
 * 'failed' is the only status a caller may name; leaving it out selects 'scheduled' in the list
 * handler.
 */
const listParams = inWorkspace.extend({ status: z.literal('failed').optional() });
// The hand-off note is the agent's alone.
const createParams = newScheduledDispatchSchema.omit({ agentMessage: true }).extend(inWorkspace.shape);
/**
 * A patch of { id, runAt } passes because the missing instruction falls through to `runAt`, while
 * { id } alone yields undefined and is refused.
 */
const updateParams = scheduledDispatchPatchSchema
  .omit({ agentMessage: true })
  .extend({ id: z.uuid() })
  .refine(
    ({ instruction, runAt }) => instruction ?? runAt,
    'At least one scheduled dispatch field must be provided.',
  );
const runParams = z.object({ action: z.literal('cancel'), id: z.uuid() });

export function createScheduledDispatchesHandler({
  taskApi,
  broadcastInvalidation,
}: TaskResourceDeps): ResourceHandlers<ScheduledDispatchesResource> {
  // Takes a request that is already under way. If it fails, `dataOrThrow` throws and the broadcast
  // is skipped.
  async function change(request: Promise<BackendAnswer<ScheduledTaskDispatch>>) {
    const followUp = await dataOrThrow(request, 'scheduled dispatch request failed');
    broadcastInvalidation('scheduledDispatches');
    return followUp;
  }

  return {
    list: gatedList((params) => {
      const fallback = 'Failed to load scheduled dispatches';
      return answer(fallback, 'unavailable', () => {
        const { workspaceId, status = 'scheduled' } = listParams.parse(params);
        const request = taskApi.listScheduledDispatches(workspaceId, { status, limit: 200 });
        return dataOrThrow(request, 'scheduled dispatch list failed');
      });
    }),

    create: gated((params) => {
      const fallback = 'Failed to create scheduled dispatch';
      return answer(fallback, 'final', () => {
        // The schema requires a `workspaceId`, but it is not forwarded: the new dispatch is tied
        // to its task by `taskId`.
        const { taskId, instruction, runAt } = createParams.parse(params);
        return change(taskApi.createScheduledDispatch({ taskId, instruction, runAt }));
      });
    }),

    update: gated((params) =>
      answer(UPDATE_FAILED, 'final', () => {
        // The id selects the dispatch and is kept out of the patch body.
        const { id, ...patch } = updateParams.parse(params);
        return change(taskApi.patchScheduledDispatch(id, patch));
      }),
    ),

    run: gated((params) =>
      answer(UPDATE_FAILED, 'retry', () =>
        change(taskApi.cancelScheduledDispatch(runParams.parse(params).id)),
      ),
    ),
  };
}
