import type { TaskBrowserActionRequest } from '@ostral/core/sessions/pending-user-action-request';
import { Globe } from 'lucide-react';
import { useState } from 'react';
import { BrowserWaitCard } from './browser-wait-card';
import { CollapsedChip } from './collapsed-chip';

interface BrowserActionChipProps {
  prompt: TaskBrowserActionRequest;
  onContinue: () => void;
  onOpenChrome?: () => void;
  defaultExpanded?: boolean;
  className?: string;
}

export function BrowserActionChip({
  prompt,
  defaultExpanded = false,
  className,
  ...handlers
}: BrowserActionChipProps) {
  const [isExpanded, setExpanded] = useState(defaultExpanded);
  return (
    <div data-stop-row-open data-attention-kind="task-browser-action" className={className}>
      {isExpanded ? (
        <BrowserWaitCard
          reason={prompt.reason}
          screenshot={prompt.screenshot}
          screenshotSize="compact"
          {...handlers}
        />
      ) : (
        <CollapsedChip
          icon={Globe}
          heading="Needs browser action"
          action="Open browser action"
          text={prompt.reason}
          onExpand={() => setExpanded(true)}
        />
      )}
    </div>
  );
}
