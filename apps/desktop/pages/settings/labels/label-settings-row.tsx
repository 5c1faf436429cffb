/*
 * Draws one label as a row with a grip, an icon picker and buttons to rename and delete it. The
 * row stores nothing about the label: each change goes to the parent through a callback, and the
 * new name or icon comes back as a prop.
 */
import type { LabelConfig } from '@ostral/core/labels/label-config';
import { GripVertical, Pencil, Tag, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { noDrag } from '../../ui/drag-sensors';
import { IconButton } from '../../ui/icon-button';
import { IconPickerPanel } from '../../ui/icons/icon-picker';
import { NamedIcon } from '../../ui/icons/named-icon';
import { Popover, PopoverTrigger } from '../../ui/popover';

interface LabelSettingsRowProps {
  label: LabelConfig;
  onIconChange: (icon: string) => void;
  onRename: () => void;
  onDelete: () => void;
}

/**
 * The buttons carry noDrag while the grip and the name do not, so a control added to the row needs
 * it too. Text selection is off, so that dragging does not mark the name.
 */
export function LabelSettingsRow({
  label: { name, icon },
  onIconChange,
  onRename,
  onDelete,
}: LabelSettingsRowProps) {
  // Each row has its own flag, so opening one picker leaves the others alone.
  const [isPicking, setPicking] = useState(false);
  return (
    <div className="flex h-10 select-none items-center gap-1.5 px-2">
      <GripVertical className="size-4 shrink-0 cursor-grab text-muted-foreground/60" />
      <Popover open={isPicking} onOpenChange={setPicking}>
        <PopoverTrigger asChild>
          <IconButton {...noDrag} label={`Change icon for ${name}`}>
            <NamedIcon name={icon} fallback={Tag} />
          </IconButton>
        </PopoverTrigger>
        <IconPickerPanel
          selected={icon}
          onSelect={(picked) => {
            // The picker closes at once and does not wait for the parent to save the icon.
            setPicking(false);
            onIconChange(picked);
          }}
        />
      </Popover>
      <span className="flex-1 truncate font-medium text-sm">{name}</span>
      <IconButton {...noDrag} label={`Rename ${name}`} onClick={onRename}>
        <Pencil className="size-3.5" />
      </IconButton>
      <IconButton
        {...noDrag}
        label={`Delete ${name}`}
        className="hover:text-destructive-text"
        onClick={onDelete}
      >
        <Trash2 className="size-3.5" />
      </IconButton>
    </div>
  );
}
