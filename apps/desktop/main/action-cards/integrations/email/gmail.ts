/*
 * Fits Gmail to the shared email hooks and sends the finished card. Before the send, the provider
 * object works out who a reply reaches, turns a thread into context messages and finds the
 * signature. The send step asks for the send-as data again and lays what it finds over the shared
 * arguments. That data is a map from alias address to its details, and chooseSendAs reads it the
 * same way for the card and for the send, so both follow one rule.
 */
import type { AccountSlug } from '@ostral/action-cards-core/action-card';
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { gmailSendBodySchema, gmailSendParamsSchema } from '@ostral/action-cards-core/params/email';
import { err } from '@ostral/action-cards-core/result';
import { isRecord } from '@ostral/core/json/is-record';
import { fieldsOf, listOf, textOf } from '@ostral/core/json/loose-values';
import { toIso } from '@ostral/core/text/to-iso';
import { headerAddresses, mergeReplyAllCc } from '@ostral/session-tools-core/replies/reply-all';
import type { z } from 'zod';
import { accountTools } from '../account-tools';
import { contextBody, lookUp, MAX_CONTEXT_MESSAGES, readWithRetries } from '../thread-context';
import {
  type EmailProvider,
  emailHooks,
  emailSendArguments,
  isOwnAddress,
  ownAddresses,
  readReplyHeaders,
  refuseUnreachable,
} from './email-hooks';

const SEND_AS_SEND_TIMEOUT_MS = 10_000;
/** Less than the agent waits for the recipients. */
const ALIASES_TIMEOUT_MS = 2000;

/**
 * A part that is not known is left out as a key, not set to an empty value. The send step spreads
 * the result over its arguments, where a key that is present would win.
 */
interface SendAs {
  from?: { address: string; displayName?: string };
  /** HTML. */
  signature?: string;
}

function gmailTool(tool: string, account: AccountSlug) {
  return { integration: 'gmail', tool, account };
}

/** The alias that a mail goes out under: the sender, or else the account's default. */
function chooseSendAs(sendAsInfo: unknown, sender: string | undefined): SendAs {
  const aliases = fieldsOf(sendAsInfo);
  // A named sender wins outright. Without one, the first alias that is marked as default is taken,
  // and with neither the mail gets no from and no signature.
  const address = sender ?? Object.keys(aliases).find((alias) => fieldsOf(aliases[alias]).isDefault);
  if (!address) return {};
  // The entry is looked up in lower case, but the address goes out in the case it came in. A
  // sender that has no entry is still used, just without a name or signature.
  const alias = fieldsOf(aliases[address.toLowerCase()]);
  const displayName = textOf(alias.displayName);
  const signature = textOf(alias.html);
  return { from: { address, ...(displayName && { displayName }) }, ...(signature && { signature }) };
}

/**
 * The pattern allows no angle bracket after the match, so the last pair counts: "Bo <old>" <new>
 * gives the id new and the name Bo <old>, without its quotes.
 */
function parseGmailFrom(header: string): Pick<ContextMessage, 'senderId' | 'senderName'> {
  // A name can hold an address too.
  const bracketed = /<([^<>]*)>[^<>]*$/.exec(header);
  if (bracketed) {
    const name = header.slice(0, bracketed.index).trim().replace(/^"|"$/g, '').trim();
    return { senderId: bracketed[1]?.trim() || null, senderName: name || null };
  }
  // Text without brackets is an address if it holds an @, and a name if not. An empty header gives
  // two nulls, and normalizeGmailThread drops such a message.
  const text = header.trim();
  return text.includes('@')
    ? { senderId: text, senderName: null }
    : { senderId: null, senderName: text || null };
}

/**
 * Messages without a sender or body go before the cut, so they take no place from usable ones.
 * Nothing is sorted here: the cut keeps the end of the list as the tool ordered it.
 */
