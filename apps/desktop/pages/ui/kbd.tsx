/*
 * Styles keyboard keys, alone or in a row; inside a tooltip a key changes its colours to suit that
 * background, and an icon in it is made small unless it has a size class of its own.
 */
import type { ComponentProps } from 'react';
import { cn } from './cn';

export function Kbd({ className, ...props }: ComponentProps<'kbd'>) {
  return (
    <kbd
      data-slot="kbd"
      className={cn(
        "pointer-events-none inline-flex h-5 min-w-5 select-none items-center justify-center gap-1 rounded-sm bg-muted px-1 font-medium font-sans text-muted-foreground text-xs in-data-[slot=tooltip-content]:bg-foreground/12 in-data-[slot=tooltip-content]:text-foreground/80 [&_svg:not([class*='size-'])]:size-3",
        className,
      )}
      {...props}
    />
  );
}

export function KbdGroup({ className, ...props }: ComponentProps<'kbd'>) {
  return (
    <kbd data-slot="kbd-group" className={cn('inline-flex items-center gap-0.5', className)} {...props} />
  );
}
