/*
 * Draws a centred placeholder for an area that has nothing to show. Each piece is a plain div that
 * merges the caller's `className` after its own classes and spreads the remaining props last.
 * `EmptyMessage` puts the pieces together, with icon, title and description in the header and the
 * actions below it.
 */
import type { ComponentProps, ReactNode } from 'react';
import { cn } from './cn';

type BlockProps = ComponentProps<'div'>;

/**
 * CSS takes a percentage padding from the width of the containing block, so `pb-[20%]` lifts the
 * content above the middle by more in a wide pane than in a narrow one.
 */
export function EmptyState({ className, ...props }: BlockProps) {
  return (
    <div
      data-slot="empty"
      className={cn(
        'flex min-w-0 flex-1 flex-col items-center justify-center-safe gap-3 text-balance rounded-lg p-6 pb-[20%] text-center',
        className,
      )}
      {...props}
    />
  );
}

export function EmptyStateHeader({ className, ...props }: BlockProps) {
  return <div className={cn('flex max-w-sm flex-col items-center gap-1', className)} {...props} />;
}

/**
 * Only the `icon` variant restyles SVGs, and one with a `size-` class of its own keeps that size.
 */
export function EmptyStateIcon({
  className,
  variant = 'default',
  ...props
}: BlockProps & { variant?: 'default' | 'icon' }) {
  return (
    <div
      data-variant={variant}
      className={cn(
        'mb-2 flex shrink-0 items-center justify-center',
        variant === 'icon' &&
          "text-muted-foreground [&_svg:not([class*='size-'])]:size-6 [&_svg]:stroke-[1.5]",
        className,
      )}
      {...props}
    />
  );
}

export function EmptyStateTitle({ className, ...props }: BlockProps) {
  return <div className={cn('font-medium text-sm tracking-tight', className)} {...props} />;
}

export function EmptyStateDescription({ className, ...props }: BlockProps) {
  return (
    <div
      className={cn(
        'text-muted-foreground text-xs leading-normal [&_a:hover]:text-primary [&_a]:underline [&_a]:underline-offset-4',
        className,
      )}
      {...props}
    />
  );
}

export function EmptyStateContent({ className, ...props }: BlockProps) {
  return (
    <div
      className={cn('mt-1 flex w-full max-w-sm items-center justify-center gap-2 text-sm', className)}
      {...props}
    />
  );
}

/**
 * The div's own `title` is a string attribute, so it is omitted to let `title` be any node here.
 */
interface EmptyMessageProps extends Omit<BlockProps, 'title'> {
  icon?: ReactNode;
  title: ReactNode;
  description?: ReactNode;
}

/** The usual arrangement of the pieces above. Its children are the actions. */
export function EmptyMessage({ icon, title, description, children, ...props }: EmptyMessageProps) {
  // A part that is null, false or an empty string drops its wrapper too, so no gap or margin stays
  // behind for it.
  return (
    <EmptyState {...props}>
      <EmptyStateHeader>
        {icon && <EmptyStateIcon variant="icon">{icon}</EmptyStateIcon>}
        <EmptyStateTitle>{title}</EmptyStateTitle>
        {description && <EmptyStateDescription>{description}</EmptyStateDescription>}
      </EmptyStateHeader>
      {children && <EmptyStateContent>{children}</EmptyStateContent>}
    </EmptyState>
  );
}
