import type { AccountSlug } from '@ostral/action-cards-core/action-card';
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import type { WorkspaceMcpDispatcher } from '@ostral/action-cards-core/hook-contexts';
import { defineIntegration } from '@ostral/action-cards-core/integration';
import { gmailSendBodySchema, gmailSendParamsSchema } from '@ostral/action-cards-core/params/email';
import { err } from '@ostral/action-cards-core/result';
import { isRecord } from '@ostral/core/json/is-record';
import { fieldsOf, listOf, textOf } from '@ostral/core/json/loose-values';
import { toIso } from '@ostral/core/text/to-iso';
import { headerAddresses, mergeReplyAllCc } from '@ostral/session-tools-core/replies/reply-all';
import { accountTools } from '../account-tools';
import { contextBody, lookUp, MAX_CONTEXT_MESSAGES, readWithRetries } from '../thread-context';
import {
  type EmailProvider,
  emailHooks,
  emailSendArguments,
  isOwnAddress,
  ownAddresses,
  REPLY_RECIPIENTS_TIMEOUT_MS,
} from './email-hooks';

const SEND_AS_PREVIEW_TIMEOUT_MS = 2500;
const SEND_AS_SEND_TIMEOUT_MS = 10_000;

interface SendAs {
  from?: { address: string; displayName?: string };
  /** HTML. */
  signature?: string;
}

function gmailTool(tool: string, account: AccountSlug) {
  return { integration: 'gmail', tool, account };
}

/** The alias that the mail goes out under: the sender, or else the account's default. */
async function resolveSendAs(
  mcp: WorkspaceMcpDispatcher,
  account: AccountSlug,
  sender: string | undefined,
  deadlineMs: number,
): Promise<SendAs> {
  const aliases = fieldsOf(await lookUp(mcp, gmailTool('gmail_get_send_as_info', account), {}, deadlineMs));
  const address = sender ?? Object.keys(aliases).find((alias) => fieldsOf(aliases[alias]).isDefault);
  if (!address) return {};
  const alias = fieldsOf(aliases[address.toLowerCase()]);
  const displayName = textOf(alias.displayName);
  const signature = textOf(alias.html);
  return { from: { address, ...(displayName && { displayName }) }, ...(signature && { signature }) };
}

function parseGmailFrom(header: string): Pick<ContextMessage, 'senderId' | 'senderName'> {
  const bracketed = /<([^>]*)>/.exec(header);
  if (bracketed) {
    const name = header.slice(0, bracketed.index).trim().replace(/^"|"$/g, '').trim();
    return { senderId: bracketed[1]?.trim() || null, senderName: name || null };
  }
  const text = header.trim();
  return text.includes('@')
    ? { senderId: text, senderName: null }
    : { senderId: null, senderName: text || null };
}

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
    const target = gmailTool('gmail_get_recipients', account.slug);
    const { from, to, cc, replyTo, isSelfReply } = fieldsOf(
      await lookUp(mcp, target, { message_id: messageId }, REPLY_RECIPIENTS_TIMEOUT_MS),
    );
    const headers = { from: textOf(from), to: textOf(to), cc: textOf(cc), replyTo: textOf(replyTo) };
    const addressed = isSelfReply === true ? headers.to : headers.replyTo || headers.from;
    return {
      cc: mergeReplyAllCc(currentCc, headers, ownAddresses(account), isSelfReply === true),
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
    const { from, signature = '' } = await resolveSendAs(
      mcp,
      account.slug,
      sender,
      SEND_AS_PREVIEW_TIMEOUT_MS,
    );
    // An account that has aliases may count them among its own addresses.
    const isPlain = ownAddresses(account).length === 1 && from && isOwnAddress(account, from.address);
    return { signature, ...(from && !isPlain && { sender: from.address }) };
  },
};

export const gmailSendIntegration = defineIntegration({
  ...emailHooks(gmail),
  paramsSchema: gmailSendParamsSchema,
  paramsBodySchema: gmailSendBodySchema,

  async onExecute(params, context) {
    const { mcp, accountSlug } = context;
    if (!accountSlug)
      return err({ class: 'vendor_rejected', message: 'gmail_send execute: no accountSlug on context' });
    const sendAs = await resolveSendAs(mcp, accountSlug, params.sender, SEND_AS_SEND_TIMEOUT_MS);
    return accountTools(mcp, 'gmail', accountSlug).send(
      'gmail_send_message',
      { ...emailSendArguments(params, context), ...sendAs },
      ({ id, threadId }) => ({ vendorId: textOf(id), messageId: textOf(id), threadId: textOf(threadId) }),
    );
  },
});
