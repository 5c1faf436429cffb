import type { AccountSlug } from './action-card';
import type { PreparationError } from './card-errors';
import type { ResolutionReason } from './events';
import { err, ok, type Result } from './result';

export interface ActionAccount {
  slug: AccountSlug;
  /** The integration's slug, such as "gmail"; not the action kind. */
  kind: string;
  displayName: string;
  selfIdentities: { kind: 'email'; value: string }[];
  signature: null;
  /** False only in the states that the user can mend by setting the account up or reconnecting it. */
  isConnected: boolean;
}

/** Lookups in the workspace's catalog, in its order. Each rejects when the catalog cannot be read. */
export interface AccountResolver {
  list(kind: string): Promise<ActionAccount[]>;
  has(kind: string): Promise<boolean>;
  get(slug: AccountSlug): Promise<ActionAccount | null>;
  matchSender(kind: string, address: string): Promise<ActionAccount | null>;
  /** `indexedAccounts` are those whose channels the catalog knows at all. */
  channelOwners(
    kind: string,
    channelId: string,
  ): Promise<{ owners: ActionAccount[]; indexedAccounts: ActionAccount[] }>;
}

export interface AccountResolution {
  account: ActionAccount;
  resolutionReason: ResolutionReason;
}

/** The hinted account, or the only one. Whether it is connected is the caller's question. */
export function resolveActionAccount(
  accounts: readonly ActionAccount[],
  accountKind: string,
  accountSlug?: AccountSlug | null,
): Result<AccountResolution, PreparationError> {
  const candidates = accounts.filter(({ kind }) => kind === accountKind);
  const [first] = candidates;
  if (!first) return err({ kind: 'no_accounts_connected', accountKind });
  if (accountSlug) {
    const account = candidates.find(({ slug }) => slug === accountSlug);
    return account
      ? ok({ account, resolutionReason: 'explicit_slug' })
      : err({ kind: 'unknown_slug', slug: accountSlug });
  }
  if (candidates.length === 1) return ok({ account: first, resolutionReason: 'single_account' });
  return err({ kind: 'ambiguous_account', accountKind, candidates: candidates.map(({ slug }) => slug) });
}
