import type { AccountSlug, ActionCard } from '@ostral/action-cards-core/action-card';
import { readDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import { textOf } from '@ostral/core/json/loose-values';
import { useFreshIntegrations } from '../../stores/data/data-hooks';

/** The accounts of the card's app. The card's own is among them even when it has been removed. */
export function useAccountOptions(accountSlug: AccountSlug) {
  const { slug } = readDisplaySlug(accountSlug);
  const accounts = useFreshIntegrations().data.find(({ id }) => id === slug)?.connectedAccounts ?? [];
  const names = accounts.map(
    ({ accountIndex, label, accountLabel, selfIdentifiers }) =>
      label ??
      accountLabel ??
      selfIdentifiers?.[0] ??
      // Of a single one, this would say nothing.
      (accounts.length > 1 ? `Account ${accountIndex + 1}` : ''),
  );
  const options = accounts.map(({ accountIndex, state, selfIdentifiers = [] }, index) => {
    const name = names[index] ?? '';
    // Somebody can be in two workspaces with one address.
    const isShared = names.indexOf(name) !== names.lastIndexOf(name);
    return {
      value: toDisplaySlug(slug, accountIndex),
      label: isShared ? `${name} (account ${accountIndex + 1})` : name,
      addresses: selfIdentifiers,
      disconnected: state === 'auth_required' || state === 'pending',
    };
  });
  return options.some(({ value }) => value === accountSlug)
    ? options
    : [
        {
          value: accountSlug,
          label: options.length > 0 ? accountSlug : '',
          addresses: [],
          disconnected: true,
        },
        ...options,
      ];
}

/** What to warn of before a mail leaves from another mailbox than it was drafted for, where that has taken its place. */
export function useReplacedMailbox({ accountSlug, params }: ActionCard) {
  const account = useAccountOptions(accountSlug ?? '').find(({ value }) => value === accountSlug);
  const mailbox = textOf(params.mailbox);
  const addresses = account?.addresses ?? [];
  const isOwn = addresses.some((own) => own.toLowerCase() === mailbox.toLowerCase());
  if (!mailbox || addresses.length === 0 || isOwn) return undefined;
  return `This was drafted to go from ${mailbox}, and goes from ${account?.label} now.`;
}
