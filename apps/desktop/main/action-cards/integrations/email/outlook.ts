/*
 * Fits Outlook to the shared email hooks and sends the finished card. Who a reply goes to is
 * worked out from the headers of the answered message and kept as toOverride. The send uses that
 * value, or runs the same provider method again if it is missing, and refuses to send when no
 * addressee comes of it. For context, the answered mail is read first because it names the
 * conversation, and it also serves as the fallback when the conversation cannot be listed.
 */
import type { AccountSlug } from '@ostral/action-cards-core/action-card';
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import type { EditContext } from '@ostral/action-cards-core/hook-contexts';
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { outlookSendBodySchema, outlookSendParamsSchema } from '@ostral/action-cards-core/params/email';
import { err } from '@ostral/action-cards-core/result';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { isRecord } from '@ostral/core/json/is-record';
import { fieldsOf, listOf, textOf } from '@ostral/core/json/loose-values';
import { toIso } from '@ostral/core/text/to-iso';
import { headerAddresses, mergeReplyAllCc } from '@ostral/session-tools-core/replies/reply-all';
import type { z } from 'zod';
import { accountTools, unroutedSend } from '../account-tools';
import { contextBody, MAX_CONTEXT_MESSAGES, readWithRetries } from '../thread-context';
import {
  type EmailProvider,
  emailHooks,
  emailSendArguments,
  isOwnAddress,
  ownAddresses,
  readReplyHeaders,
  refuseUnreachable,
} from './email-hooks';
import { htmlText } from './html-text';

const CONVERSATION_PAGE_SIZE = 100;
/**
 * Limits the second lookup of the addressees, which runs while the send is waiting.
 */
const ADDRESSEES_SEND_TIMEOUT_MS = 10_000;

function outlookTool(tool: string, account: AccountSlug) {
  return { integration: 'outlook', tool, account };
}

/**
 * Takes a single value or a list, and skips empty entries: ann, an empty text and bo become "ann,
 * bo". A missing field becomes an empty header.
 */
function toHeader(addresses: unknown): string {
  return [addresses].flat().map(textOf).filter(Boolean).join(', ');
}

/** Empty for a message without a sender or without text. */
function toContextMessages(
  { from, fromName, date }: Record<string, unknown>,
  text: string,
): ContextMessage[] {
  // An empty text becomes null, so one of the two is enough to name the sender. The result is a
  // list of one or none, which lets flatMap drop what is unusable.
  const senderId = textOf(from) || null;
  const senderName = textOf(fromName) || null;
  const body = contextBody(text);
  return (senderId || senderName) && body
    ? [{ senderId, senderName, body, timestamp: toIso(textOf(date)) }]
    : [];
}

function normalizeOutlookThread(email: Record<string, unknown>): ContextMessage[] {
  const body = textOf(email.body);
  // Markup in the text counts as HTML even if the type does not say so. Plain text must not go
  // through htmlText, which would take words in angle brackets for tags and join all lines into
  // one.
  const isHtml = email.bodyType === 'html' || body.includes('<html') || body.includes('<p');
  return toContextMessages(email, isHtml ? htmlText(body) : body);
}

/**
 * The unique body comes first, and one that holds nothing but tags is empty after htmlText, so the
 * preview and then the full body follow. Sorting runs from old to new before the cut, which
 * therefore keeps the newest. A date that cannot be parsed counts as 0 and lands near the front,
 * among the first to be cut; as NaN it would upset the order.
 */
function normalizeOutlookMessages(messages: unknown): ContextMessage[] {
  return listOf(messages)
    .filter(isRecord)
    .flatMap((message) =>
      toContextMessages(
        message,
        htmlText(textOf(message.uniqueBody)) || textOf(message.preview) || textOf(message.body),
      ),
    )
    .sort((a, b) => (Date.parse(a.timestamp) || 0) - (Date.parse(b.timestamp) || 0))
    .slice(-MAX_CONTEXT_MESSAGES);
}

