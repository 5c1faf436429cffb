/*
 * Draws a small dot, coloured by its `className`, whose label is both its tooltip and its
 * accessible name.
 */
import { cn } from './cn';

export function StatusDot({ label, className }: { label: string; className: string }) {
  return (
    <span
      role="img"
      aria-label={label}
      title={label}
      className={cn('size-1.5 shrink-0 rounded-full', className)}
    />
  );
}

export const WaitingDot = () => <StatusDot label="Waiting for you" className="bg-info" />;
