/*
 * Draws a memory file's icon, either plain or as a button that opens a picker. The choice goes up
 * through onChange, and the only state kept here is whether the picker is open.
 */
import { MEMORY_INDEX_FILE, type MemoryListEntry } from '@ostral/core/memory/memory-file';
import { useState } from 'react';
import { noDrag } from '../../ui/drag-sensors';
import { IconButton } from '../../ui/icon-button';
import { IconPickerPanel } from '../../ui/icons/icon-picker';
import { MemoryIcon } from '../../ui/icons/memory-icon';
import { Popover, PopoverTrigger } from '../../ui/popover';

/** A file's icon. Where the file allows, it is also the button that changes it. */
export function MemoryFileIcon({
  file,
  onChange,
}: {
  file: MemoryListEntry;
  onChange: (icon: string) => void;
}) {
  const [open, setOpen] = useState(false);
  const icon = <MemoryIcon isIndex={file.filename === MEMORY_INDEX_FILE} type={file.type} icon={file.icon} />;
  // This return has to stay below useState, because React needs the same hooks in each render even
  // when the capability changes.
  if (!file.capabilities.canChangeIcon) return icon;
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <IconButton
          label={`Change icon for ${file.name}`}
          tooltip={null}
          size="sm"
          className="z-local text-inherit"
          {...noDrag}
        >
          {icon}
        </IconButton>
      </PopoverTrigger>
      <IconPickerPanel
        selected={file.icon}
        onSelect={(name) => {
          // Closes without waiting for the change to be stored; the new icon shows once the file
          // prop brings it.
          setOpen(false);
          onChange(name);
        }}
      />
    </Popover>
  );
}
