import type { AccountSlug } from '@ostral/action-cards-core/action-card';
import { FieldRow } from '../frame/field-row';
import { useAccountOptions } from './account-options';

/** Names the account that a card goes through, as far as that is known. */
export function SendingAccount({ accountSlug }: { accountSlug: AccountSlug }) {
  const account = useAccountOptions(accountSlug).find(({ value }) => value === accountSlug);
  if (!account?.label) return null;
  return (
    <FieldRow label="From">
      <span className="wrap-anywhere min-w-0 py-1.5">{account.label}</span>
    </FieldRow>
  );
}
