import { Ellipsis, Trash2 } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import { DropdownMenu, DropdownPanel, DropdownTrigger } from '../ui/dropdown-menu';
import { IconButton } from '../ui/icon-button';
import { useMenuPrimitives } from '../ui/menu-primitives';

/** Has to be chosen twice. Closing its menu unmounts it, and so disarms it. */
export function TwoStepDeleteItem({ onDelete }: { onDelete: () => void }) {
  const { MenuItem, Separator } = useMenuPrimitives();
  const [armed, setArmed] = useState(false);
  return (
    <>
      <Separator />
      <MenuItem
        variant="destructive"
        onSelect={(event) => {
          if (armed) return onDelete();
          event.preventDefault();
          setArmed(true);
        }}
      >
        <Trash2 />
        {armed ? 'Confirm delete?' : 'Delete'}
      </MenuItem>
    </>
  );
}

export function MemoryDropdown(panel: ComponentProps<typeof DropdownPanel>) {
  return (
    <DropdownMenu>
      <DropdownTrigger asChild>
        <IconButton label="Memory options" tooltip={null}>
          <Ellipsis />
        </IconButton>
      </DropdownTrigger>
      <DropdownPanel align="end" {...panel} />
    </DropdownMenu>
  );
}
