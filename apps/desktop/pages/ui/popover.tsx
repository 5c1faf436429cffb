import { Popover as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

export const Popover = Primitive.Root;
export const PopoverTrigger = Primitive.Trigger;

/** For a panel whose content scrolls by itself: it gives way where the window has no room for all of it. */
export const FITS_WINDOW = 'flex max-h-(--radix-popover-content-available-height) flex-col';

export function PopoverPanel({
  className,
  align = 'center',
  sideOffset = 4,
  collisionPadding = 20,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="popover-content"
        align={align}
        sideOffset={sideOffset}
        collisionPadding={collisionPadding}
        className={cn('popover-styled pop pop-from-trigger z-dropdown w-72 p-3', className)}
        // An open dialog swallows wheel events from outside itself, which includes this portal.
        onWheel={(event) => event.stopPropagation()}
        {...props}
      />
    </Primitive.Portal>
  );
}
