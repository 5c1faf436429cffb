import type { AccountSlug } from '@ostral/action-cards-core/action-card';
import { FieldRow } from '../frame/field-row';
import { useAccountOptions } from './account-options';

/** Names the account that a card goes through, where the app has several. */
export function SendingAccount({ accountSlug }: { accountSlug: AccountSlug }) {
  const options = useAccountOptions(accountSlug);
  if (options.length < 2) return null;
  return (
    <FieldRow label="From">
      <span className="wrap-anywhere min-w-0 py-1.5">
        {options.find(({ value }) => value === accountSlug)?.label}
      </span>
    </FieldRow>
  );
}
