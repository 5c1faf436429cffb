/*
 * Puts the given menu items behind an ellipsis button. The caller's props are spread after the
 * default alignment, so they can replace it as well as add handlers.
 */
import { Ellipsis } from 'lucide-react';
import type { ComponentProps } from 'react';
import { DropdownMenu, DropdownPanel, DropdownTrigger } from '../ui/dropdown-menu';
import { IconButton } from '../ui/icon-button';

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
