/*
 * Styles the Radix switch, which sets `data-state` on track and thumb for the colours and the
 * movement.
 */
import { Switch as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

/**
 * The sizes depend on each other: with a 16px root the track is 32px wide, or 30px inside its
 * borders, and the thumb moves 16 − 2 = 14px, so its far edge ends at 14 + 16 = 30.
 */
export function Switch({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="switch"
      className={cn(
        'focus-ring peer inline-flex h-[1.15rem] w-8 shrink-0 items-center rounded-full border border-transparent bg-foreground/18 ring-offset-background transition-colors focus-visible:ring-offset-2 disabled:cursor-not-allowed disabled:opacity-50 data-[state=checked]:bg-foreground',
        className,
      )}
      {...props}
    >
      <Primitive.Thumb
        data-slot="switch-thumb"
        className="pointer-events-none block size-4 rounded-full bg-background shadow-xs transition-transform data-[state=checked]:translate-x-[calc(100%-2px)] dark:data-[state=unchecked]:bg-foreground/85"
      />
    </Primitive.Root>
  );
}
