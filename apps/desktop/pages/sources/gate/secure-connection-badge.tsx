/*
 * Draws a lock inside a shield as a single image with one accessible label. Both icons are sized
 * relative to the wrapper, so they scale together with it.
 */
import { Lock, Shield } from 'lucide-react';
import { cn } from '../../ui/cn';

export function SecureConnectionBadge({ className }: { className?: string }) {
  return (
    <span
      role="img"
      aria-label="Secure connection"
      title="Secure connection"
      className={cn('relative inline-grid size-8 shrink-0 place-items-center text-success-text', className)}
    >
      <Shield className="absolute size-full fill-success-10" strokeWidth={1.25} />
      <Lock className="relative size-1/3" strokeWidth={2.5} />
    </span>
  );
}
