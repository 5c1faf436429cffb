/*
 * Draws a row of joined segments of which one is chosen. Each segment is a real radio input laid
 * invisibly over its label, so the browser supplies the keyboard handling. The caller owns the
 * value: a click only reports the new one, and the highlight moves when it comes back as `value`.
 */
import { type ReactNode, useId } from 'react';
import { cn } from './cn';

interface SegmentedControlProps<Value extends string> {
  value: Value;
  onValueChange: (value: Value) => void;
  /**
   * The values must differ from each other, as they serve as React keys and as part of the input
   * ids.
   */
  options: readonly { value: Value; label: ReactNode; icon?: ReactNode }[];
  size?: 'sm' | 'md';
  className?: string;
  'aria-label'?: string;
}

export function SegmentedControl<Value extends string>({
  value,
  onValueChange,
  options,
  size = 'md',
  className,
  'aria-label': ariaLabel,
}: SegmentedControlProps<Value>) {
  // As the shared `name` it makes the inputs one group. With a fixed name, two controls on a page
  // could uncheck each other's inputs.
  const id = useId();
  // The input has to stay before the span, because `peer-*` classes reach only later siblings.
  return (
    <div
      role="radiogroup"
      aria-label={ariaLabel}
      className={cn('inline-flex gap-0.5 rounded-lg bg-muted p-0.5', className)}
    >
      {options.map((option) => (
        <label key={option.value} className="relative flex-auto">
          <input
            type="radio"
            id={`${id}-${option.value}`}
            name={id}
            value={option.value}
            checked={option.value === value}
            onChange={() => onValueChange(option.value)}
            className="peer absolute inset-0 size-full appearance-none opacity-0"
          />
          <span
            className={cn(
              'flex select-none items-center justify-center gap-1.5 whitespace-nowrap rounded-md font-medium transition-colors peer-focus-visible:ring-1 peer-focus-visible:ring-ring [&_svg]:size-3.5',
              size === 'sm' ? 'h-6 px-2 text-xs' : 'h-7 px-3 text-sm',
              option.value === value
                ? 'bg-card text-foreground shadow-minimal dark:bg-foreground/10'
                : 'text-muted-foreground peer-hover:bg-foreground/4 peer-hover:text-foreground',
            )}
          >
            {option.icon}
            {option.label}
          </span>
        </label>
      ))}
    </div>
  );
}
