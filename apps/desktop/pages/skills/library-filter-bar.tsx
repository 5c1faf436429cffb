/*
 * Draws the filter buttons of the skill library, with a persona button and its dropdown in front
 * when the selection has a persona. The bar keeps no selection of its own: a click reports a
 * choice through onSelect, and the new selection comes back as a prop.
 */
import { type Persona, personaInfo } from '@ostral/core/transcript/personas';
import { ChevronDown } from 'lucide-react';
import { Button } from '../ui/button';
import { cn } from '../ui/cn';
import { DropdownItem, DropdownMenu, DropdownPanel, DropdownTrigger } from '../ui/dropdown-menu';
import { type LibraryFilter, type LibrarySelection, SOURCE_FILTERS } from './library-filter';

/**
 * Styles the pressed look from aria-pressed, so what is seen and what a screen reader announces
 * cannot differ.
 */
const FILTER_BUTTON = 'text-muted-foreground aria-pressed:bg-foreground/8 aria-pressed:text-foreground';

interface LibraryFilterBarProps {
  selection: LibrarySelection;
  personaOptions: readonly Persona[];
  /**
   * A choice from a filter button carries no persona, so whoever owns the selection has to keep
   * the earlier one. If the choice simply replaced the selection, the persona group would vanish
   * from the bar.
   */
  onSelect: (choice: LibrarySelection) => void;
}

export function LibraryFilterBar({ selection, personaOptions, onSelect }: LibraryFilterBarProps) {
  const { persona } = selection;
  // Builds the props shared by the persona and source buttons. `as const` keeps variant and size
  // as literal types, which a plain object would widen to string.
  const button = (filter: LibraryFilter) =>
    ({
      variant: 'ghost',
      size: 'xs',
      'aria-pressed': filter === selection.filter,
      onClick: () => onSelect({ filter }),
    }) as const;

  return (
    <fieldset aria-label="Filter skills" className="titlebar-no-drag flex flex-wrap items-center gap-0.5">
      {persona && (
        <div className={cn('flex rounded-md', selection.filter === 'persona' && 'bg-foreground/8')}>
          <Button {...button('persona')} className="pr-1 text-muted-foreground aria-pressed:text-foreground">
            {personaInfo[persona].label}
          </Button>
          <DropdownMenu>
            <DropdownTrigger asChild>
              <Button
                variant="ghost"
                size="xs"
                aria-label="Switch persona"
                className="px-1 text-muted-foreground"
              >
                <ChevronDown className="size-3.5" />
              </Button>
            </DropdownTrigger>
            <DropdownPanel align="end">
              {personaOptions.map((option) => (
                <DropdownItem key={option} onSelect={() => onSelect({ filter: 'persona', persona: option })}>
                  {personaInfo[option].label}
                </DropdownItem>
              ))}
            </DropdownPanel>
          </DropdownMenu>
        </div>
      )}
      {SOURCE_FILTERS.map(({ value, label }) => (
        <Button key={value} {...button(value)} className={FILTER_BUTTON}>
          {label}
        </Button>
      ))}
    </fieldset>
  );
}
