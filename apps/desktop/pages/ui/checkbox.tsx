/*
 * Wraps the Radix checkbox in the app's look, with a dash for the indeterminate state and a tick
 * for checked.
 */
import { Check, Minus } from 'lucide-react';
import { Checkbox as Primitive } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

/**
 * The icon is chosen from the `checked` prop, not from Radix's internal state, so the dash needs a
 * caller that passes `checked`. When unchecked, the indicator renders nothing.
 */
export function Checkbox({ className, ...props }: ComponentProps<typeof Primitive.Root>) {
  return (
    <Primitive.Root
      data-slot="checkbox"
      className={cn(
        'focus-ring peer inline-flex size-4 shrink-0 items-center justify-center rounded-[5px] bg-foreground text-background ring-offset-background transition-colors focus-visible:ring-offset-2 disabled:cursor-not-allowed disabled:opacity-50 data-[state=unchecked]:border-[1.5px] data-[state=unchecked]:border-foreground/35 data-[state=unchecked]:bg-transparent',
        className,
      )}
      {...props}
    >
      <Primitive.Indicator>
        {props.checked === 'indeterminate' ? (
          <Minus className="size-3 stroke-3" />
        ) : (
          <Check className="size-3 stroke-3" />
        )}
      </Primitive.Indicator>
    </Primitive.Root>
  );
}
