/*
 * Defines the card that sends an iMessage or SMS from a Mac. Drafting and editing both go through
 * one helper, which checks that iMessage is connected, resolves the destination and prepares the
 * reading of the conversation. Sending repeats the connection check and the resolving, hands the
 * text to the local executor and turns its error classes into send errors for the card. The log
 * gets the shape of the recipient and the error class, not the recipient or the text.
 */
import type { CardParams } from '@ostral/action-cards-core/action-card';
import { type PreparationError, validationFailed } from '@ostral/action-cards-core/card-errors';
import type { CreateContext, LocalExecError } from '@ostral/action-cards-core/hook-contexts';
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { AS_IT_STANDS } from '@ostral/action-cards-core/params/attachments';
import {
  type MessagingDestination,
  messagingDestination,
} from '@ostral/action-cards-core/params/messaging-destination';
import { err, ok } from '@ostral/action-cards-core/result';
import type { SendError } from '@ostral/action-cards-core/send-error';
import { resolveIMessageTarget } from '@ostral/shared/imessage/targets';
import { z } from 'zod';
import { chatSettings } from '../messaging/chat-hooks';
import { makeIMessageContextFetcher } from './imessage-context';
import {
  destinationTarget,
  resolveImessageDestination,
  reviveLegacyImessageParams,
} from './imessage-destination';

/**
 * The one Messages error code that keeps the class not_delivered. Other codes become a rejection
 * that quotes the number.
 */
const ERROR_NOT_ON_IMESSAGE = 22;
/**
 * Matches the wording or the code. The number must directly follow a bracket or a word character,
 * as in "execution error (-1743)", and end there, so -17431 doesn't match.
 */
const AUTOMATION_PERMISSION_ERROR = /not authorized|not allowed|permission|[(\w]-1743\b/i;
const IMESSAGE_AUTOMATION_PERMISSION_MESSAGE =
  'iMessage send failed — Automation permission needed. Open System Settings > Privacy & Security > Automation and allow Ostral to control Messages.';
const FULL_DISK_ACCESS_MESSAGE =
  'Ostral needs Full Disk Access (System Settings > Privacy & Security) to see whether Messages has sent this';

/**
 * An empty message passes here, but the executor refuses a blank body before it runs a script.
 */
const imessageSendBodySchema = z.object({
  destination: messagingDestination.describe(
    'Where the iMessage will be sent, which works only on a Mac. Use `existing_chat` with a Messages chat ID, or `new_conversation` with phone numbers or email addresses. Several recipients must be exactly the members of an existing group chat.',
  ),
  message: z.string().default('').describe(AS_IT_STANDS),
  sendAs: z.enum(['imessage', 'sms']).optional().describe('Dispatch channel; defaults to iMessage.'),
});

function localExecErrorToSendError(error: LocalExecError): SendError {
  // Puts the executor's error class into vendorCode, so the card's error still tells which local
  // failure it was.
  const rejected = (message: string): SendError => ({
    class: 'vendor_rejected',
    vendorCode: error.class,
    message,
  });
  switch (error.class) {
    case 'unsupported_platform':
      return rejected('iMessage send requires macOS.');
    // In both cases Messages may already have taken the text, so the card must not claim that it
    // failed to leave.
    case 'timeout':
    case 'outcome_unknown':
      return { class: 'outcome_unknown' };
    // Carries no vendorCode, unlike the other rejections. The executor reports this class after
    // the script has run, so the text may have gone out.
    case 'access_denied':
      return { class: 'vendor_rejected', message: FULL_DISK_ACCESS_MESSAGE };
    case 'not_delivered':
      return error.errorCode === ERROR_NOT_ON_IMESSAGE
        ? { class: 'not_delivered' }
        : rejected(`iMessage couldn't deliver this (Messages error ${error.errorCode ?? 'unknown'}).`);
    case 'execution_failed':
      return AUTOMATION_PERMISSION_ERROR.test(error.stderr ?? '')
        ? rejected(IMESSAGE_AUTOMATION_PERMISSION_MESSAGE)
        : rejected(error.stderr || 'iMessage send failed.');
  }
}

/** For the log, which must not hold the recipient. */
function recipientShape(to: string): string {
  const { kind } = resolveIMessageTarget(to);
  if (kind !== 'handle') return kind;
  return to.includes('@') ? 'email' : 'phone';
}

const APP = 'imessage';

/** Also reads the conversation, for the card to show. */
async function addressTo(
  destination: MessagingDestination,
  params: CardParams,
  { logger, accounts }: CreateContext,
) {
  if (!(await accounts.has(APP)))
    return err<PreparationError>({ kind: 'no_accounts_connected', accountKind: APP });
  const resolved = await resolveImessageDestination(destination);
  if (!resolved.ok) return validationFailed(resolved.error);
  // The card stores the resolved destination, and the conversation is read for that same one, so
  // what is shown and what is addressed can't differ.
  return ok({
    params: { ...params, destination: resolved.value },
    contextFetcher: makeIMessageContextFetcher(destinationTarget(resolved.value), logger),
  });
}

export const imessageSendIntegration = defineIntegration({
  ...chatSettings('imessage_send'),
  paramsSchema: z.preprocess(reviveLegacyImessageParams, imessageSendBodySchema),
  paramsBodySchema: imessageSendBodySchema,
  routingFields: ['destination'],
  // The script's 10 seconds and the 28 for which a text is watched, with time for the reads.
  timeoutMs: 45_000,

  async onCreate(params, context) {
    const addressed = await addressTo(params.destination, params, context);
    // Only a new card gets a status here. An edit returns the same fields without it.
    return addressed.ok ? ok({ status: 'pending', ...addressed.value }) : addressed;
  },

  async onEdit({ field, value }, current, context) {
    if (field !== 'destination')
      return validationFailed(`imessage_send supports editing destination only, not ${field}`);
    // A failed parse leaves data undefined, so the next line covers every malformed value.
    const destination = messagingDestination.safeParse(value).data;
    if (!destination) return validationFailed('destination must be a valid iMessage destination');
    // "Send as text" was for the previous recipient, also when a failed send has only offered it.
    return addressTo(destination, { ...current, sendAs: 'imessage' }, context);
  },

  async onExecute(
    { destination, message, sendAs: channel = 'imessage' },
    { localExec, signal, logger, accounts },
  ) {
    // The account may have been disconnected since the draft. Checking first means no script runs
    // for a revoked account.
    if (!(await accounts.has(APP))) return err({ class: 'auth_revoked' });
    // The params can arrive changed with the send, so the stored resolution isn't relied on. A
    // destination that no longer resolves is rejected before anything is sent.
    const resolved = await resolveImessageDestination(destination);
    if (!resolved.ok) return err({ class: 'validation_rejected', reason: resolved.error });
    const to = destinationTarget(resolved.value);
    const sent = await localExec.imessage.send({ to, body: message, service: channel, signal });

    const logged = { recipient: recipientShape(to), channel };
    if (sent.ok) {
      logger.event('imessage.sent', logged);
      // An empty message id is passed on as undefined.
      return ok({ vendorId: sent.value.messageId || undefined, sentAt: new Date() });
    }
    const { error } = sent;
    // The error's stderr is left out of this entry and goes only into the send error. Code and
    // service are added just for a text that Messages reported as undelivered.
    logger.warn('imessage.send_failed', {
      ...logged,
      outcome: error.class,
      ...(error.class === 'not_delivered' && {
        errorCode: error.errorCode ?? 0,
        service: error.service ?? 'unknown',
      }),
    });
    return err(localExecErrorToSendError(error));
  },
});
