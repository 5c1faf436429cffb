/*
 * Draws an `EmptyMessage` with a warning icon, announced to screen readers through `role="alert"`,
 * and adds a retry button only when `onRetry` is given.
 */
import { CircleAlert, RotateCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button } from './button';
import { EmptyMessage } from './empty-state';

interface ErrorStateProps {
  title: ReactNode;
  description?: ReactNode;
  onRetry?: () => void;
  retryLabel?: string;
  className?: string;
}

/** Stands in for an area whose content could not be loaded or drawn. */
export function ErrorState({ onRetry, retryLabel = 'Retry', ...props }: ErrorStateProps) {
  // `onRetry` is called without arguments, so the click event never reaches it.
  return (
    <EmptyMessage role="alert" icon={<CircleAlert />} {...props}>
      {onRetry && (
        <Button variant="outline" size="sm" onClick={() => onRetry()}>
          <RotateCw className="size-3.5" />
          {retryLabel}
        </Button>
      )}
    </EmptyMessage>
  );
}
