import { toDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';

/** A line of the "Connected" group: one account, or an app in use that lists none. */
export interface SourceListEntry {
  /** The account's display slug. */
  key: string;
  /** The app, with the account's own state and label. */
  integration: IntegrationListItem;
  accountIndex: number;
  sourceId?: string;
}

function entriesOf(item: IntegrationListItem): SourceListEntry[] {
  if (!item.connectedAccounts?.length) return [{ key: item.id, integration: item, accountIndex: 0 }];
  return item.connectedAccounts.map((account) => ({
    key: toDisplaySlug(item.id, account.accountIndex),
    accountIndex: account.accountIndex,
    sourceId: account.id,
    integration: {
      ...item,
      status: account.state,
      recommendedAction: account.recommendedAction,
      diagnosticsSummary: account.diagnosticsSummary,
      accountLabel: account.label ?? account.accountLabel ?? `Account ${account.accountIndex + 1}`,
    },
  }));
}

/** An app with accounts is in both groups where another account can be added. */
export function groupSources(items: readonly IntegrationListItem[]) {
  return {
    connected: items.filter(({ status }) => status !== 'available').flatMap(entriesOf),
    available: items.filter(
      ({ status, connectedAccounts, hasOneAccount }) =>
        status === 'available' || (connectedAccounts?.length && !hasOneAccount),
    ),
  };
}
