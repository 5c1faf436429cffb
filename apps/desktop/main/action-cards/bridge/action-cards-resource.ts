/*
 * Answers a page's requests to list action cards and to run commands on them. A command is parsed
 * first, then checked against the card's last send, and only then passed to the service. The
 * service reports failures as results; these become refusals with fixed messages, thrown inside
 * `answer`, so a page learns what failed but not the service's own error. Concurrent sends of a
 * card share one piece of work, kept for as long as the resource lives.
 */
import type { CardParams } from '@ostral/action-cards-core/action-card';
import type { ActionCardExecuteError } from '@ostral/action-cards-core/card-errors';
import { attachmentRef } from '@ostral/action-cards-core/params/attachments';
import { ok, type Result } from '@ostral/action-cards-core/result';
import { OPEN_STATUSES } from '@ostral/action-cards-core/status';
import { fail } from '@ostral/contract/envelope';
import type { ActionCardsResource, SendOutcome } from '@ostral/contract/resources/action-cards';
import { ActionCardId, WorkspaceId } from '@ostral/ids/kinds';
import { z } from 'zod';
import { answer } from '../../ipc/answer';
import type { ResourceHandlers } from '../../ipc/handlers';
import { RETRY, RETRY_LATER, Refusal } from '../../ipc/refusal';
import type { ActionCardService } from '../service/action-card-service';
import { SharedWork } from '../service/keyed-work';

const listParams = z.object({ workspaceId: WorkspaceId.fromUuidSchema });
const cardParams = z.record(z.string(), z.unknown());
const command = listParams.extend({ id: ActionCardId.schema });
/**
 * Each action takes its own fields alone. Keys that an action does not list are dropped, so a
 * `dismiss` with a `field` still parses, while an `edit` with an empty `field` does not.
 */
const runParamsSchema = z.discriminatedUnion('action', [
  command.extend({
    action: z.literal('send'),
    params: cardParams.optional(),
    accountSlug: z.string().nullish(),
    withChangedFiles: z.boolean().optional(),
  }),
  command.extend({ action: z.literal('dismiss') }),
  command.extend({ action: z.literal('cancelAwaitedReply') }),
  command.extend({
    action: z.literal('edit'),
    field: z.string().min(1),
    value: z.unknown(),
  }),
  command.extend({ action: z.literal('saveTyped'), typed: cardParams }),
  command.extend({
    action: z.literal('commitAttachment'),
    op: z.enum(['add', 'remove']),
    ref: attachmentRef,
  }),
]);

/**
 * Functions, so that each failure gets a fresh error. The record's type demands an entry for every
 * error code. `already_in_flight` and `invalid_params` pass no retry advice, unlike the rest.
 */
const EXECUTE_FAILURES: Record<ActionCardExecuteError, () => Refusal> = {
  card_not_found: () => new Refusal('resource_not_found', 'Action card not found', RETRY),
  already_in_flight: () => new Refusal('conflict', 'This card is already sending'),
  invalid_params: () => new Refusal('input_invalid', 'This card is missing details needed to send'),
  backend_failed: () => new Refusal('internal', 'Failed to send action card', RETRY),
  file_not_renewed: () =>
    new Refusal(
      'internal',
      'A file has changed since you attached it, and could not be uploaded again. Try again, or remove it and attach it anew.',
      RETRY,
    ),
  unknown_kind: () => new Refusal('internal', 'Failed to send action card', RETRY),
};

/** A result's value, or a refusal in words of ours, as the page should not show why the backend failed. */
function valueOrRefusal<Value>(result: Result<Value, unknown>, message: string): Value {
  // Suits results whose errors need no telling apart, since every failure gets the same code and
  // advice.
  if (result.ok) return result.value;
  throw new Refusal('provider_unavailable', message, RETRY_LATER);
}

