import { toDisplaySlug } from '@ostral/core/integrations/display-slug';

/** The label of each connected account, such as its address, by display slug. */
export type AccountLabels = Record<string, string>;

/** The part of an integrations catalog item that names its accounts. */
export interface CatalogAccounts {
  id: string;
  connectedAccounts?: readonly {
    accountIndex: number;
    label?: string | null;
    accountLabel?: string | null;
  }[];
}

export function accountLabelsFromCatalog(catalog: readonly CatalogAccounts[]): AccountLabels {
  const labels: AccountLabels = {};
  for (const { id, connectedAccounts = [] } of catalog) {
    for (const account of connectedAccounts) {
      const label = account.label ?? account.accountLabel;
      if (label) labels[toDisplaySlug(id, account.accountIndex)] = label;
    }
  }
  return labels;
}
