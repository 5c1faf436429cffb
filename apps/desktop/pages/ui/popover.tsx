import { Popover as Primitive } from 'radix-ui';
import type { ComponentProps, MouseEvent } from 'react';
import { cn } from './cn';

export const Popover = Primitive.Root;

function ignoreSecondPress(event: MouseEvent): void {
  if (event.detail > 1) event.preventDefault();
}

/** A double click opens the panel. Its second press would close it again, and take the focus from its field. */
export function PopoverTrigger({ onClick, ...props }: ComponentProps<typeof Primitive.Trigger>) {
  return (
    <Primitive.Trigger
      onMouseDown={ignoreSecondPress}
      onClick={(event) => {
        onClick?.(event);
        ignoreSecondPress(event);
      }}
      {...props}
    />
  );
}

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
