import type { AccountResolution, AccountResolver, ActionAccount } from './accounts';
import type { CardParams } from './action-card';
import { type PreparationError, validationFailed } from './card-errors';
import type { ContextFetcher, EditOutcome, PreparedCard } from './integration';
import { err, ok, type Result } from './result';

/** A new card on its chosen account: parked when that has to be connected first. */
export function prepareRoutedCard(
  { account, resolutionReason }: AccountResolution,
  params: CardParams,
  contextFetcher?: ContextFetcher,
): PreparedCard {
  return account.isConnected
    ? { status: 'pending', params, accountSlug: account.slug, resolutionReason, contextFetcher }
    : { status: 'awaiting_auth', params, accountSlug: account.slug };
}

/** The account that an "accountSlug" change names. */
export async function findSwitchedAccount(
  accounts: AccountResolver,
  accountKind: string,
  value: unknown,
): Promise<Result<ActionAccount, PreparationError>> {
  if (typeof value !== 'string' || !value) return validationFailed('accountSlug must be a non-empty string');
  const account = (await accounts.list(accountKind)).find(({ slug }) => slug === value);
  return account ? ok(account) : err({ kind: 'unknown_slug', slug: value });
}

/** The outcome of moving a card to another account by hand. */
export function rerouteTo(account: ActionAccount, params: CardParams): EditOutcome {
  return account.isConnected
    ? { params, accountSlug: account.slug, resolutionReason: 'user_override' }
    : { status: 'awaiting_auth', params, accountSlug: account.slug };
}
