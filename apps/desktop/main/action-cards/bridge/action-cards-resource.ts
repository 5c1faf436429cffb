import type { CardParams } from '@ostral/action-cards-core/action-card';
import type { ActionCardExecuteError } from '@ostral/action-cards-core/card-errors';
import { attachmentRef } from '@ostral/action-cards-core/params/attachments';
import type { Result } from '@ostral/action-cards-core/result';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { fail, type IpcFailure, type IpcResponse, ok } from '@ostral/contract/envelope';
import type { ActionCardsResource, SendOutcome } from '@ostral/contract/resources/action-cards';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { ipcLog } from '@ostral/shared/logging/logger';
import { z } from 'zod';
import { failureMessage } from '../../ipc/failure-message';
import type { ResourceHandlers } from '../../ipc/handlers';
import type { ActionCardService } from '../service/action-card-service';
import { SharedWork } from '../service/keyed-work';

const RETRY = { kind: 'retry' } as const;

const listParams = z.object({ workspaceId: WorkspaceId.fromUuidSchema });
const cardParams = z.record(z.string(), z.unknown());
const command = listParams.extend({ id: ActionCardId.schema });
const runParamsSchema = z.discriminatedUnion('action', [
  command.extend({
    action: z.literal('send'),
    params: cardParams.optional(),
    accountSlug: z.string().nullish(),
  }),
  command.extend({ action: z.literal('dismiss') }),
  command.extend({ action: z.literal('cancelAwaitedReply') }),
  command.extend({
    action: z.literal('edit'),
    field: z.string().min(1),
    value: z.unknown(),
    current: cardParams,
  }),
  command.extend({
    action: z.literal('commitAttachment'),
    op: z.enum(['add', 'remove']),
    ref: attachmentRef,
  }),
]);

const EXECUTE_FAILURES: Record<ActionCardExecuteError, IpcFailure> = {
  card_not_found: fail('resource_not_found', 'Action card not found', RETRY),
  already_in_flight: fail('conflict', 'This card is already sending'),
  invalid_params: fail('input_invalid', 'This card is missing details needed to send'),
  backend_failed: fail('internal', 'Failed to send action card', RETRY),
  unknown_kind: fail('internal', 'Failed to send action card', RETRY),
};

function unavailable(message: string): IpcFailure {
  return fail('provider_unavailable', message, { kind: 'retry', backoff: true });
}

function answer<Value>(result: Result<Value, unknown>, message: string): IpcResponse<Value> {
  return result.ok ? ok(result.value) : unavailable(message);
}

export function createActionCardsResource({
  actionCardService: service,
}: {
  actionCardService: ActionCardService;
}): ResourceHandlers<ActionCardsResource> {
  // A double click gets the first send's outcome rather than a conflict.
  const sends = new SharedWork<IpcResponse<SendOutcome>>();

  async function send(
    id: ActionCardId,
    workspaceId: WorkspaceId,
    { params = {}, accountSlug }: { params?: CardParams; accountSlug?: string | null },
  ): Promise<IpcResponse<SendOutcome>> {
    const saved =
      Object.keys(params).length > 0 ? await service.editParams(id, workspaceId, params) : undefined;
    if (saved && !saved.ok) return unavailable('Failed to save action card edits');
    const approved = saved && { ...saved.value, accountSlug: accountSlug ?? saved.value.accountSlug };
    const sent = await service.execute(id, workspaceId, approved);
    if (!sent.ok) return EXECUTE_FAILURES[sent.error];
    return ok(
      sent.value.outcome === 'failed'
        ? { outcome: 'failed', sendError: sent.value.sendError }
        : { outcome: 'executed' },
    );
  }

  async function run(
    request: z.infer<typeof runParamsSchema>,
  ): Promise<IpcResponse<ActionCardsResource['run']['result']>> {
    const { id, workspaceId } = request;
    switch (request.action) {
      case 'send':
        return sends.join(`${workspaceId}:${id}`, () => send(id, workspaceId, request));
      case 'dismiss':
        return answer(await service.dismiss(id, workspaceId), 'Failed to dismiss action card');
      case 'cancelAwaitedReply':
        return answer(await service.cancelAwaitedReply(id, workspaceId), 'Failed to cancel reply watcher');
      case 'commitAttachment':
        return answer(
          await service.commitAttachment(id, workspaceId, request.op, request.ref),
          'Failed to save action card attachment',
        );
      case 'edit': {
        const edited = await service.editCard(
          id,
          workspaceId,
          { field: request.field, value: request.value },
          request.current,
        );
        const message = 'Failed to switch the sending account';
        return edited.ok || edited.error.kind === 'backend_failed'
          ? answer(edited, message)
          : fail('internal', message);
      }
    }
  }

  return {
    async list(params) {
      try {
        const { workspaceId } = listParams.parse(params);
        void service.ensureReconciled(workspaceId);
        return answer(
          await service.list({ workspaceId, statuses: OPEN_STATUSES }),
          'Failed to load action cards',
        );
      } catch (error) {
        ipcLog.warn('actionCards.list failed', error);
        return fail('internal', failureMessage(error, 'Failed to list action cards'), RETRY);
      }
    },

    async run(params) {
      const request = runParamsSchema.safeParse(params).data;
      if (!request) return fail('input_invalid', 'Invalid action card command');
      try {
        return await run(request);
      } catch (error) {
        ipcLog.warn(`actionCards.run(${request.action}) failed`, error);
        return fail(
          'internal',
          failureMessage(error, `Failed to run action card (${request.action})`),
          RETRY,
        );
      }
    },
  };
}
