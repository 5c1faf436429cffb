/*
 * Renders a tinted box with an optional icon before its content; the icon keeps its size, while
 * the content may become narrower than its longest word.
 */
import type { ComponentProps, ReactNode } from 'react';
import { cn } from './cn';

/**
 * A flush strip gets these border colours too but shows no border, since only the rounded shape
 * sets a border width.
 */
const VARIANTS = {
  default: 'border-border bg-foreground/3',
  warning: 'border-info/25 bg-info/7 text-info-text',
  success: 'border-success/25 bg-success/7 text-success-text',
  error: 'border-destructive/25 bg-destructive/6 text-destructive-text',
};

interface InfoBoxProps extends ComponentProps<'div'> {
  variant?: keyof typeof VARIANTS;
  /** A flush strip, for use as a row of a card. */
  inline?: boolean;
  icon?: ReactNode;
}

export function InfoBox({ variant = 'default', inline, icon, className, children, ...props }: InfoBoxProps) {
  return (
    <div
      className={cn(
        'flex gap-2.5 py-2.5 text-sm',
        inline ? 'px-4' : 'rounded-lg border px-3',
        VARIANTS[variant],
        className,
      )}
      {...props}
    >
      {icon && <span className="mt-0.5 shrink-0 opacity-75 [&_svg]:size-4">{icon}</span>}
      <div className="min-w-0 flex-1">{children}</div>
    </div>
  );
}
