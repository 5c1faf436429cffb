/*
 * Lists the unread review items of a workspace and carries out the commands that create or dismiss
 * them. A command is validated first, `send` picks the backend call for its action, and a
 * successful one broadcasts 'reviewItems' before its data is returned.
 */
import { fail } from '@ostral/contract/envelope';
import type { ReviewItemsResource } from '@ostral/contract/resources/tasks';
import { type ReviewItemCommand, reviewItemCommandSchema } from '@ostral/core/tasks/review-item';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { type BackendAnswer, dataOrThrow } from '../backend-answer';
import { gated, gatedList } from './gate';
import type { TaskResourceDeps } from './resource-deps';

const listParams = z.object({ workspaceId: z.uuid() });

export function createReviewItemsHandler({
  taskApi,
  broadcastInvalidation,
}: TaskResourceDeps): ResourceHandlers<ReviewItemsResource> {
  // Has no default case, so a new action in the command union also needs a case here to return a
  // request.
  function send(command: ReviewItemCommand): Promise<BackendAnswer<unknown>> {
    switch (command.action) {
      case 'dismiss':
        return taskApi.dismissReviewItem(command.workspaceId, command.id);
      case 'dismiss-bulk':
        return taskApi.dismissReviewItems(command.workspaceId, command.ids);
      case 'create': {
        // An omitted `sourceId` is sent as an explicit null.
        const { workspaceId, sourceId = null, title, body } = command;
        return taskApi.createReviewItem({ workspaceId, sourceId, title, body });
      }
    }
  }

  return {
    list: gatedList((params) =>
      answer('Failed to load review items', 'unavailable', () =>
        dataOrThrow(
          taskApi.listUnreadReviewItems(listParams.parse(params).workspaceId),
          'reviewItems list failed',
        ),
      ),
    ),

    run: gated(async (params) => {
      // `data` is undefined when parsing fails, so bad input is answered as 'input_invalid' and
      // never reaches the backend.
      const command = reviewItemCommandSchema.safeParse(params).data;
      if (!command) return fail('input_invalid', 'Invalid review item command');
      const fallback = 'Failed to update review item';
      return answer(fallback, 'unavailable', async () => {
        // The action becomes part of the error text, as in "reviewItems dismiss-bulk failed".
        const data = await dataOrThrow(send(command), `reviewItems ${command.action} failed`);
        broadcastInvalidation('reviewItems');
        return data;
      });
    }),
  };
}
