/*
 * Sends an approved card and records how that ended. `runExecute` checks the open card, renews its
 * files and claims it by posting `executing`; `dispatch` then compares the claimed card with the
 * approved one and hands it to the integration under a time limit. Trouble before the claim comes
 * back as an error and leaves the card unsent. A send that fails after the claim is an ok result
 * whose outcome is `failed`.
 */
import { isDeepStrictEqual } from 'node:util';
import type { ActionCard, ActionKind } from '@ostral/action-cards-core/action-card';
import type { AwaitedReplyOutcome } from '@ostral/action-cards-core/awaited-reply';
import type { ActionCardExecuteError } from '@ostral/action-cards-core/card-errors';
import type { ActionCardIntegration, ExecuteReceipt } from '@ostral/action-cards-core/integration';
import { manifestForKind } from '@ostral/action-cards-core/manifest';
import { attachmentsOf } from '@ostral/action-cards-core/params/attachments';
import { existingChatDestinationSchema } from '@ostral/action-cards-core/params/messaging-destination';
import { resolveWhatsappTarget } from '@ostral/action-cards-core/params/whatsapp-target';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import type { SendError } from '@ostral/action-cards-core/send-error';
import { isReadyToSend } from '@ostral/action-cards-core/status';
import { delay } from '@ostral/core/async/delay';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { uploadTimeMs } from '@ostral/core/files/upload-time';
import { type CardRef, sendWithRetry } from './card-backend';
import { listChangedFiles, renewFiles, withRenewedFiles } from './renew-files';
import type { SendEnding } from './send-endings';
import type { ServiceContext } from './service-context';
import { warn } from './service-log';

const DEFAULT_TIMEOUT_MS = 30_000;

/**
 * `payload` is posted as the card's final status. `callId` is no part of that post: it is kept
 * with the ending and returned to the caller.
 */
type Outcome = Pick<SendEnding, 'payload' | 'callId'>;

/** `isRecorded` is false while the backend could not be told. */
export type ExecuteOutcome = { current: ActionCard; isRecorded: boolean } & (
  | { outcome: 'executed'; awaitedReply?: AwaitedReplyOutcome; callId?: string }
  | { outcome: 'failed'; sendError: SendError }
);

/** Cut off while its files are on their way, a message would never get out over a slow line. */
export function sendBudgetMs(
  { timeoutMs = DEFAULT_TIMEOUT_MS }: ActionCardIntegration,
  { params }: Pick<ActionCard, 'params'>,
): number {
  // An integration without its own `timeoutMs` and with two attachments gets 30,000 ms plus the
  // upload time reckoned from both sizes.
  return timeoutMs + uploadTimeMs(...attachmentsOf(params).map(({ sizeBytes }) => sizeBytes));
}

export function timeoutError({ retryOnTimeoutIsSafe }: ActionCardIntegration): SendError {
  // A timeout does not tell whether the message got out. Only an integration that declares a
  // repeat harmless gets the plain timeout class.
  return { class: retryOnTimeoutIsSafe ? 'mcp_timeout' : 'outcome_unknown' };
}

/** The signature's preview can arrive after the approval. What leaves is what was approved, so then it leaves without. */
function approvedPart({ accountSlug, params }: ActionCard) {
  // The keys are set to undefined and not deleted, because a strict comparison tells a missing key
  // from an undefined one. Set on both sides, they match whatever the cards held. For the same
  // reason a card without attachments is given an empty list, so that it equals one that has `[]`.
  const shown = {
    ...params,
    signature: undefined,
    mailbox: undefined,
    attachments: params.attachments ?? [],
  };
  // Status and the other fields stay out: the claim itself changes the status, so comparing whole
  // cards would refuse a send that nobody had altered.
  return { accountSlug, params: shown };
}

export function isAsApproved(card: ActionCard, approved: ActionCard): boolean {
  return isDeepStrictEqual(approvedPart(card), approvedPart(approved));
}

function failed(sendError: SendError): Outcome {
  return { payload: { status: 'failed', sendError } };
}

const rejected = (reason: string) => failed({ class: 'validation_rejected', reason });

function executed(kind: ActionKind, { threadId, messageId, vendorId }: ExecuteReceipt): Outcome {
  // Empty ids are dropped: `{ threadId: '', messageId: 'm1' }` gives `{ messageId: 'm1' }`, and
  // with neither id the payload has no `sendResult` at all.
  const sendResult = { ...(threadId && { threadId }), ...(messageId && { messageId }) };
  return {
    payload: { status: 'executed', ...(Object.keys(sendResult).length > 0 && { sendResult }) },
    ...(manifestForKind(kind)?.shape === 'call' && { callId: vendorId }),
  };
}

