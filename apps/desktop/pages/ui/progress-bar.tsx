/*
 * Draws a horizontal bar that fills from the left in proportion to a value from 0 to 100.
 */
import { Progress } from 'radix-ui';
import type { ComponentProps } from 'react';
import { cn } from './cn';

export function ProgressBar({ className, value, ...props }: ComponentProps<typeof Progress.Root>) {
  // Null, undefined and NaN count as 0, and 130 as 100. At 30 the full-width indicator is moved
  // left by 70%, which leaves 30% in view.
  const percent = Math.min(100, Math.max(0, value || 0));
  return (
    <Progress.Root
      data-slot="progress"
      value={percent}
      className={cn('h-2 w-full overflow-hidden rounded-full bg-foreground/10', className)}
      {...props}
    >
      <Progress.Indicator
        data-slot="progress-indicator"
        className="size-full rounded-full bg-foreground transition-transform duration-300"
        style={{ transform: `translateX(-${100 - percent}%)` }}
      />
    </Progress.Root>
  );
}
