/*
 * Shows the chosen option on a button that opens a list, with a search field when the list is
 * long. The caller owns the value, and the component keeps only the open state and the search
 * text. Options are filtered here before they reach the command menu, whose own filter is switched
 * off. Picking an option and every other way of closing go through one function, which also ends a
 * hover preview.
 */
import { wordFilter } from '@ostral/core/text/typed-pattern';
import { Check, ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { Button } from './button';
import { cn } from './cn';
import { Command, CommandEmpty, CommandInput, CommandItem, CommandList } from './command';
import { FITS_WINDOW, Popover, PopoverPanel, PopoverTrigger } from './popover';

export interface SelectOption<Value extends string = string> {
  value: Value;
  label: string;
  description?: string;
}

export interface SearchableSelectProps<Value extends string> {
  /**
   * When it is undefined or matches no option, the button shows the placeholder.
   */
  value: Value | undefined;
  onValueChange: (value: Value) => void;
  options: readonly SelectOption<Value>[];
  placeholder?: string;
  disabled?: boolean;
  className?: string;
  menuWidth?: number;
  /** For previews: the value under the pointer, or null when there is none any more. */
  onHover?: (value: Value | null) => void;
  searchable?: boolean;
  searchPlaceholder?: string;
  'aria-describedby'?: string;
}

/**
 * With eight options there is no search field and with nine there is one, unless the caller passes
 * `searchable`.
 */
const MAX_OPTIONS_WITHOUT_SEARCH = 8;

/** The command menu reads an empty value as none, but an option may have one. */
const rowId = (value: string) => `option:${value}`;

export function SearchableSelect<Value extends string>({
  value,
  onValueChange,
  options,
  placeholder = 'Select...',
  disabled,
  className,
  menuWidth = 280,
  onHover,
  searchable = options.length > MAX_OPTIONS_WITHOUT_SEARCH,
  searchPlaceholder = 'Search...',
  'aria-describedby': describedBy,
}: SearchableSelectProps<Value>) {
  const [open, setOpen] = useState(false);
  const [search, setSearch] = useState('');
  const listRef = useRef<HTMLDivElement>(null);
  const isFound = wordFilter(search);
  // Filtering keeps the order of `options`. Descriptions are searched as well, so a row can match
  // by text that its label lacks.
  const shown = options.filter(({ label, value, description }) => isFound(label, value, description));

  // Closing has to report null itself: a panel removed from under the pointer may send no
  // mouse-leave event, and the preview would then stay.
  function changeOpen(next: boolean) {
    setOpen(next);
    // Clearing on opening rather than on closing means that the rows do not change under a panel
    // that is going away.
    if (next) setSearch('');
    else onHover?.(null);
  }

  return (
    <Popover open={open} onOpenChange={changeOpen}>
      <PopoverTrigger asChild>
        <Button
          variant="outline"
          disabled={disabled}
          aria-describedby={describedBy}
          className={cn('h-8 max-w-64 justify-between pr-2 pl-2.5 font-normal', className)}
        >
          <span className="truncate">
            {options.find((option) => option.value === value)?.label ?? placeholder}
          </span>
          <ChevronDown className="size-3.5 text-muted-foreground" />
        </Button>
      </PopoverTrigger>
      <PopoverPanel
        align="end"
        collisionPadding={8}
        aria-label={placeholder}
        className={cn(FITS_WINDOW, 'p-0')}
        style={{ width: menuWidth }}
        onMouseLeave={() => onHover?.(null)}
        onOpenAutoFocus={(event) => {
          // Returning early leaves the focus to Radix, which gives it to the first control in the
          // panel, the search field.
          if (searchable) return;
          // Without a search field the list itself has to take the arrow keys.
          event.preventDefault();
          listRef.current?.focus();
        }}
      >
        <Command
          shouldFilter={false}
          label={searchPlaceholder}
          defaultValue={value === undefined ? undefined : rowId(value)}
        >
          {searchable && (
            <CommandInput value={search} onValueChange={setSearch} placeholder={searchPlaceholder} />
          )}
          <CommandList ref={listRef}>
            <CommandEmpty>No results found</CommandEmpty>
            {shown.map((option) => (
              <CommandItem
                key={option.value}
                value={rowId(option.value)}
                className={cn('py-1.5', option.value === value && 'bg-foreground/3')}
                onMouseEnter={() => onHover?.(option.value)}
                onSelect={() => {
                  // The choice is reported before the null that ends the hover, so a caller with a
                  // preview knows the new value by then.
                  onValueChange(option.value);
                  // Radix does not call `onOpenChange` for a change that its owner makes, so
                  // `setOpen(false)` alone would skip the end of the preview.
                  changeOpen(false);
                }}
              >
                <div className="min-w-0 flex-1">
                  <div className="truncate">{option.label}</div>
                  {option.description && (
                    <div className="text-muted-foreground text-xs">{option.description}</div>
                  )}
                </div>
                {option.value === value && <Check className="text-foreground" />}
              </CommandItem>
            ))}
          </CommandList>
        </Command>
      </PopoverPanel>
    </Popover>
  );
}
