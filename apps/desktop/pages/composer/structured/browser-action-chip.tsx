/*
 * Shows a task's request for a step in the browser, first as a small chip and, once opened, as the
 * full card. The wrapper stays mounted through the change and so can hold the focus.
 */
import type { TaskBrowserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { Globe } from 'lucide-react';
import { useRef, useState } from 'react';
import { cn } from '../../ui/cn';
import { BrowserWaitCard } from './browser-wait-card';
import { CollapsedChip } from './collapsed-chip';

interface BrowserActionChipProps {
  prompt: TaskBrowserActionRequest;
  onContinue: () => void;
  onOpenChrome?: () => void;
  onRefuse: () => void;
  defaultExpanded?: boolean;
  className?: string;
}

/**
 * The handlers go to the card untouched, and so would any further prop that is not taken out here.
 */
export function BrowserActionChip({
  prompt,
  defaultExpanded = false,
  className,
  ...handlers
}: BrowserActionChipProps) {
  // The default counts for the first render only. Nothing here folds the card up again.
  const [isExpanded, setExpanded] = useState(defaultExpanded);
  // The wrapper takes focus from code alone, since its tabIndex of -1 keeps it out of the tab
  // order.
  const ref = useRef<HTMLDivElement>(null);

  function expand(): void {
    setExpanded(true);
    // The chip is about to go. Not "Done": a second Enter would confirm a step that was never taken.
    ref.current?.focus();
  }

  return (
    <div
      ref={ref}
      tabIndex={-1}
      data-stop-row-open
      data-attention-kind="task-browser-action"
      className={cn('outline-none', className)}
    >
      {isExpanded ? (
        <BrowserWaitCard
          reason={prompt.reason}
          screenshot={prompt.screenshot}
          screenshotSize="compact"
          refusal="Dismiss"
          {...handlers}
        />
      ) : (
        <CollapsedChip
          icon={Globe}
          heading="Needs browser action"
          action="Open browser action"
          text={prompt.reason}
          onExpand={expand}
        />
      )}
    </div>
  );
}
