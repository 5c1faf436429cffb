/*
 * Lists task labels and creates, updates or deletes them. The three changes are built by `change`
 * from an operation name, a schema and a backend call, so they share gate, validation, error text
 * and broadcast. Labels are requested without a workspace.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { TaskLabelsResource } from '@ostral/contract/resources/tasks';
import { newTaskLabelSchema, taskLabelIdSchema, taskLabelPatchSchema } from '@ostral/core/tasks/task-label';
import { getTasksAlphaEnabled } from '@ostral/shared/config/feature-gates';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { type BackendAnswer, dataOrThrow } from '../backend-answer';
import { gated } from './gate';
import type { TaskResourceDeps } from './resource-deps';

const INVALID = fail('input_invalid', 'Invalid task label command');

/**
 * Params of {} ask for 200 labels, while a limit of 0 or 201 is refused.
 */
const listParams = z.object({ limit: z.int().min(1).max(200).default(200) });
const createParams = z.object({ input: newTaskLabelSchema });
const deleteParams = z.object({ labelId: taskLabelIdSchema });
const updateParams = deleteParams.extend({ input: taskLabelPatchSchema });

export function createTaskLabelsHandler({
  taskApi,
  broadcastInvalidation,
}: TaskResourceDeps): ResourceHandlers<TaskLabelsResource> {
  function change<Params, Data>(
    op: 'create' | 'update' | 'delete',
    schema: z.ZodType<Params>,
    send: (params: Params) => Promise<BackendAnswer<Data>>,
  ) {
    // The gate wraps the parsing, so while it is off even malformed params get the disabled
    // message, not `INVALID`.
    return gated<unknown, Data>(async (params) => {
      const parsed = schema.safeParse(params);
      if (!parsed.success) return INVALID;
      return answer(`Failed to ${op} task label`, 'retry', async () => {
        const data = await dataOrThrow(send(parsed.data), `task labels ${op} failed`);
        broadcastInvalidation('taskLabels');
        // Tasks carry label ids, so deleting a label changes them too and their lists must be read
        // again.
        if (op === 'delete') broadcastInvalidation('tasks');
        return data;
      });
    });
  }

  return {
    list: async (params) => {
      // The order is the reverse of `change`: params are checked before the gate, so a bad limit
      // is refused even while the gate is off, and a valid one then gets an empty list.
      const parsed = listParams.safeParse(params);
      if (!parsed.success) return INVALID;
      if (!getTasksAlphaEnabled()) return ok([]);
      return answer('Failed to load task labels', 'unavailable', () =>
        dataOrThrow(taskApi.listLabels(parsed.data.limit), 'task labels list failed'),
      );
    },
    create: change('create', createParams, ({ input }) => taskApi.createLabel(input)),
    update: change('update', updateParams, ({ labelId, input }) => taskApi.patchLabel(labelId, input)),
    delete: change('delete', deleteParams, ({ labelId }) => taskApi.deleteLabel(labelId)),
  };
}
