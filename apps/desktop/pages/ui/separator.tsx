/*
 * Draws a one-pixel line, across by default or stretched to the height of its flex row when
 * vertical, and hides its role from screen readers.
 */
import { Separator as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

export function Separator({
  className,
  orientation = 'horizontal',
  ...props
}: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      decorative
      orientation={orientation}
      className={cn(
        'shrink-0 bg-border',
        orientation === 'horizontal' ? 'h-px' : 'w-px self-stretch',
        className,
      )}
      {...props}
    />
  );
}
