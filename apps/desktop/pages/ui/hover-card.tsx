/*
 * Wraps the Radix hover card with this app's delays and panel styling.
 */
import { HoverCard as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

export const HoverCardTrigger = Primitive.Trigger;

export function HoverCard(props: ComponentProps<typeof Primitive.Root>) {
  // The props come after the delays, so a caller can override either.
  return <Primitive.Root openDelay={300} closeDelay={120} {...props} />;
}

export function HoverCardPanel({
  className,
  sideOffset = 6,
  ...props
}: ComponentProps<typeof Primitive.Content>) {
  // The portal takes the panel out of its parents' overflow, and the collision padding keeps it 12
  // pixels from the window's edge.
  return (
    <Primitive.Portal>
      <Primitive.Content
        data-slot="hover-card-content"
        sideOffset={sideOffset}
        collisionPadding={12}
        className={cn('popover-styled pop pop-from-trigger z-dropdown w-72 p-3', className)}
        {...props}
      />
    </Primitive.Portal>
  );
}
