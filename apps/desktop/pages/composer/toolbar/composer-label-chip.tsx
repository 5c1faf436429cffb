/*
 * Shows the session's chosen label as a chip with its icon and a shortened name, and offers to
 * remove it when the caller allows that.
 */
import type { LabelConfig } from '@ostral/core/labels/label-config';
import { Tag, X } from 'lucide-react';
import { IconButton } from '../../ui/icon-button';
import { getNamedIcon } from '../../ui/icons/named-icons';

/**
 * Leaving out onRemove makes the chip read-only, because the cross is then not drawn at all.
 */
export function ComposerLabelChip({ label, onRemove }: { label: LabelConfig; onRemove?: () => void }) {
  // Held in a capitalised name, since JSX would take a lowercase one for an HTML tag.
  const Icon = getNamedIcon(label.icon, Tag);
  return (
    <span className="inline-flex h-7 min-w-0 items-center gap-1.5 rounded-md bg-foreground/5 px-2 text-sm">
      <Icon className="size-3.5 shrink-0 text-muted-foreground" />
      <span className="max-w-25 truncate">{label.name}</span>
      {onRemove && (
        <IconButton label="Remove label" className="-mr-1 size-4.5" onClick={onRemove}>
          <X className="size-3" />
        </IconButton>
      )}
    </span>
  );
}
