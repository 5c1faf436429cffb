/*
 * Offers a menu for choosing which sessions are listed and how they are grouped. It holds no
 * choice of its own: the check marks follow the two props, and each pick goes out through the
 * matching callback for the parent to store.
 */
import { ListFilter } from 'lucide-react';
import type { SessionFilter } from '../session-list/session-filter';
import type { SessionGroupBy } from '../stores/session/session-order';
import {
  DropdownCheckboxItem,
  DropdownLabel,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownTrigger,
} from '../ui/dropdown-menu';
import { IconButton } from '../ui/icon-button';

/**
 * Pairs of filter kind and menu label, in display order. The labels do not follow the kinds:
 * allSessions reads Active, and All Sessions belongs to all. The const assertion keeps the kinds
 * as literal types, which onFilterChange needs.
 */
const FILTERS = [
  ['allSessions', 'Active'],
  ['unread', 'Unread'],
  ['archived', 'Archived'],
  ['all', 'All Sessions'],
] as const;

const GROUPINGS = [
  ['label', 'Label'],
  ['none', 'None'],
] as const;

interface SessionFilterMenuProps {
  /**
   * Only its kind is compared. A kind that is not in FILTERS leaves all filter entries unchecked
   * but still tints the button.
   */
  sessionFilter: SessionFilter;
  sessionGroupBy: SessionGroupBy;
  /**
   * Receives a filter that consists of nothing but its kind.
   */
  onFilterChange: (filter: SessionFilter) => void;
  onGroupByChange: (groupBy: SessionGroupBy) => void;
}

export function SessionFilterMenu({
  sessionFilter,
  sessionGroupBy,
  onFilterChange,
  onGroupByChange,
}: SessionFilterMenuProps) {
  // The button is tinted for every filter except allSessions, so the choice can be noticed with
  // the menu closed. The grouping has no effect on it.
  return (
    <DropdownMenu>
      <DropdownTrigger asChild>
        <IconButton
          size="sm"
          label="Filter sessions"
          className={sessionFilter.kind === 'allSessions' ? undefined : 'bg-accent/10 text-accent'}
        >
          <ListFilter className="size-4" />
        </IconButton>
      </DropdownTrigger>
      <DropdownPanel align="end" className="min-w-55">
        <DropdownLabel>Filter by</DropdownLabel>
        {FILTERS.map(([kind, label]) => (
          <DropdownCheckboxItem
            key={kind}
            checked={kind === sessionFilter.kind}
            onSelect={() => onFilterChange({ kind })}
          >
            {label}
          </DropdownCheckboxItem>
        ))}
        <DropdownSeparator />
        <DropdownLabel>Group by</DropdownLabel>
        {GROUPINGS.map(([groupBy, label]) => (
          <DropdownCheckboxItem
            key={groupBy}
            checked={groupBy === sessionGroupBy}
            onSelect={() => onGroupByChange(groupBy)}
          >
            {label}
          </DropdownCheckboxItem>
        ))}
      </DropdownPanel>
    </DropdownMenu>
  );
}
