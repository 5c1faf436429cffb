/*
 * Shows a goal's timeline as a row above the composer, with the condition and the checks made so
 * far folding out beneath it. The two variants share this layout: a proposal has its own title and
 * tint and counts no time. `GoalTimelineRail` supplies the row and passes its props on to the
 * panel, which keeps the open state itself, so that state is lost when the panel unmounts.
 */
import { ChevronDown, ChevronUp, Target } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { CompactMarkdown } from '../../rich-content/markdown/markdown-renderer';
import type { GoalTimeline } from '../../stores/session/reducer/goal-projection';
import { cn } from '../../ui/cn';
import { IconButton } from '../../ui/icon-button';
import { ComposerRailRow } from '../dock/composer-dock';
import { ClearGoalButton, type ClearGoalProps } from './clear-goal-button';
import { GoalUpdatesList } from './goal-updates-list';
import { useElapsedLabel } from './use-elapsed-label';

interface GoalStatusPanelProps extends ClearGoalProps {
  timeline: GoalTimeline;
  /** Read once. */
  expandedByDefault?: boolean;
  /**
   * Takes the place of the counted time in either variant; an empty string shows no time.
   */
  elapsedLabel?: string;
  actions?: ReactNode;
  variant?: 'active' | 'proposal';
}

/**
 * A component of its own, so that the tick each second renders this label again and not the panel
 * with its Markdown.
 */
function ElapsedTime({ since }: { since?: string | number }) {
  return useElapsedLabel(since);
}

function GoalStatusPanel({
  timeline,
  expandedByDefault = true,
  elapsedLabel,
  actions,
  variant = 'active',
  ...clear
}: GoalStatusPanelProps) {
  const [isExpanded, setExpanded] = useState(expandedByDefault);
  const toggle = () => setExpanded(!isExpanded);
  // A proposal's title wins over the timeline's state, but the clear button goes by the state
  // alone: it appears on an active proposal too if a handler is given.
  const isProposal = variant === 'proposal';
  const isActive = timeline.state === 'active';
  const stateTitle = isActive ? 'Pursuing goal' : 'Goal completed';
  // Entries of kind `set` are left out, since the condition is shown above the list; a goal not
  // checked yet thus has no list.
  const updates = timeline.entries.filter(({ goalKind }) => goalKind !== 'set');

  return (
    <div
      data-goal-status-panel
      data-goal-status-variant={variant}
      // Its own text scrolls, and not the rows above the composer, so that its buttons stay.
      className="flex max-h-[calc(var(--composer-rails-height,50vh)-2px)] min-w-0 flex-1 flex-col"
    >
      <div className="-mr-1.5 flex min-h-(--composer-rail-row-height) shrink-0 items-center gap-1 text-muted-foreground text-xs">
        <button
          type="button"
          aria-expanded={isExpanded}
          className="focus-ring my-1 -ml-1.5 flex min-w-0 flex-1 items-center gap-2 self-stretch rounded-md pl-1.5 text-left"
          onClick={toggle}
        >
          <Target className={cn('size-3.5 shrink-0', isProposal && 'text-info')} />
          <span className={cn('shrink-0 font-medium', isProposal ? 'text-info-text' : 'text-foreground')}>
            {isProposal ? 'Proposing goal' : stateTitle}
          </span>
          {!isExpanded && <span className="truncate">{timeline.condition}</span>}
          <span className="ml-auto shrink-0 tabular-nums">
            {elapsedLabel ??
              (isActive && !isProposal && <ElapsedTime since={timeline.entries[0]?.timestamp} />)}
          </span>
        </button>
        {actions}
        {isActive && <ClearGoalButton {...clear} />}
        <IconButton
          size="sm"
          label={isExpanded ? 'Collapse goal updates' : 'Expand goal updates'}
          onClick={toggle}
        >
          {isExpanded ? <ChevronDown /> : <ChevronUp />}
        </IconButton>
      </div>
      {isExpanded && (
        <div className="space-y-3 overflow-y-auto overscroll-contain border-foreground/6 border-t px-px py-3">
          <div data-goal-status-condition>
            <CompactMarkdown className="text-foreground">{timeline.condition}</CompactMarkdown>
          </div>
          {updates.length > 0 && <GoalUpdatesList updates={updates} />}
        </div>
      )}
    </div>
  );
}

export function GoalTimelineRail(props: GoalStatusPanelProps) {
  return (
    <ComposerRailRow className={cn('items-stretch', props.variant === 'proposal' && 'bg-info/4')}>
      <GoalStatusPanel {...props} />
    </ComposerRailRow>
  );
}
