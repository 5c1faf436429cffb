import type { AccountSlug } from '@ostral/action-cards-core/action-card';
import { readDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import { useIntegrations } from '../../stores/data/data-hooks';

/** The accounts of the card's app. The card's own is among them even when it has been removed. */
export function useAccountOptions(accountSlug: AccountSlug) {
  const { slug } = readDisplaySlug(accountSlug);
  const accounts = useIntegrations().data.find(({ id }) => id === slug)?.connectedAccounts ?? [];
  const options = accounts.map(({ accountIndex, label, accountLabel, selfIdentifiers, state }) => ({
    value: toDisplaySlug(slug, accountIndex),
    label: label ?? accountLabel ?? selfIdentifiers?.[0] ?? `Account ${accountIndex + 1}`,
    disconnected: state === 'auth_required' || state === 'pending',
  }));
  return options.some(({ value }) => value === accountSlug)
    ? options
    : [{ value: accountSlug, label: accountSlug, disconnected: true }, ...options];
}
