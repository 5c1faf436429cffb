/*
 * Renders a small inline label whose colours and text size come from one table of variants. The
 * props are derived from that table, so an entry added there becomes an accepted value without
 * another change.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import type { ComponentProps } from 'react';
import { cn } from './cn';

/**
 * A badge without a variant or size falls back to `default` and `md`. Icons inside it take one
 * size in both.
 */
const badgeVariants = cva(
  'inline-flex shrink-0 items-center gap-1 whitespace-nowrap rounded-[5px] px-1.5 py-px align-baseline font-medium [&_svg]:size-3',
  {
    variants: {
      variant: {
        default: 'bg-foreground/6 text-foreground/80',
        error: 'bg-destructive/10 text-destructive-text',
        success: 'bg-success/12 text-success-text',
        filename: 'bg-card text-foreground shadow-minimal',
        context: 'bg-foreground/6 text-muted-foreground',
        skill: 'bg-accent/15 text-foreground',
        source: 'bg-info/12 text-info-text',
        command: 'bg-muted font-mono font-normal',
      },
      size: { sm: 'text-xs', md: 'text-sm' },
    },
    defaultVariants: { variant: 'default', size: 'md' },
  },
);

export function StatusBadge({
  className,
  variant,
  size,
  ...props
}: ComponentProps<'span'> & VariantProps<typeof badgeVariants>) {
  return (
    <span data-slot="status-badge" className={cn(badgeVariants({ variant, size }), className)} {...props} />
  );
}
