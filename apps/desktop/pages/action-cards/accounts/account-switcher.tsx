import type { AccountSlug, CardParams } from '@ostral/action-cards-core/action-card';
import { invalidateResource } from '../../stores/data/data-store';
import { cn } from '../../ui/cn';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/select';
import { type AccountSwitch, cardDrafts, getCardDraft, useCardDraft } from '../draft-store';
import { FieldRow } from '../frame/field-row';
import type { ActionCardRenderProps } from '../render-props';
import { useAccountOptions } from './account-options';

/** The account that a mail leaves from. Where the app has only one, a folded header does without it. */
export function AccountSwitcher({
  host: { card, onChangeAccount },
  accountSlug,
  draft,
  isFolded,
}: {
  host: ActionCardRenderProps;
  accountSlug: AccountSlug;
  draft: CardParams;
  isFolded: boolean;
}) {
  const options = useAccountOptions(accountSlug);
  const { accountSwitch } = useCardDraft(card.id);

  async function switchTo(to: AccountSlug): Promise<void> {
    const started: AccountSwitch = { to };
    cardDrafts.setAccountSwitch(card.id, started);
    if (await onChangeAccount(to, draft)) await invalidateResource('actionCards');
    // The user may have picked yet another account meanwhile.
    if (getCardDraft(card.id).accountSwitch === started) cardDrafts.setAccountSwitch(card.id, null);
  }

  const [only] = options;
  if (only && options.length === 1) {
    return isFolded ? null : (
      <FieldRow label="From">
        <span className={cn('truncate', only.disconnected && 'text-muted-foreground')}>{only.label}</span>
      </FieldRow>
    );
  }
  return (
    <FieldRow label="From">
      <Select value={accountSwitch?.to ?? accountSlug} onValueChange={switchTo}>
        <SelectTrigger
          aria-label="From"
          className="-ml-2 h-7 w-auto min-w-0 border-transparent bg-transparent px-2 shadow-none"
        >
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
    </FieldRow>
  );
}
