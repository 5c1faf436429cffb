/*
 * Wraps the Radix scroll area in a styled pane with a vertical bar. Extra props go to the root,
 * but the element that scrolls is the viewport inside it.
 */
import { ScrollArea } from 'radix-ui';
import type { ComponentProps, Ref } from 'react';
import { cn } from './cn';

interface ScrollPaneProps extends ComponentProps<typeof ScrollArea.Root> {
  /**
   * Gives access to the scrolling element, for reading or setting its scroll position.
   */
  viewportRef?: Ref<HTMLDivElement>;
  /** Makes content wrap and truncate at the pane's width instead of widening it. */
  containedWidth?: boolean;
  /** For content that may hold no control, and so could not be scrolled from the keyboard. */
  focusable?: boolean;
}

export function ScrollPane({
  className,
  children,
  viewportRef,
  containedWidth,
  focusable,
  ...props
}: ScrollPaneProps) {
  // Radix puts the children in a wrapper laid out as a table, which grows with its content. Its
  // styles are inline, so the classes for `containedWidth` need `!` to override them.
  return (
    <ScrollArea.Root
      data-slot="scroll-area"
      className={cn('relative min-h-0 overflow-hidden', className)}
      {...props}
    >
      <ScrollArea.Viewport
        ref={viewportRef}
        tabIndex={focusable ? 0 : undefined}
        className={cn(
          'size-full max-h-[inherit] rounded-[inherit]',
          focusable && 'focus-ring ring-inset',
          containedWidth && '*:block! *:w-full *:min-w-0!',
        )}
      >
        {children}
      </ScrollArea.Viewport>
      <ScrollPaneBar />
      <ScrollArea.Corner />
    </ScrollArea.Root>
  );
}

export function ScrollPaneBar({
  className,
  orientation = 'vertical',
  ...props
}: ComponentProps<typeof ScrollArea.Scrollbar>) {
  // Has to be rendered inside a `ScrollArea.Root`, whose context it reads. Only the thickness is
  // set here, as Radix sizes the thumb along the bar.
  return (
    <ScrollArea.Scrollbar
      data-slot="scroll-bar"
      orientation={orientation}
      className={cn(
        'z-sticky flex touch-none select-none p-0.5',
        orientation === 'vertical' ? 'w-2.5' : 'h-2.5 flex-col',
        className,
      )}
      {...props}
    >
      <ScrollArea.Thumb className="flex-1 rounded-full bg-foreground/20 transition-colors hover:bg-foreground/35" />
    </ScrollArea.Scrollbar>
  );
}
