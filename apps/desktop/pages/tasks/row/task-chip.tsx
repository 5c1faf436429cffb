/*
 * Holds the common look of a task's chips and the button that wears it.
 */
import type { ComponentProps } from 'react';
import { cn } from '../../ui/cn';
import { rowControl } from './row-control';

export const CHIP =
  'inline-flex h-5.5 max-w-40 shrink-0 items-center gap-1 whitespace-nowrap rounded-md bg-foreground/4 px-1.5 text-muted-foreground text-xs [&>svg]:size-3 [&>svg]:shrink-0';

/** A fact about a task that can be pressed. */
export function TaskChip({ className, ...props }: ComponentProps<'button'>) {
  // Props are spread last, so a caller's value wins over `type` and rowControl. `className` is
  // taken out beforehand so that it adds to CHIP instead of replacing it.
  return (
    <button
      type="button"
      className={cn(CHIP, 'focus-ring relative transition-colors hover:bg-foreground/8', className)}
      {...rowControl}
      {...props}
    />
  );
}
