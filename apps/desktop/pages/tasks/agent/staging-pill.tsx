/*
 * Shows a request to the agent as a pill at the right of the window, with moving dots while the
 * agent thinks and the error text in any other status.
 */
import { Sparkles, X } from 'lucide-react';
import { AnimatedDots, useDotsTick } from '../../heartbeat/bubble/bubble-indicators';
import { IconButton } from '../../ui/icon-button';
import type { TaskStaging } from '../staging/task-staging-store';

interface StagingPillProps {
  staging: TaskStaging;
  /** A CSS length from the top of the window. */
  anchor: string;
  /**
   * The same button stops the wait and dismisses an error.
   */
  onCancel: () => void;
}

/** A typed request while it is being answered, or after it failed. */
export function StagingPill({
  staging: { suggestion, status, errorMessage },
  anchor,
  onCancel,
}: StagingPillProps) {
  // The hook is called in every status, as React requires, and is told to tick only while
  // thinking.
  const tick = useDotsTick(status === 'thinking');
  // `top` places the upper edge, so the shift by half the height centres the pill on the anchor.
  return (
    <div
      role="status"
      className="fixed right-20 z-panel flex -translate-y-1/2 animate-fade-in items-center gap-2 rounded-2xl bg-popover-solid py-1 pr-1 pl-3 shadow-medium"
      style={{ top: anchor }}
    >
      <Sparkles className="size-3.5 shrink-0 text-muted-foreground" />
      <span className="max-w-50 truncate">{suggestion.title}</span>
      {status === 'thinking' ? (
        <AnimatedDots tick={tick} />
      ) : (
        <span className="max-w-60 text-destructive-text text-xs">{errorMessage}</span>
      )}
      <IconButton size="sm" label="Cancel" className="rounded-full" onClick={onCancel}>
        <X />
      </IconButton>
    </div>
  );
}
