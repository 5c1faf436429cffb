/*
 * Gives the dashboard cards their common frame, with a header row above the content.
 */
import type { ComponentProps, ReactNode } from 'react';
import { cn } from '../../ui/cn';

export const CARD_TITLE = 'min-w-0 truncate font-semibold text-base';

/**
 * Being `relative`, the section bounds the overlay that `ProjectCard` stretches over itself.
 */
export function SummaryCard({
  header,
  className,
  children,
  ...props
}: ComponentProps<'section'> & { header: ReactNode }) {
  return (
    <section
      className={cn('relative flex flex-col gap-2 rounded-xl bg-card p-3 shadow-minimal', className)}
      {...props}
    >
      <div className="flex min-h-7 items-center gap-2">{header}</div>
      {children}
    </section>
  );
}
