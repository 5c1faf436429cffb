/*
 * Renders the From row of a mail card and lets the user move the card to another account of the
 * same app. The account that is picked goes into the card's draft at once, so the row shows it
 * while the host still works on the change. After a successful change the action cards are
 * invalidated, and the draft's switch is cleared at the end.
 */
import type { AccountSlug, ActionCard } from '@ostral/action-cards-core/action-card';
import { derivedFieldsForKind } from '@ostral/action-cards-core/manifest';
import { textOf } from '@ostral/core/json/loose-values';
import { invalidateResource } from '../../stores/data/data-store';
import { cn } from '../../ui/cn';
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '../../ui/select';
import { type AccountSwitch, cardDrafts, getCardDraft, useCardDraft } from '../draft-store';
import { FieldRow } from '../frame/field-row';
import type { ActionCardRenderProps } from '../render-props';
import { useAccountOptions } from './account-options';

/** A mail that gets its sender's signature also bears their address, which may be another than the account's. */
function aliasOf({ kind, params }: ActionCard, accountLabel = ''): string | undefined {
  // Kinds whose derived fields lack a signature get an empty sender, and so no alias.
  const sender = derivedFieldsForKind(kind).includes('signature') ? textOf(params.sender).trim() : '';
  return sender.toLowerCase() === accountLabel.toLowerCase() ? undefined : sender || undefined;
}

/** The account that a mail leaves from. With only one connected, too, the user may think of another mailbox of theirs. */
export function AccountSwitcher({
  host: { card, onChangeAccount },
  accountSlug,
}: {
  host: ActionCardRenderProps;
  accountSlug: AccountSlug;
}) {
  const options = useAccountOptions(accountSlug);
  const { accountSwitch } = useCardDraft(card.id);

  async function switchTo(to: AccountSlug): Promise<void> {
    // The object itself marks this switch: a later pick of the same account makes another object,
    // which equal slugs could not tell apart.
    const started: AccountSwitch = { to };
    cardDrafts.setAccountSwitch(card.id, started);
    // The draft's switch is held until the invalidation is through, since the select falls back to
    // accountSlug without it.
    if (await onChangeAccount(to)) await invalidateResource('actionCards');
    // The user may have picked yet another account meanwhile.
    if (getCardDraft(card.id).accountSwitch === started) cardDrafts.setAccountSwitch(card.id, null);
  }

  const alias = aliasOf(card, options.find(({ value }) => value === accountSlug)?.label);
  // A switch of account drops it.
  const aliasNote = alias && !accountSwitch && (
    <span className="truncate text-muted-foreground">as {alias}</span>
  );
  // useAccountOptions puts the card's own account in when it is absent, so a sole option is the
  // card's own. Its label is empty when no name is known.
  const [only] = options;
  if (only && options.length === 1) {
    return !only.label && !alias ? null : (
      <FieldRow label="From">
        <span className={cn('truncate', only.disconnected && 'text-muted-foreground')}>{only.label}</span>
        {aliasNote}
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
      {aliasNote}
    </FieldRow>
  );
}