function normalizeGmailThread(thread: unknown): ContextMessage[] {
  return listOf(fieldsOf(thread).messages)
    .filter(isRecord)
    .map(({ from, body, date }) => ({
      ...parseGmailFrom(textOf(from)),
      body: contextBody(textOf(body)),
      timestamp: toIso(textOf(date)),
    }))
    .filter(({ senderId, senderName, body }) => (senderId || senderName) && body)
    .slice(-MAX_CONTEXT_MESSAGES);
}

const gmail: EmailProvider = {
  kind: 'gmail_send',
  accountKind: 'gmail',

  async resolveReplyRecipients(mcp, account, messageId, currentCc) {
    // The two reads run side by side, so the alias lookup adds no wait of its own unless it is the
    // slower one.
    const [{ from, to, cc, replyTo, isSelfReply }, aliases] = await Promise.all([
      readReplyHeaders(mcp, gmailTool('gmail_get_recipients', account.slug), messageId),
      lookUp(mcp, gmailTool('gmail_get_send_as_info', account.slug), {}, ALIASES_TIMEOUT_MS),
    ]);
    const own = [...ownAddresses(account), ...Object.keys(fieldsOf(aliases))];
    const headers = { from: textOf(from), to: textOf(to), cc: textOf(cc), replyTo: textOf(replyTo) };
    // A reply to the user's own mail goes on to the people that mail went to. Otherwise Reply-To
    // comes before From, and an empty Reply-To falls through to From.
    const addressed = isSelfReply === true ? headers.to : headers.replyTo || headers.from;
    return {
      cc: mergeReplyAllCc(currentCc, headers, own, isSelfReply === true),
      replyAddressees: headerAddresses(addressed).join(', ') || undefined,
    };
  },

  async readThread(mcp, account, messageId) {
    return normalizeGmailThread(
      await readWithRetries(mcp, gmailTool('gmail_get_thread', account), {
        message_id: messageId,
        latest: true,
      }),
    );
  },

  async resolveSignaturePatch(mcp, account, sender) {
    const target = gmailTool('gmail_get_send_as_info', account.slug);
    // The patch holds a signature in either case, empty when the alias has none.
    const { from, signature = '' } = chooseSendAs(await readWithRetries(mcp, target, {}), sender);
    // An account that has aliases may count them among its own addresses.
    const isPlain = ownAddresses(account).length === 1 && from && isOwnAddress(account, from.address);
    // The sender is named unless it is the account's single address. With two own addresses even
    // the default one is named.
    return { signature, ...(from && !isPlain && { sender: from.address }) };
  },
};

export const gmailSendIntegration = defineIntegration({
  ...emailHooks(gmail),
  paramsSchema: gmailSendParamsSchema,
  paramsBodySchema: gmailSendBodySchema,

  async onExecute(params: z.infer<typeof gmailSendBodySchema>, context) {
    const { mcp, accounts, accountSlug } = context;
    if (!accountSlug)
      return err({ class: 'vendor_rejected', message: 'gmail_send execute: no accountSlug on context' });
    const refusal = refuseUnreachable(params);
    if (refusal) return refusal;
    // What the card could not name does not leave: neither another alias than the account's own, nor a signature.
    const account = await accounts.get(accountSlug);
    // The account's first address stands in for a missing sender. If there is no account either,
    // chooseSendAs takes the default alias.
    const sender = params.sender ?? (account ? ownAddresses(account)[0] : undefined);
    const target = gmailTool('gmail_get_send_as_info', accountSlug);
    const sendAsInfo = await lookUp(mcp, target, {}, SEND_AS_SEND_TIMEOUT_MS);
    // The rest object holds the from key or nothing. It is spread after the shared arguments, so
    // the alias found here wins over a from among them.
    const { signature, ...from } = chooseSendAs(sendAsInfo, sender);
    return accountTools(mcp, 'gmail', accountSlug).send(
      'gmail_send_message',
      {
        ...(await emailSendArguments(params, context)),
        ...from,
        // Where it cannot be looked up again, it leaves as the card showed it.
        ...(params.signature && { signature: signature ?? params.signature }),
      },
      ({ id, threadId }) => ({ vendorId: textOf(id), messageId: textOf(id), threadId: textOf(threadId) }),
    );
  },
});
