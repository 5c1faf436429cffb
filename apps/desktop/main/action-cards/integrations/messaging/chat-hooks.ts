/*
 * Supplies the drafting and editing that chat integrations share, with a platform object for what
 * differs between them. A destination is checked against the platform's schema, its recipients are
 * resolved through the chosen account, and the result becomes the card's params plus a fetcher for
 * the conversation. Failures travel as error results and end the chain at the first one. Names
 * confirmed by the service go to the fetcher and never into the params.
 */
import { type ActionAccount, resolveActionAccount } from '@ostral/action-cards-core/accounts';
import type { CardParams } from '@ostral/action-cards-core/action-card';
import { type PreparationError, validationFailed } from '@ostral/action-cards-core/card-errors';
import type { CreateContext, EditContext } from '@ostral/action-cards-core/hook-contexts';
import type {
  ContextFetcher,
  CreateResult,
  EditResult,
  ParamChange,
} from '@ostral/action-cards-core/integration';
import {
  type CardPlatform,
  derivedFieldsForKind,
  type KnownActionKind,
} from '@ostral/action-cards-core/manifest';
import type {
  MessagingDestination,
  MessagingRecipientRef,
} from '@ostral/action-cards-core/params/messaging-destination';
import { messagingPresentation } from '@ostral/action-cards-core/presentation';
import { ok, type Result } from '@ostral/action-cards-core/result';
import { findSwitchedAccount, prepareRoutedCard, rerouteTo } from '@ostral/action-cards-core/routing';
import { fieldsOf } from '@ostral/core/json/loose-values';
import { z } from 'zod';
import { type AccountTools, accountTools } from '../account-tools';
import { emptyThreadContext } from '../thread-context';

/** `confirmedName` is the service's own answer. It stays out of the params, where the agent could write it. */
type ResolvedRecipient = MessagingRecipientRef & { confirmedName?: string };
export type ResolvedRecipients = Result<ResolvedRecipient[], PreparationError>;

/**
 * recipientNames maps a recipient's id to its confirmed name and is missing when nothing was
 * resolved.
 */
interface ResolvedDestination {
  destination: MessagingDestination;
  recipientNames?: Record<string, string>;
}

/** What sets one chat platform apart when a card is drafted and edited. */
export interface ChatPlatform {
  kind: KnownActionKind;
  accountKind: CardPlatform;
  destinationSchema: z.ZodType<MessagingDestination>;
  /** For an id that is plainly not a chat's: what the agent should do instead. */
  rejectChatId?(chatId: string): string | null;
  /** Names or checks the recipients of a new conversation. Needs a connected account. */
  resolveRecipients?(recipients: MessagingRecipientRef[], tools: AccountTools): Promise<ResolvedRecipients>;
  /** Who can be reached depends on the account, so a switch resolves the recipients again or parks the card. */
  resolvesOnSwitch?: boolean;
  /**
   * May be left out or return undefined. The card then shows at most the confirmed names, on an
   * empty thread.
   */
  contextFetcher?(
    destination: MessagingDestination,
    tools: AccountTools,
    account: ActionAccount,
  ): ContextFetcher | undefined;
}

async function resolveDestination(
  { accountKind, resolveRecipients }: ChatPlatform,
  destination: MessagingDestination,
  account: ActionAccount,
  { mcp }: CreateContext,
): Promise<Result<ResolvedDestination, PreparationError>> {
  // The destination stays as given when there is nothing to resolve with or nothing to resolve.
  // Without a connected account the tools aren't called, so a card can still be drafted.
  if (!resolveRecipients || !account.isConnected || destination.mode === 'existing_chat')
    return ok({ destination });
  const resolved = await resolveRecipients(
    destination.recipients,
    accountTools(mcp, accountKind, account.slug),
  );
  if (!resolved.ok) return resolved;
  // Splits each recipient in two. One with id U1 and confirmedName Ana leaves a recipient without
  // that name and the entry U1: Ana. Recipients without a confirmed name get no entry.
  return ok({
    destination: { ...destination, recipients: resolved.value.map(({ confirmedName: _, ...ref }) => ref) },
    recipientNames: Object.fromEntries(
      resolved.value.flatMap(({ id, confirmedName }) => (confirmedName ? [[id, confirmedName]] : [])),
    ),
  });
}

function checkDestination(
  platform: ChatPlatform,
  value: unknown,
): Result<MessagingDestination, PreparationError> {
  const parsed = platform.destinationSchema.safeParse(value);
  if (!parsed.success) return validationFailed(z.prettifyError(parsed.error));
  // Comes out as false for a new conversation and null or undefined for an accepted id, so only a
  // text refuses the destination.
  const refusal = parsed.data.mode === 'existing_chat' && platform.rejectChatId?.(parsed.data.chatId);
  return refusal ? validationFailed(refusal) : ok(parsed.data);
}

function fetcherFor(
  platform: ChatPlatform,
  { destination, recipientNames = {} }: ResolvedDestination,
  account: ActionAccount,
  { mcp }: CreateContext,
): ContextFetcher | undefined {
  if (!account.isConnected) return undefined;
  const fetcher = platform.contextFetcher?.(
    destination,
    accountTools(mcp, platform.accountKind, account.slug),
    account,
  );
  // The platform's own fetcher takes precedence, and the confirmed names are then not used.
  if (fetcher || Object.keys(recipientNames).length === 0) return fetcher;
  return async () => ({ ...(await emptyThreadContext()), recipientNames });
}

