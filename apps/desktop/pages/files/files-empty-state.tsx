/*
 * Shows a text in a dashed box where a list would stand, announced to screen readers as an alert
 * for an error and as a status otherwise.
 */
import { cn } from '../ui/cn';

interface FilesEmptyStateProps {
  text: string;
  tone?: 'muted' | 'error';
  className?: string;
}

export function FilesEmptyState({ text, tone = 'muted', className }: FilesEmptyStateProps) {
  return (
    <p
      role={tone === 'error' ? 'alert' : 'status'}
      className={cn(
        'rounded-xl border border-dashed px-4 py-12 text-center',
        tone === 'error' ? 'text-destructive-text' : 'text-muted-foreground',
        className,
      )}
    >
      {text}
    </p>
  );
}
