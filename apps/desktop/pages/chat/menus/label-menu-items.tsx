/*
 * Lists the labels as menu items, with the current one tinted and ticked, and answers the choice
 * through a callback.
 */
import type { LabelConfig } from '@ostral/core/labels/label-config';
import { Check, Tag } from 'lucide-react';
import { getNamedIcon } from '../../ui/icons/named-icons';
import { useMenuPrimitives } from '../../ui/menu-primitives';

interface LabelMenuItemsProps {
  labels: readonly LabelConfig[];
  currentLabel?: string | null;
  /** Choosing the current label answers null, which removes it. */
  onSelect: (labelId: string | null) => void;
}

export function LabelMenuItems({ labels, currentLabel, onSelect }: LabelMenuItemsProps) {
  // The item comes from the surrounding menu, so the same list fits a drop-down and a context
  // menu.
  const { MenuItem } = useMenuPrimitives();
  return labels.map(({ id, name, icon }) => {
    // Tag stands in where the label's icon gives none.
    const Icon = getNamedIcon(icon, Tag);
    // With no current label, null or undefined, no id matches and each choice sets a label.
    const isCurrent = id === currentLabel;
    return (
      <MenuItem
        key={id}
        className={isCurrent ? 'bg-foreground/5' : undefined}
        onClick={() => onSelect(isCurrent ? null : id)}
      >
        <Icon />
        <span className="flex-1 truncate">{name}</span>
        {isCurrent && <Check aria-label="Current label" />}
      </MenuItem>
    );
  });
}