export function createActionCardsResource({
  actionCardService: service,
}: {
  actionCardService: ActionCardService;
}): ResourceHandlers<ActionCardsResource> {
  // A double click gets the first send's outcome rather than a conflict.
  const sends = new SharedWork<SendOutcome>();

  async function send(
    id: ActionCardId,
    workspaceId: WorkspaceId,
    {
      params = {},
      accountSlug,
      withChangedFiles,
    }: { params?: CardParams; accountSlug?: string | null; withChangedFiles?: boolean },
  ): Promise<SendOutcome> {
    // Edits are saved before the send, and the saved value is what `execute` receives. With no
    // edits nothing is saved, and it receives undefined.
    const saved =
      Object.keys(params).length > 0
        ? await service.saveApproval(id, workspaceId, { params, accountSlug })
        : ok(undefined);
    // Gets its own message, because here the edits failed to save and nothing was sent. Other save
    // errors go on to the table of execute failures below.
    if (!saved.ok && saved.error === 'backend_failed')
      throw new Refusal('provider_unavailable', 'Failed to save action card edits', RETRY_LATER);
    const sent = saved.ok ? await service.execute(id, workspaceId, saved.value, withChangedFiles) : saved;
    if (!sent.ok) throw EXECUTE_FAILURES[sent.error]();
    const { isRecorded } = sent.value;
    // A send that was carried out but failed is an outcome for the page to show, not a refusal.
    // `isUnrecorded` appears only when a send succeeded without being recorded; otherwise the key
    // is absent.
    return sent.value.outcome === 'failed'
      ? { outcome: 'failed', sendError: sent.value.sendError }
      : { outcome: 'executed', ...(!isRecorded && { isUnrecorded: true }) };
  }

  async function run(
    request: z.infer<typeof runParamsSchema>,
  ): Promise<ActionCardsResource['run']['result']> {
    const { id, workspaceId } = request;
    // Comes before every command, not just `send`: a card that has already gone out must not be
    // edited or dismissed as if it were still open.
    if (await service.settleLastSend(id))
      throw new Refusal('conflict', 'This card has been sent already, and will soon be marked so');
    switch (request.action) {
      case 'send':
        // The key holds the workspace and the card, so that sends of different cards do not share
        // an outcome.
        return sends.join(`${workspaceId}:${id}`, () => send(id, workspaceId, request));
      case 'dismiss':
        return valueOrRefusal(await service.dismiss(id, workspaceId), 'Failed to dismiss action card');
      case 'cancelAwaitedReply':
        return valueOrRefusal(
          await service.cancelAwaitedReply(id, workspaceId),
          'Failed to cancel reply watcher',
        );
      case 'commitAttachment':
        return valueOrRefusal(
          await service.commitAttachment(id, workspaceId, request.op, request.ref),
          'Failed to save action card attachment',
        );
      case 'saveTyped':
        return valueOrRefusal(
          await service.saveTyped(id, workspaceId, request.typed),
          'Failed to save what was typed in the action card',
        );
      case 'edit': {
        const edited = await service.editCard(id, workspaceId, {
          field: request.field,
          value: request.value,
        });
        const message = 'Failed to switch the sending account';
        // The message is the same either way, but only `backend_failed` goes on to the refusal
        // that advises a later retry.
        if (!edited.ok && edited.error.kind !== 'backend_failed') throw new Refusal('internal', message);
        return valueOrRefusal(edited, message);
      }
    }
  }

  return {
    list: (params) =>
      answer('Failed to load action cards', 'retry', async () => {
        const { workspaceId } = listParams.parse(params);
        // Not awaited, so the page does not wait for it. What it changes may show only in a later
        // list.
        void service.ensureReconciled(workspaceId);
        const cards = valueOrRefusal(
          await service.list({ workspaceId, statuses: OPEN_STATUSES }),
          'Failed to load action cards',
        );
        // Nobody tells of an account that works again without a new sign-in.
        if (cards.some(({ status }) => status === 'awaiting_auth'))
          void service.resolveAwaitingAuth(workspaceId);
        return cards;
      }),

    async run(params) {
      // Parsed outside `answer`, whose failure message needs the action's name. A malformed
      // command gets a failure envelope and never reaches the service.
      const request = runParamsSchema.safeParse(params).data;
      if (!request) return fail('input_invalid', 'Invalid action card command');
      return answer(`Failed to run action card (${request.action})`, 'retry', () => run(request));
    },
  };
}
