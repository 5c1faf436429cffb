/*
 * Lists the checks made on a goal, the newest by itself until the user asks for the earlier ones.
 * Updates are expected oldest first, because the last in the array is the one shown. Each item
 * keeps its own choice between a short and a full reason, so opening one leaves the others as they
 * are.
 */
import { Check, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { CompactMarkdown } from '../../rich-content/markdown/markdown-renderer';
import type { GoalStatusEntry } from '../../stores/session/reducer/goal-projection';
import { cn } from '../../ui/cn';
import { formatGoalReason } from './goal-reason';
import { useElapsedLabel } from './use-elapsed-label';

const TEXT_BUTTON = 'focus-ring rounded-sm text-muted-foreground text-xs hover:text-foreground';

function GoalUpdateTime({ entry }: { entry: GoalStatusEntry }) {
  // Undefined for an entry without a readable timestamp, and then the "ago" part is left out:
  // "Completed · 5m ago" becomes "Completed".
  const elapsed = useElapsedLabel(entry.timestamp);
  const isComplete = entry.goalKind === 'complete';
  const Icon = isComplete ? Check : RefreshCw;
  return (
    <p
      className={cn(
        'flex items-center gap-2 text-xs tabular-nums',
        isComplete ? 'font-medium text-success-text' : 'text-muted-foreground',
      )}
    >
      <span
        className={cn(
          'flex size-5 items-center justify-center rounded-full',
          isComplete ? 'bg-success/15' : 'bg-(--composer-dock-surface-bg) shadow-minimal',
        )}
      >
        <Icon className="size-2.5" />
      </span>
      {[isComplete && 'Completed', elapsed && `${elapsed} ago`].filter(Boolean).join(' · ')}
    </p>
  );
}

function GoalUpdateItem({ entry }: { entry: GoalStatusEntry }) {
  const [showsFull, setShowsFull] = useState(false);
  // Both texts are the same for a reason of up to 240 characters, so no button appears; a missing
  // reason gives two empty strings.
  const { full, short } = formatGoalReason(entry.reason ?? '');
  return (
    <li
      data-goal-status-kind={entry.goalKind}
      className={cn(entry.goalKind === 'complete' && 'rounded-lg bg-success/7 p-2 ring-1 ring-success/20')}
    >
      <GoalUpdateTime entry={entry} />
      <div title={entry.reason} className="pl-7">
        <CompactMarkdown className="text-foreground">{showsFull ? full : short}</CompactMarkdown>
        {short !== full && (
          <button type="button" className={TEXT_BUTTON} onClick={() => setShowsFull(!showsFull)}>
            {showsFull ? 'Show less' : 'Show more'}
          </button>
        )}
      </div>
    </li>
  );
}

export function GoalUpdatesList({ updates }: { updates: readonly GoalStatusEntry[] }) {
  const [showAll, setShowAll] = useState(false);
  // With three updates this is 2: the last is shown and the button offers "2 earlier checks". With
  // one it is 0, and with none -1, so no button appears.
  const earlierCount = updates.length - 1;
  return (
    <div className="space-y-2 border-foreground/6 border-t pt-3">
      <ol data-goal-status-updates className="space-y-3">
        {updates.slice(showAll ? 0 : -1).map((entry) => (
          <GoalUpdateItem key={entry.uuid} entry={entry} />
        ))}
      </ol>
      {earlierCount > 0 && (
        <button type="button" className={TEXT_BUTTON} onClick={() => setShowAll(!showAll)}>
          {showAll
            ? 'Hide history'
            : `Show ${earlierCount} earlier ${earlierCount === 1 ? 'check' : 'checks'}`}
        </button>
      )}
    </div>
  );
}
