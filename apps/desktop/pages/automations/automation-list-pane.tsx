/*
 * Draws the searchable list of automations. The pane filters what it is given and draws a row for
 * each match; a row shows the icon, name, status and schedule. Pressing a row navigates, and the
 * selection returns from the route as `selectedId`, so the pane itself holds nothing but the
 * search text. Loading, an empty list and a search without matches each look different.
 */
import type { Automation } from '@ostral/core/automations/automation';
import { resolveAutomationTimezone } from '@ostral/core/automations/cron-schedule';
import { formatShortSchedule, isExactScheduleForm } from '@ostral/core/automations/schedule-form';
import {
  describeCron,
  formatTimezoneLabel,
  getScheduleProblem,
  isForeignTimezone,
} from '@ostral/core/automations/schedule-labels';
import { wordFilter } from '@ostral/core/text/typed-pattern';
import { useState } from 'react';
import { ClearableSearchInput } from '../ui/clearable-search-input';
import { cn } from '../ui/cn';
import { ListPageHead } from '../ui/list-page';
import { Skeleton } from '../ui/skeleton';
import { showAutomation } from './automation-actions';
import { AutomationIcon } from './automation-icon';

/**
 * Words the schedule in one of two ways. `0 9 * * 1-5` has an exact short form and reads '9am on
 * weekdays'; `0 9 1,15 * *` has none, so `describeCron` spells it out as 'At 09:00 AM, on day 1
 * and 15 of the month'. An unreadable schedule takes the short path too, and gets no zone label.
 */
function Schedule({ cron, timezone }: Automation) {
  // One that cannot be read stands as it was written.
  const isReadable = !getScheduleProblem(cron, timezone);
  return (
    <>
      <span className="truncate">
        {isReadable && !isExactScheduleForm(cron) ? describeCron(cron) : formatShortSchedule(cron)}
      </span>
      {/* Cut off, it would leave the time of another clock. */}
      {isReadable && isForeignTimezone(timezone) && (
        <span className="shrink-0">({formatTimezoneLabel(resolveAutomationTimezone(timezone))})</span>
      )}
    </>
  );
}

/**
 * The coloured dot is hidden from screen readers because the word beside it says the same, and
 * `aria-current` tells them which row is open.
 */
function AutomationListRow({ automation, selected }: { automation: Automation; selected: boolean }) {
  const { id, icon, name, enabled } = automation;
  return (
    <button
      type="button"
      aria-current={selected ? 'page' : undefined}
      className={cn(
        'focus-ring flex w-full items-center gap-3 rounded-lg px-2.5 py-2 text-left transition-colors',
        selected ? 'bg-foreground/8' : 'hover:bg-foreground/5',
      )}
      onClick={() => showAutomation(id)}
    >
      <span
        className={cn(
          'flex size-8 shrink-0 items-center justify-center rounded-lg bg-card shadow-minimal',
          !selected && 'text-muted-foreground',
        )}
      >
        <AutomationIcon icon={icon} className="size-4" />
      </span>
      <span className="min-w-0 flex-1">
        <span
          dir="auto"
          className={cn('block truncate font-medium text-sm', !selected && 'text-foreground/85')}
        >
          {name}
        </span>
        <span className="flex items-center gap-1.5 text-muted-foreground text-xs">
          <span
            aria-hidden
            className={cn('size-1.5 shrink-0 rounded-full', enabled ? 'bg-success' : 'bg-foreground/25')}
          />
          <span>{enabled ? 'Active' : 'Paused'}</span>
          <span aria-hidden>·</span>
          <Schedule {...automation} />
        </span>
      </span>
    </button>
  );
}

interface AutomationListPaneProps {
  /** Absent while they load. */
  automations: readonly Automation[] | undefined;
  /**
   * Comes from the route, so it may name an automation that is not in the list; then no row is
   * marked.
   */
  selectedId: string | undefined;
}

export function AutomationListPane({ automations, selectedId }: AutomationListPaneProps) {
  const [searchQuery, setSearchQuery] = useState('');
  // Built anew from the query on each render. It is given the name, description and prompt
  // together, so a word that occurs only in the prompt still finds its automation.
  const isFound = wordFilter(searchQuery);
  // Stays undefined while the automations load, which keeps loading apart from an empty result:
  // undefined draws three skeletons, an empty array draws a message. The message then depends on
  // the unfiltered list: 4 automations without a match give 'No results.', and 0 give the hint to
  // create one.
  const matches = automations?.filter(({ name, description, prompt }) => isFound(name, description, prompt));

  return (
    <nav aria-label="Automations" className="flex min-h-0 flex-1 flex-col">
      <ListPageHead>
        <ClearableSearchInput
          placeholder="Search automations..."
          value={searchQuery}
          onValueChange={setSearchQuery}
        />
      </ListPageHead>
      <div className="flex min-h-0 flex-1 flex-col gap-0.5 overflow-y-auto px-2.5 pb-2">
        {!matches && [0, 1, 2].map((row) => <Skeleton key={row} className="mb-1 h-12 rounded-lg" />)}
        {matches?.length === 0 && (
          <p className="text-balance px-4 py-8 text-center text-muted-foreground text-sm">
            {automations?.length
              ? 'No results.'
              : 'No automations yet. Create one to run a prompt on a schedule.'}
          </p>
        )}
        {matches?.map((automation) => (
          <AutomationListRow
            key={automation.id}
            automation={automation}
            selected={automation.id === selectedId}
          />
        ))}
      </div>
    </nav>
  );
}
