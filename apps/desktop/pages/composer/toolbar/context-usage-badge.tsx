/*
 * Shows how full the model's context is as a small badge, with the details in a tooltip. The
 * wording and figures come from the helpers in context-usage, and this code decides when to draw
 * them and how compaction looks. The diagnostic lines are computed in a child inside the tooltip
 * panel, apart from the badge.
 */
import { LoaderCircle } from 'lucide-react';
import { memo } from 'react';
import { cn } from '../../ui/cn';
import { Tooltip, TooltipPanel, TooltipTrigger } from '../../ui/tooltip';
import type { ContextStatus } from '../composer-props';
import { buildContextDiagnosticLines, describeContextUsage } from './context-usage';

/** A component of its own, so that the ages are those of the moment the tooltip opens. */
function DiagnosticLines({ debugDiagnostics }: Pick<ContextStatus, 'debugDiagnostics'>) {
  const lines = buildContextDiagnosticLines(debugDiagnostics);
  // Without this, an empty paragraph would still draw its top border and spacing.
  if (lines.length === 0) return null;
  return <p className="mt-1 whitespace-pre-line border-t pt-1 text-muted-foreground">{lines.join('\n')}</p>;
}

/**
 * The comparison is by reference, so a status changed in place would not redraw the badge; it
 * needs a new object.
 */
export const ContextUsageBadge = memo(function ContextUsageBadge({
  compactMode,
  contextStatus,
}: {
  compactMode?: boolean;
  contextStatus?: ContextStatus;
}) {
  const usage = contextStatus && describeContextUsage(contextStatus);
  // Nothing is drawn before the first usage report either, since the description is then
  // undefined.
  if (compactMode || !contextStatus || !usage) return null;
  // The visible text is short, so the aria-label adds the full summary. During compaction the
  // colours change and a spinner joins the text.
  return (
    <Tooltip>
      <TooltipTrigger
        type="button"
        aria-label={`Context: ${usage.text}, ${usage.summary}`}
        className={cn(
          'focus-ring inline-flex h-6 shrink-0 cursor-default select-none items-center gap-1 rounded-md px-1.5 text-xs tabular-nums',
          contextStatus.isCompacting
            ? 'bg-info/10 text-info-text'
            : 'text-muted-foreground hover:bg-foreground/5',
        )}
      >
        {contextStatus.isCompacting && <LoaderCircle className="size-3 animate-spin" />}
        {usage.text}
      </TooltipTrigger>
      <TooltipPanel side="top" className="max-w-90 text-left">
        <p>{usage.summary}</p>
        {usage.note && <p className="text-muted-foreground">{usage.note}</p>}
        <DiagnosticLines debugDiagnostics={contextStatus.debugDiagnostics} />
      </TooltipPanel>
    </Tooltip>
  );
});
