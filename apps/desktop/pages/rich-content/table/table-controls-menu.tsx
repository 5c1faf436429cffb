/*
 * Draws the dropdown menu that sorts and groups one table. It keeps no state of its own: a choice
 * calls a method of the DataTableController, and the sort and group of the next render decide
 * which entries are marked. The sort entries are plain choices, while a column to group by may
 * open a further list of granularities. The item that clears both appears while a sort or a group
 * is in force.
 */
import type { DataTableColumn } from '@ostral/core/tables/data-table-spec';
import { ArrowUpDown, Check, Group, SlidersHorizontal } from 'lucide-react';
import type { ReactNode } from 'react';
import { cn } from '../../ui/cn';
import {
  DropdownItem,
  DropdownMenu,
  DropdownPanel,
  DropdownSeparator,
  DropdownSub,
  DropdownSubPanel,
  DropdownSubTrigger,
  DropdownTrigger,
} from '../../ui/dropdown-menu';
import { IconButton } from '../../ui/icon-button';
import { REVEAL_ON_HOVER } from '../frame/block-frame';
import { SortIndicator } from './sort-indicator';
import type { DataTableController } from './use-data-table-controller';

const IN_FORCE = 'font-medium text-accent-text';

interface ChoiceProps {
  label: string;
  inForce: boolean;
  /**
   * Shown while the choice is in force. The sort list passes an arrow for the direction, the
   * others keep the check.
   */
  mark?: ReactNode;
  onChoose: () => void;
}

/** Leaves the menu open, so that its effect on the table can be seen and changed again. */
function Choice({ label, inForce, mark = <Check />, onChoose }: ChoiceProps) {
  return (
    <DropdownItem
      className={cn(inForce && IN_FORCE)}
      onSelect={(event) => {
        // The default of a select event closes the menu. The item that clears the controls does
        // not stop it, and so closes the menu.
        event.preventDefault();
        onChoose();
      }}
    >
      <span className="flex-1">{label}</span>
      {inForce && mark}
    </DropdownItem>
  );
}

interface SubMenuProps extends Pick<ChoiceProps, 'label' | 'inForce'> {
  icon?: ReactNode;
  className?: string;
  children: ReactNode;
}

/**
 * The check on the trigger tells that something inside is in force before the list is opened.
 */
function SubMenu({ icon, label, inForce, className, children }: SubMenuProps) {
  return (
    <DropdownSub>
      <DropdownSubTrigger className={className}>
        {icon}
        <span className="flex-1">{label}</span>
        {inForce && <Check />}
      </DropdownSubTrigger>
      <DropdownSubPanel className="max-h-96 overflow-y-auto">{children}</DropdownSubPanel>
    </DropdownSub>
  );
}

/**
 * A column with an entry in granularityOptions becomes a list of them. One without, such as a
 * column whose values are all the same number, becomes a single choice that groups by exact value.
 */
function GroupChoices({
  column: { key, label },
  table,
}: {
  column: DataTableColumn;
  table: DataTableController;
}) {
  const options = table.granularityOptions.get(key);
  const isGroupColumn = table.group.key === key;
  const choice = (text: string, granularity: string) => {
    // The granularity alone would not do: the ungrouped state has 'exact' too, so without the
    // check of the column the plain choices would be marked while nothing is grouped.
    const inForce = isGroupColumn && table.group.granularity === granularity;
    return (
      <Choice
        key={granularity}
        label={text}
        inForce={inForce}
        onChoose={() => (inForce ? table.clearGroup() : table.groupBy(key, granularity))}
      />
    );
  };
  if (!options) return choice(label, 'exact');
  return (
    <SubMenu label={label} inForce={isGroupColumn} className={cn(isGroupColumn && IN_FORCE)}>
      {options.map((option) => choice(option.label, option.value))}
    </SubMenu>
  );
}

export function TableControlsMenu({
  table,
  alwaysVisible,
}: {
  table: DataTableController;
  alwaysVisible?: boolean;
}) {
  // A sort is in force once it has a direction, a group once it has a key. With either one the
  // button keeps its accent and does without the hover class, so that a changed table can be told
  // from an untouched one.
  const { data, sort, group, hasActiveControls } = table;
  return (
    <DropdownMenu>
      <DropdownTrigger asChild>
        <IconButton
          label="Table Controls"
          size={alwaysVisible ? 'md' : 'sm'}
          className={cn(
            hasActiveControls
              ? 'bg-accent/10 text-accent hover:text-accent'
              : !alwaysVisible && REVEAL_ON_HOVER,
          )}
        >
          <SlidersHorizontal />
        </IconButton>
      </DropdownTrigger>
      <DropdownPanel align="end" sideOffset={6}>
        <SubMenu icon={<ArrowUpDown />} label="Sort by" inForce={sort.dir !== undefined}>
          {data.columns.map(({ key, label }) => (
            <Choice
              key={key}
              label={label}
              inForce={sort.key === key && sort.dir !== undefined}
              mark={<SortIndicator dir={sort.dir} />}
              onChoose={() => table.handleSort(key)}
            />
          ))}
        </SubMenu>
        <SubMenu icon={<Group />} label="Group by" inForce={group.key !== undefined}>
          {data.columns.map((column) => (
            <GroupChoices key={column.key} column={column} table={table} />
          ))}
        </SubMenu>
        {hasActiveControls && (
          <>
            <DropdownSeparator />
            <DropdownItem className="text-accent-text" onSelect={table.clearControls}>
              Clear all
            </DropdownItem>
          </>
        )}
      </DropdownPanel>
    </DropdownMenu>
  );
}
