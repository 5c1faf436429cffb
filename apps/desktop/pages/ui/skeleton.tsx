/*
 * Draws a pulsing bar in place of content that is loading, hidden from screen readers.
 */
import type { ComponentProps } from 'react';
import { cn } from './cn';

export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return (
    <div
      aria-hidden
      data-slot="skeleton"
      className={cn('h-4 animate-pulse rounded-md bg-foreground/7', className)}
      {...props}
    />
  );
}
