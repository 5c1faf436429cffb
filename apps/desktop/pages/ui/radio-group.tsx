/*
 * Styles the Radix radio group and its items. Radix handles the selection and the keyboard, and
 * the items take their look from the `data-state` it sets.
 */
import { RadioGroup as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

export function RadioGroup({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return <Primitive.Root data-slot="radio-group" className={cn('grid gap-2', className)} {...props} />;
}

/**
 * The `peer` class lets a sibling placed after the item, such as its label, be styled by the
 * item's state.
 */
export function RadioItem({ className, ...props }: ComponentProps<typeof Primitive.Item>) {
  return (
    <Primitive.Item
      data-slot="radio-item"
      className={cn(
        'focus-ring peer inline-flex size-4 shrink-0 items-center justify-center rounded-full border-[1.5px] border-foreground/35 ring-offset-background transition-colors focus-visible:ring-offset-2 disabled:cursor-not-allowed disabled:opacity-50 data-[state=checked]:border-foreground data-[state=checked]:bg-foreground',
        className,
      )}
      {...props}
    >
      <Primitive.Indicator className="size-1.5 rounded-full bg-background" />
    </Primitive.Item>
  );
}
