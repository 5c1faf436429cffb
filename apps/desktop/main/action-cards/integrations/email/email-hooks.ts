import {
  type AccountResolution,
  type ActionAccount,
  resolveActionAccount,
} from '@ostral/action-cards-core/accounts';
import type { AccountSlug, CardParams } from '@ostral/action-cards-core/action-card';
import { type PreparationError, validationFailed } from '@ostral/action-cards-core/card-errors';
import type { ContextMessage } from '@ostral/action-cards-core/context-message';
import type {
  CreateContext,
  EditContext,
  McpCallTarget,
  WorkspaceMcpDispatcher,
} from '@ostral/action-cards-core/hook-contexts';
import type {
  CreateResult,
  DeferredParams,
  EditResult,
  ParamChange,
} from '@ostral/action-cards-core/integration';
import {
  type CardPlatform,
  derivedFieldsForKind,
  type KnownActionKind,
} from '@ostral/action-cards-core/manifest';
import type { EmailParams } from '@ostral/action-cards-core/params/email';
import {
  destinationReplyMessageId,
  emailDestination,
  emailDestinationView,
} from '@ostral/action-cards-core/params/email-destination';
import { emailPresentation } from '@ostral/action-cards-core/presentation';
import { listUnreachable } from '@ostral/action-cards-core/recipients';
import { err, ok, type Result } from '@ostral/action-cards-core/result';
import { findSwitchedAccount, prepareRoutedCard, rerouteTo } from '@ostral/action-cards-core/routing';
import type { SendError } from '@ostral/action-cards-core/send-error';
import { withDeadline } from '@ostral/core/async/with-deadline';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { withoutUndefined } from '@ostral/core/records/without-undefined';
import { z } from 'zod';
import { visibleText } from '../../service/visible-text';
import { attachmentArguments } from '../attachment-arguments';
import { readWithRetries } from '../thread-context';

const REPLY_RECIPIENTS_TIMEOUT_MS = 2500;
const SEND_AS_PREVIEW_TIMEOUT_MS = 2500;

interface ReplyRecipients {
  cc?: string;
  toOverride?: string;
  replyAddressees?: string;
}

/** Where the mail services differ. None of these lookups fails: each falls back to what is already known. */
export interface EmailProvider {
  kind: KnownActionKind;
  accountKind: CardPlatform;
  /** Who is on a reply to the message. Takes the time that it needs. */
  resolveReplyRecipients(
    mcp: WorkspaceMcpDispatcher,
    account: ActionAccount,
    messageId: string,
    currentCc?: string,
  ): Promise<ReplyRecipients>;
  readThread(mcp: WorkspaceMcpDispatcher, account: AccountSlug, messageId: string): Promise<ContextMessage[]>;
  /** Answers the sender too where that is an alias, which the card has to name. Takes the time that it needs. */
  resolveSignaturePatch?(
    mcp: WorkspaceMcpDispatcher,
    account: ActionAccount,
    sender?: string,
  ): Promise<{ signature: string; sender?: string }>;
}

async function chooseAccount(
  { accountKind }: EmailProvider,
  sender: string | undefined,
  { accounts, accountSlug }: CreateContext,
): Promise<Result<AccountResolution, PreparationError>> {
  const listed = await accounts.list(accountKind);
  if (!sender || listed.length === 0) return resolveActionAccount(listed, accountKind, accountSlug);
  const account = await accounts.matchSender(accountKind, sender);
  return account
    ? ok({ account, resolutionReason: 'sender_match' })
    : err({ kind: 'sender_not_found', sender });
}

/**
 * `late` names whom the reply goes to where the account is too slow for the agent to wait. The agent is told so, and sees to
 * the copies itself.
 */
async function lookUpRecipients(
  provider: EmailProvider,
  ...[mcp, account, messageId, currentCc]: Parameters<EmailProvider['resolveReplyRecipients']>
): Promise<{ recipients?: ReplyRecipients; late?: DeferredParams }> {
  const lookUp = provider.resolveReplyRecipients(mcp, account, messageId, currentCc);
  const recipients = await withDeadline(lookUp, REPLY_RECIPIENTS_TIMEOUT_MS);
  if (recipients) return { recipients: withoutUndefined(recipients) };
  return {
    async late() {
      const { cc: _, ...addressees } = await lookUp;
      return withoutUndefined(addressees);
    },
  };
}

async function prepareEmail(
  provider: EmailProvider,
  drafted: EmailParams,
  context: CreateContext,
): Promise<CreateResult> {
  const chosen = await chooseAccount(provider, drafted.sender, context);
  if (!chosen.ok) return chosen;
  const { account } = chosen.value;
  // A parked card comes here again.
  const params = withoutUndefined({ ...drafted, mailbox: drafted.mailbox ?? ownAddresses(account)[0] });
  if (!account.isConnected) return ok(prepareRoutedCard(chosen.value, params));

  const { mcp } = context;
  const lookUp = provider.resolveSignaturePatch?.(mcp, account, params.sender);
  const sendAs = lookUp && (await withDeadline(lookUp, SEND_AS_PREVIEW_TIMEOUT_MS));
  const messageId = destinationReplyMessageId(params.destination);
  const { recipients, late } = messageId
    ? await lookUpRecipients(provider, mcp, account, messageId, params.cc)
    : {};
  const prepared = prepareRoutedCard(
    chosen.value,
    {
      ...params,
      ...(lookUp && { signature: '' }),
      ...sendAs,
      ...recipients,
    },
    messageId ? () => provider.readThread(mcp, account.slug, messageId) : undefined,
  );
  const deferredParams = async () => ({ ...(!sendAs && (await lookUp)), ...(await late?.()) });
  return ok({ ...prepared, deferredParams });
}