const outlook: EmailProvider = {
  kind: 'outlook_send',
  accountKind: 'outlook',

  async resolveReplyRecipients(mcp, account, messageId, currentCc) {
    const target = outlookTool('outlook_get_email', account.slug);
    const email = await readReplyHeaders(mcp, target, messageId);
    const headers = {
      from: textOf(email.from),
      // Not every server tells. A shop's contact form names the customer there.
      replyTo: toHeader(email.replyTo),
      to: toHeader(email.to),
      cc: toHeader(email.cc),
    };
    const own = ownAddresses(account);
    const isOwn = (address: string) => isOwnAddress(account, address);
    // Say the user answers their own mail to Ann and themselves: From is their own, so Ann alone
    // is left as addressee. If they wrote to nobody but themselves, the list is empty and the
    // usual Reply-To or From is used.
    const isSelfReply = headerAddresses(headers.from).some(isOwn);
    // Outlook would address a reply to the user's own message to the user.
    const others = isSelfReply ? headerAddresses(headers.to).filter((address) => !isOwn(address)) : [];
    // Named to Outlook too: left to itself, it follows a Reply-To header that no card may have shown.
    const addressees = others.length > 0 ? others : headerAddresses(headers.replyTo || headers.from);
    // Without any address toOverride stays undefined, which makes findAddressees ask again at the
    // time of sending.
    return {
      cc: mergeReplyAllCc(currentCc, headers, own, isSelfReply),
      toOverride: addressees.join(', ') || undefined,
    };
  },

  async readThread(mcp, account, messageId) {
    const email = fieldsOf(
      await readWithRetries(mcp, outlookTool('outlook_get_email', account), {
        message_id: messageId,
        prefer_text: true,
      }),
    );
    const conversationId = textOf(email.conversationId);
    if (!conversationId) return normalizeOutlookThread(email);
    // This read is tried once, without the retries of the first. If it fails or yields no usable
    // message, the mail already at hand is shown alone.
    const listed = await mcp.call(outlookTool('outlook_list_emails', account), {
      conversation_id: conversationId,
      top: CONVERSATION_PAGE_SIZE,
    });
    const messages = listed.ok ? normalizeOutlookMessages(fieldsOf(listed.value).messages) : [];
    return messages.length > 0 ? messages : normalizeOutlookThread(email);
  },
};

/** Who gets the mail. For a reply that was drafted while that could not be looked up, the answered message is asked again. */
async function findAddressees(
  { destination, toOverride }: z.infer<typeof outlookSendBodySchema>,
  { mcp, accounts }: EditContext,
  accountSlug: AccountSlug,
): Promise<string | undefined> {
  // A new mail goes to whom the card names, and no lookup is needed. For a reply, the override
  // stored earlier comes before a fresh lookup, so the addressees do not change between card and
  // send.
  if (destination.mode === 'new_thread') return destination.to;
  if (toOverride) return toOverride;
  const account = await accounts.get(accountSlug);
  const { messageId } = destination;
  // An unknown account skips the lookup and ends as undefined, just like a lookup that finds no
  // addressee.
  const found =
    account &&
    (await withDeadline(outlook.resolveReplyRecipients(mcp, account, messageId), ADDRESSEES_SEND_TIMEOUT_MS));
  return found?.toOverride;
}

export const outlookSendIntegration = defineIntegration({
  ...emailHooks(outlook),
  paramsSchema: outlookSendParamsSchema,
  paramsBodySchema: outlookSendBodySchema,

  async onExecute(params: z.infer<typeof outlookSendBodySchema>, context) {
    const { mcp, accountSlug } = context;
    if (!accountSlug) return unroutedSend('outlook_send');
    const refusal = refuseUnreachable(params);
    if (refusal) return refusal;
    // The addressees must be known before anything is dispatched. They are spread last below, so
    // they replace a to that the shared arguments may hold.
    const to = await findAddressees(params, context, accountSlug);
    if (!to) {
      const reason = 'Whom this reply goes to could not be looked up, so nothing was sent.';
      return err({ class: 'validation_rejected', reason });
    }
    return accountTools(mcp, 'outlook', accountSlug).send(
      'outlook_send_message',
      { ...(await emailSendArguments(params, context)), to },
      ({ id, conversationId }) => ({
        vendorId: textOf(id),
        messageId: textOf(id),
        threadId: textOf(conversationId),
      }),
    );
  },
});
