/*
 * Shows the account that an email card sends from and lets the user pick another one of the same
 * app. A pick is first noted in the shared card draft as pending, then handed to the host together
 * with the current draft. The select shows the pending account meanwhile, and goes back to the
 * card's own when the host answers no. With a single option there is nothing to choose, so it is
 * drawn as plain text.
 */
import type { AccountSlug, CardParams } from '@ostral/action-cards-core/action-card';
import { readDisplaySlug, toDisplaySlug } from '@ostral/core/integrations/display-slug';
import type { IntegrationListItem } from '@ostral/core/integrations/integration';
import { useIntegrations } from '../../stores/data/data-hooks';
import { cn } from '../../ui/cn';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/select';
import { cardDrafts, getCardDraft, useCardDraft } from '../draft-store';
import type { ActionCardRenderProps } from '../render-props';

/** The accounts of the card's app. The card's own is among them even when it has been removed. */
function accountOptions(integrations: readonly IntegrationListItem[], accountSlug: AccountSlug) {
  const { slug } = readDisplaySlug(accountSlug);
  // An app that isn't in the list has no accounts here, so the card's own slug becomes the only
  // option, marked as disconnected.
  const accounts = integrations.find(({ id }) => id === slug)?.connectedAccounts ?? [];
  // Without any name of its own, an account is numbered from one: accountIndex 0 reads "Account
  // 1".
  const options = accounts.map(({ accountIndex, label, accountLabel, selfIdentifiers, state }) => ({
    value: toDisplaySlug(slug, accountIndex),
    label: label ?? accountLabel ?? selfIdentifiers?.[0] ?? `Account ${accountIndex + 1}`,
    disconnected: state === 'auth_required' || state === 'pending',
  }));
  return options.some(({ value }) => value === accountSlug)
    ? options
    : [{ value: accountSlug, label: accountSlug, disconnected: true }, ...options];
}

export function AccountSwitcher({
  host: { card, onChangeAccount },
  accountSlug,
  draft,
}: {
  host: ActionCardRenderProps;
  accountSlug: AccountSlug;
  draft: CardParams;
}) {
  const options = accountOptions(useIntegrations().data, accountSlug);
  const { pendingAccount } = useCardDraft(card.id);

  async function switchTo(to: AccountSlug): Promise<void> {
    // Noted before the wait, so that the select shows the pick at once.
    cardDrafts.setPendingAccount(card.id, { from: accountSlug, to });
    // After a yes the pending entry stays as it is; only a no goes on to take it back.
    if (await onChangeAccount(to, draft)) return;
    // The user may have picked yet another account meanwhile.
    if (getCardDraft(card.id).pendingAccount?.to === to) cardDrafts.setPendingAccount(card.id, null);
  }

  const [only] = options;
  if (only && options.length === 1)
    return <span className={cn('truncate', only.disconnected && 'text-muted-foreground')}>{only.label}</span>;
  return (
    <Select value={pendingAccount?.to ?? accountSlug} onValueChange={switchTo}>
      <SelectTrigger aria-label="From" className="-ml-2 h-7 w-auto min-w-0 bg-transparent px-2 shadow-none">
        <SelectValue />
      </SelectTrigger>
      <SelectContent>
        {options.map(({ value, label, disconnected }) => (
          <SelectItem key={value} value={value} disabled={disconnected}>
            {disconnected ? `${label} (disconnected)` : label}
          </SelectItem>
        ))}
      </SelectContent>
    </Select>
  );
}