/** `sender` is absent when the account was named by its slug. */
function moveToAccount(
  provider: EmailProvider,
  account: ActionAccount,
  sender: string | undefined,
  current: CardParams,
  { mcp }: EditContext,
): EditResult {
  const { kind, resolveSignaturePatch } = provider;
  if (emailDestinationView(current.destination).isReply) {
    const change = sender ? 'sender change' : 'accountSlug switch';
    return validationFailed(
      `${change} for ${kind} requires a new_thread destination; reply messageIds are account-scoped.`,
    );
  }
  const params = withoutUndefined({ ...current, sender, mailbox: ownAddresses(account)[0] });
  if (!account.isConnected || !resolveSignaturePatch) return ok(rerouteTo(account, params));
  return ok({
    ...rerouteTo(account, { ...params, signature: '' }),
    deferredParams: () => resolveSignaturePatch(mcp, account, sender),
  });
}

async function changeDestination(
  provider: EmailProvider,
  value: unknown,
  current: CardParams,
  { accounts, accountSlug, mcp }: EditContext,
): Promise<EditResult> {
  const parsed = emailDestination.safeParse(value);
  if (!parsed.success) return validationFailed(`destination: ${z.prettifyError(parsed.error)}`);
  const messageId = destinationReplyMessageId(parsed.data);
  const account = messageId && accountSlug ? await accounts.get(accountSlug) : null;
  // The people on one thread must not be carried over to another.
  const leavesThread = messageId !== null || emailDestinationView(current.destination).isReply;
  const { recipients, late } =
    account && messageId ? await lookUpRecipients(provider, mcp, account, messageId) : {};
  const params = withoutUndefined({
    ...current,
    destination: parsed.data,
    ...(leavesThread && { cc: undefined, toOverride: undefined, replyAddressees: undefined }),
    ...recipients,
  });
  if (!accountSlug) return ok({ params, resolutionReason: 'user_override' });
  return ok({
    params,
    accountSlug,
    resolutionReason: 'user_override',
    contextFetcher: async () => (messageId ? provider.readThread(mcp, accountSlug, messageId) : []),
    ...(late && { deferredParams: late }),
  });
}

async function editEmail(
  provider: EmailProvider,
  { field, value }: ParamChange,
  current: CardParams,
  context: EditContext,
): Promise<EditResult> {
  switch (field) {
    case 'accountSlug': {
      const account = await findSwitchedAccount(context.accounts, provider.accountKind, value);
      return account.ok ? moveToAccount(provider, account.value, undefined, current, context) : account;
    }
    case 'sender': {
      if (typeof value !== 'string' || !value) return validationFailed('sender must be a non-empty string');
      const account = await context.accounts.matchSender(provider.accountKind, value);
      return account
        ? moveToAccount(provider, account, value, current, context)
        : err({ kind: 'sender_not_found', sender: value });
    }
    case 'destination':
      return changeDestination(provider, value, current, context);
    default:
      return validationFailed(
        `${provider.kind} onEdit handles accountSlug, sender, and destination only, got "${field}"`,
      );
  }
}

/** All of a mail integration but its schemas and its send. */
export function emailHooks(provider: EmailProvider) {
  return {
    kind: provider.kind,
    derivedFields: derivedFieldsForKind(provider.kind),
    routingFields: ['sender', 'destination'],
    retryOnTimeoutIsSafe: false,
    present: emailPresentation,
    onCreate: (params: EmailParams, context: CreateContext) => prepareEmail(provider, params, context),
    onEdit: (change: ParamChange, current: CardParams, context: EditContext) =>
      editEmail(provider, change, current, context),
  };
}

/** A service would send to the others, or to whom the beginning of an address happens to name. */
export function refuseUnreachable({
  destination,
  cc,
  bcc,
}: EmailParams): Result<never, SendError> | undefined {
  const unreachable = [emailDestinationView(destination).to, cc, bcc].flatMap((text = '') =>
    listUnreachable(text),
  );
  if (unreachable.length === 0) return undefined;
  // Of "Weber, Jonas <jonas@example.com>" nobody can tell whether it is one person or two.
  const hint = unreachable.every((recipient) => recipient.includes('@'))
    ? ''
    : ' A name with a comma needs quotation marks.';
  const reason = `Not an email address: ${unreachable.join(', ')}.${hint}`;
  return err({ class: 'validation_rejected', reason });
}

/** The arguments that the send tools of both services take. A reply's recipient and subject follow from its message. */
export async function emailSendArguments(
  { message, cc, bcc, destination, attachments }: EmailParams,
  { actionCardId }: EditContext,
) {
  const { to, subject } = emailDestinationView(destination);
  // Reading Markdown takes a large library, which the start of the application need not wait for.
  const { inMailMarkdown } = await import('@ostral/core/markdown/standard-markdown');
  return {
    // A character that no screen draws can be written as a code, which only shows now.
    ...visibleText({ body: inMailMarkdown(message) }),
    ...(cc && { cc }),
    ...(bcc && { bcc }),
    ...attachmentArguments(actionCardId, attachments),
    ...(destination.mode === 'reply' && { messageId: destination.messageId }),
    to,
    subject,
  };
}

/** Who wrote the answered message, and to whom. Empty when the service cannot be asked. */
export async function readReplyHeaders(
  mcp: WorkspaceMcpDispatcher,
  target: McpCallTarget,
  messageId: string,
): Promise<Record<string, unknown>> {
  return visibleText(fieldsOf(await readWithRetries(mcp, target, { message_id: messageId })));
}

export function ownAddresses({ selfIdentities }: ActionAccount): string[] {
  return selfIdentities.map(({ value }) => value);
}

export function isOwnAddress(account: ActionAccount, address: string): boolean {
  return ownAddresses(account).some((own) => own.toLowerCase() === address.toLowerCase());
}
