/*
 * Shows the goal being pursued on one line, cut short if need be, with the full condition as its
 * tooltip. An output element is a live region, so the elapsed time has `aria-live` off, or a
 * screen reader could announce it at each change.
 */
import { Target } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';

interface GoalStatusChipProps {
  condition?: string | null;
  elapsedLabel?: string;
  actions?: ReactNode;
  variant?: 'card' | 'row';
}

export function GoalStatusChip({ condition, elapsedLabel, actions, variant = 'card' }: GoalStatusChipProps) {
  // Covers an empty string as well as null, so no chip appears without a condition to show.
  if (!condition) return null;
  return (
    <output
      data-current-goal
      title={condition}
      aria-label={`Pursuing goal: ${condition}`}
      className={cn(
        'flex w-full min-w-0 items-center gap-2 text-muted-foreground text-xs',
        variant === 'card' && 'min-h-10 rounded-[10px] bg-background/95 px-3 shadow-minimal backdrop-blur',
      )}
    >
      <Target className="size-3.5 shrink-0" />
      <span className="shrink-0 font-medium text-foreground">Pursuing goal</span>
      <span className="flex-1 truncate">{condition}</span>
      {elapsedLabel && (
        <span aria-live="off" className="shrink-0 tabular-nums">
          {elapsedLabel}
        </span>
      )}
      {actions}
    </output>
  );
}