/** The shape of a refused chat id often explains the refusal. The id itself stays out of the log. */
function logRefusedChat({ id, kind, params }: ActionCard): void {
  const destination = existingChatDestinationSchema.safeParse(params.destination).data;
  if (!destination) return;
  const shape = resolveWhatsappTarget(destination.chatId).kind;
  // Phone numbers and chat ids are logged under one word; any other shape keeps its own name.
  const chatIdShape = shape === 'phone' || shape === 'chat_id' ? 'opaque' : shape;
  warn('vendor_rejected on a messaging card', { id, kind, chatIdShape });
}

/** Sends a claimed card as it was approved. */
async function dispatch(
  context: ServiceContext,
  integration: ActionCardIntegration,
  claimed: ActionCard,
  approved: ActionCard,
): Promise<Outcome> {
  const { id, kind } = claimed;
  // The approved params are parsed and sent, not the claimed ones, so a signature that arrived
  // later does not go out.
  const params = integration.paramsSchema.safeParse(approved.params);
  if (!params.success) {
    warn('execute: post-claim params failed the integration schema', { id, kind });
    return rejected('card params failed the integration schema after the executing claim');
  }
  // Compared after the claim, so that a change made between the approval and the claim is caught
  // as well. The card is then settled as failed and does not stay on `executing`.
  if (!isAsApproved(claimed, approved)) {
    return rejected(
      'The card was changed after you approved it, so nothing was sent. Review it and send it again.',
    );
  }

  const budget = new AbortController();
  // The timer only aborts the signal. `dispatch` still waits for `onExecute`, so the integration
  // has to heed the signal for the limit to hold.
  const cancelTimer = delay(() => budget.abort(), sendBudgetMs(integration, claimed));
  try {
    const sent = await integration.onExecute(
      params.data,
      context.buildExecuteContext(claimed, budget.signal),
    );
    if (sent.ok) return executed(kind, sent.value);
    if (sent.error.class === 'vendor_rejected') logRefusedChat(claimed);
    return failed(sent.error);
  } catch (error) {
    const { aborted } = budget.signal;
    warn('execute threw', {
      id,
      message: toErrorMessage(error),
      aborted,
      retrySafe: integration.retryOnTimeoutIsSafe,
    });
    // Once the budget has run out, whatever was thrown counts as the timeout. An error thrown
    // earlier is `unknown`.
    return failed(aborted ? timeoutError(integration) : { class: 'unknown' });
  } finally {
    cancelTimer();
  }
}

/** The caller must keep a second run for the same card from starting: the backend accepts a repeated claim. */
export async function runExecute(
  context: ServiceContext,
  ref: CardRef,
  approved?: ActionCard,
  withChangedFiles = false,
): Promise<Result<ExecuteOutcome, ActionCardExecuteError>> {
  const { backend, integrations, endings } = context;
  const found = await backend.findOpen(ref);
  if (!found.ok) return found;
  const { id, kind, status, params } = found.value;
  if (!isReadyToSend(status)) return err('already_in_flight');
  const integration = integrations.get(kind);
  if (!integration) return err('unknown_kind');
  // Checked before the claim, so that a card with bad params is turned away without its status
  // changing. `dispatch` checks again, since the approved params can differ from these.
  if (!integration.paramsSchema.safeParse(params).success) {
    warn('execute: card params failed the integration schema', { id, kind });
    return err('invalid_params');
  }

  const changed = withChangedFiles ? await listChangedFiles(context, found.value) : [];
  // Runs before the claim too: files that cannot be renewed end the run while the card is still
  // open for sending.
  const renewed = await renewFiles(context, found.value, changed, integration);
  if (!renewed.ok) return renewed;
  const claim = await sendWithRetry(() => backend.postStatus(ref, { status: 'executing' }));
  if (!claim.ok) return err('backend_failed');
  // Without an `approved` card, the one read at the start stands in for it, so a change made
  // between that read and the claim still stops the send.
  const { payload, callId } = await dispatch(
    context,
    integration,
    claim.value.current,
    withRenewedFiles(approved ?? found.value, renewed.value),
  );
  // Kept before the post, so that the ending is not lost if the backend cannot be reached. A
  // failed send is forgotten again once the backend has taken it.
  endings.keep({ ...ref, payload, callId, endedAt: Date.now() });
  const settled = await sendWithRetry(() => backend.postStatus(ref, payload));
  if (!settled.ok) warn('terminal status POST failed after retries', { id });
  // A send that succeeded is kept until its session has been told.
  else if (payload.status === 'failed') endings.forget(id);
  // If the last post failed, the caller gets the card as it was claimed, still `executing`, and
  // `isRecorded` is false. The outcome itself comes from the payload and so is right either way.
  const { current, awaitedReply } = settled.ok ? settled.value : claim.value;
  return ok(
    payload.status === 'executed'
      ? { outcome: 'executed', current, awaitedReply, callId, isRecorded: settled.ok }
      : {
          outcome: 'failed',
          current,
          sendError: payload.sendError ?? { class: 'unknown' },
          isRecorded: settled.ok,
        },
  );
}