export async function createChatCard(
  platform: ChatPlatform,
  params: { destination: MessagingDestination; message: string },
  context: CreateContext,
): Promise<CreateResult> {
  const { accountKind } = platform;
  // The account is settled before the destination is checked, so a missing account is reported
  // first even when the destination is also invalid.
  const chosen = resolveActionAccount(
    await context.accounts.list(accountKind),
    accountKind,
    context.accountSlug,
  );
  if (!chosen.ok) return chosen;
  const checked = checkDestination(platform, params.destination);
  if (!checked.ok) return checked;
  const { account } = chosen.value;
  const resolved = await resolveDestination(platform, checked.value, account, context);
  if (!resolved.ok) return resolved;
  // Only destination and message reach the card; other drafted params are dropped.
  return ok(
    prepareRoutedCard(
      chosen.value,
      { destination: resolved.value.destination, message: params.message },
      fetcherFor(platform, resolved.value, account, context),
    ),
  );
}

export async function switchChatAccount(
  platform: ChatPlatform,
  slug: unknown,
  current: CardParams,
  context: EditContext,
  chatIdNoun = 'chat',
): Promise<EditResult> {
  const found = await findSwitchedAccount(context.accounts, platform.accountKind, slug);
  if (!found.ok) return found;
  // A chat id means something only within its account, so this is refused before any recipient is
  // looked up.
  if (fieldsOf(current.destination).mode === 'existing_chat') {
    return validationFailed(
      `accountSlug switch for ${platform.kind} requires a new_conversation destination; existing ${chatIdNoun} IDs are account-scoped.`,
    );
  }
  const checked = checkDestination(platform, current.destination);
  // These platforms keep the params untouched. An invalid destination doesn't stop the switch
  // here, it only leaves the card without a fetcher.
  if (!platform.resolvesOnSwitch)
    return ok({
      params: current,
      accountSlug: found.value.slug,
      resolutionReason: 'user_override',
      // Each account has a conversation of its own with the same person.
      contextFetcher: checked.ok
        ? fetcherFor(platform, { destination: checked.value }, found.value, context)
        : undefined,
    });

  // Here an invalid destination or an unreachable recipient fails the switch, and no new params
  // are returned.
  const resolved = checked.ok
    ? await resolveDestination(platform, checked.value, found.value, context)
    : checked;
  if (!resolved.ok) return resolved;
  return ok({
    ...rerouteTo(found.value, { ...current, destination: resolved.value.destination }),
    contextFetcher: fetcherFor(platform, resolved.value, found.value, context),
  });
}

async function changeDestination(
  platform: ChatPlatform,
  value: unknown,
  current: CardParams,
  context: EditContext,
): Promise<EditResult> {
  const checked = checkDestination(platform, value);
  if (!checked.ok) return checked;
  // Recipients are resolved through the card's current account, so without one the edit can't go
  // on.
  if (!context.accountSlug)
    return validationFailed(`${platform.kind} destination edit requires a routed account on the anchor.`);
  const found = await findSwitchedAccount(context.accounts, platform.accountKind, context.accountSlug);
  if (!found.ok) return found;
  const resolved = await resolveDestination(platform, checked.value, found.value, context);
  if (!resolved.ok) return resolved;
  // Unlike a switch, this edit always returns a fetcher. With none for the new destination, the
  // card gets an empty thread.
  return ok({
    ...rerouteTo(found.value, { ...current, destination: resolved.value.destination }),
    contextFetcher: fetcherFor(platform, resolved.value, found.value, context) ?? emptyThreadContext,
  });
}

/** The fields of an integration that every chat kind has alike. */
export function chatSettings(kind: KnownActionKind) {
  // A send that timed out may have reached the chat, so repeating it could deliver the message
  // twice. iMessage takes only these settings and brings its own hooks.
  return {
    kind,
    derivedFields: derivedFieldsForKind(kind),
    retryOnTimeoutIsSafe: false,
    present: messagingPresentation,
  };
}

export function unhandledEdit(kind: string, field: string) {
  return validationFailed(`${kind} onEdit handles accountSlug or destination only, got "${field}"`);
}

/** All of a chat integration but its schema and its send. */
export function chatHooks(platform: ChatPlatform) {
  // The integration adds its schemas and its send to these. An edit is dispatched by field name,
  // and any field but the two handled ones is refused.
  return {
    ...chatSettings(platform.kind),
    routingFields: ['destination'],
    onCreate: (params: Parameters<typeof createChatCard>[1], context: CreateContext) =>
      createChatCard(platform, params, context),
    async onEdit(
      { field, value }: ParamChange,
      current: CardParams,
      context: EditContext,
    ): Promise<EditResult> {
      if (field === 'accountSlug') return switchChatAccount(platform, value, current, context);
      if (field === 'destination') return changeDestination(platform, value, current, context);
      return unhandledEdit(platform.kind, field);
    },
  };
}
