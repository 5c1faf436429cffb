/*
 * Renders the stages of an agent's goal: set, checked without success, or achieved. An achieved
 * goal gets a panel with a summary of the effort, and the other stages share a single line.
 */
import type { SystemEntry } from '@ostral/core/transcript/session-entry';
import { Target } from 'lucide-react';
import { useContext } from 'react';
import { formatElapsed } from '../../ui/loading-indicator';
import { StatusBadge } from '../../ui/status-badge';
import { SYSTEM_PANEL, SystemRow, type SystemRowProps } from './system-row';
import { TaskContractContext } from './task-contract-context';

/**
 * Missing and zero values drop out before joining, so no stray separator is left. One iteration,
 * no duration and 500 tokens give '1 iteration · 500 tokens'.
 */
function describeEffort({ iterations, durationMs, tokens }: SystemEntry<'goal_status'>): string {
  return [
    iterations && `${iterations} ${iterations === 1 ? 'iteration' : 'iterations'}`,
    durationMs && formatElapsed(durationMs),
    tokens && `${tokens.toLocaleString()} tokens`,
  ]
    .filter(Boolean)
    .join(' · ');
}

export function GoalStatusRow({ entry }: SystemRowProps<'goal_status'>) {
  const { uuid, subtype, goalKind, condition, reason } = entry;
  // The context names entries that would repeat a goal already shown; these render nothing.
  if (useContext(TaskContractContext).duplicateGoalSetUuids.has(uuid)) return null;
  if (goalKind === 'complete') {
    return (
      <SystemRow subtype={subtype} data-goal-kind={goalKind}>
        <div className={SYSTEM_PANEL}>
          <div className="flex flex-wrap items-center gap-2 text-xs">
            <span className="font-medium text-foreground">Goal achieved</span>
            <StatusBadge variant="success" size="sm">
              Complete
            </StatusBadge>
            {describeEffort(entry)}
          </div>
          <p className="wrap-break-word text-foreground/80">{reason || condition}</p>
        </div>
      </SystemRow>
    );
  }
  // Any kind other than 'set' reads as not met yet. A reason is shown only for a check that has
  // one; otherwise the condition stands in its place.
  return (
    <SystemRow subtype={subtype} data-goal-kind={goalKind} icon={<Target />}>
      <p className="wrap-break-word min-w-0">
        <span className="font-medium">{goalKind === 'set' ? 'Goal set' : 'Goal not met yet'}</span>:{' '}
        {(goalKind === 'check' && reason) || condition}
      </p>
    </SystemRow>
  );
}
