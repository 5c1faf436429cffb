/*
 * Renders a small rounded label, with an optional icon before its text, in one of a fixed set of
 * colours.
 */
import type { ComponentProps, ReactNode } from 'react';
import { cn } from './cn';

const PILL_COLORS = {
  default: { classes: 'bg-foreground/4 text-foreground/80', shadowColor: 'var(--foreground-60)' },
  accent: { classes: 'bg-accent/12 text-foreground', shadowColor: 'var(--accent)' },
  success: { classes: 'bg-success/10 text-success-text', shadowColor: 'var(--success)' },
  warning: { classes: 'bg-info/10 text-info-text', shadowColor: 'var(--info)' },
  destructive: { classes: 'bg-destructive/8 text-destructive-text', shadowColor: 'var(--destructive)' },
};

/**
 * Taken from the table's keys, so a new entry there is at once a valid `color`.
 */
export type PillColor = keyof typeof PILL_COLORS;

interface ColorPillProps extends ComponentProps<'span'> {
  color?: PillColor;
  icon?: ReactNode;
}

export function ColorPill({ color = 'default', icon, className, style, children, ...props }: ColorPillProps) {
  // The text and background come as classes, but the shadow's colour travels as the CSS variable
  // `--shadow-color`. The caller's `style` is spread after it and can replace it, just as
  // `className` wins over the colour classes.
  const { classes, shadowColor } = PILL_COLORS[color];
  return (
    <span
      className={cn(
        'inline-flex h-5 shrink-0 items-center gap-1 whitespace-nowrap rounded-full px-2 font-medium text-2xs shadow-tinted [&_svg]:size-3',
        classes,
        className,
      )}
      style={{ '--shadow-color': shadowColor, ...style }}
      {...props}
    >
      {icon}
      {children}
    </span>
  );
}
