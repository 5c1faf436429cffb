import type { AccountResolver, ActionAccount } from '@ostral/action-cards-core/accounts';
import { readDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { BackendFetch } from '@ostral/shared/backend/backend-fetch';
import { z } from 'zod';
import { buildUrl } from '../../backend/api-client';

/** Only these park a card. In any other state the account still has a server, and a failure shows at the send. */
const ACTION_CARD_BLOCKING_ACCOUNT_STATES = new Set([
  'auth_required',
  'pending',
  'setup_failed',
  'disconnected',
]);

// Not the connections screens' reading of the catalog, which shows the states that it does not know as "degraded".
const catalogAccount = z.object({
  accountIndex: z.int().nonnegative(),
  label: z.string().nullish(),
  accountLabel: z.string().nullish(),
  selfIdentifiers: z.array(z.string()).catch([]),
  selfChannels: z.array(z.string()).catch([]),
  state: z.string(),
});
const catalogSchema = z.array(
  z.object({ slug: z.string(), connectedAccounts: z.array(catalogAccount).default([]) }),
);

type CatalogAccount = z.infer<typeof catalogAccount>;

function catalogAccountToContract(
  kind: string,
  { accountIndex, label, accountLabel, selfIdentifiers, state }: CatalogAccount,
): ActionAccount {
  return {
    slug: toDisplaySlug(kind, accountIndex),
    kind,
    displayName: label ?? accountLabel ?? selfIdentifiers[0] ?? `${kind} account ${accountIndex + 1}`,
    selfIdentities: selfIdentifiers.map((value) => ({ kind: 'email', value })),
    signature: null,
    isConnected: !ACTION_CARD_BLOCKING_ACCOUNT_STATES.has(state),
  };
}

/** Reads the catalog when it is first needed, and keeps it for its own lifetime. `workspaceId` is the bare UUID. */
export function createAccountResolver({
  backendFetch,
  workspaceId,
}: {
  backendFetch: BackendFetch;
  workspaceId: string;
}): AccountResolver {
  let catalog: z.infer<typeof catalogSchema> | undefined;

  async function fetchCatalog() {
    const response = await backendFetch(buildUrl('/api/v1/catalog', {}, { workspaceId }));
    if (!response.ok) throw new Error(`Catalog fetch failed: ${response.status}`);
    return catalogSchema.parse(await response.json());
  }

  async function list(
    kind: string,
    keep: (account: CatalogAccount) => boolean = () => true,
  ): Promise<ActionAccount[]> {
    catalog ??= await fetchCatalog();
    const accounts = catalog.find(({ slug }) => slug === kind)?.connectedAccounts ?? [];
    return accounts.filter(keep).map((account) => catalogAccountToContract(kind, account));
  }

  return {
    list: (kind) => list(kind),
    has: async (kind) => (await list(kind)).length > 0,
    get: async (slug) =>
      (await list(readDisplaySlug(slug).slug)).find((account) => account.slug === slug) ?? null,
    async matchSender(kind, address) {
      const wanted = address.trim().toLowerCase();
      const [match] = await list(kind, ({ selfIdentifiers }) =>
        selfIdentifiers.some((own) => own.toLowerCase() === wanted),
      );
      return match ?? null;
    },
    async channelOwners(kind, channelId) {
      const id = channelId.trim();
      return {
        owners: await list(kind, ({ selfChannels }) => id !== '' && selfChannels.includes(id)),
        indexedAccounts: await list(kind, ({ selfChannels }) => selfChannels.length > 0),
      };
    },
  };
}
