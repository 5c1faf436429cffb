/*
 * Shows a searchable grid of the named icons inside a popover panel. The search text is the only
 * state; the choice belongs to the caller, who passes `selected` in and hears of a click through
 * `onSelect`. Nothing here closes the popover after a choice.
 */
import { useState } from 'react';
import { cn } from '../cn';
import { FITS_WINDOW, PopoverPanel } from '../popover';
import { SearchInput } from '../text-input';
import { NAMED_ICONS } from './named-icons';

interface IconPickerProps {
  selected?: string | null;
  onSelect: (name: string) => void;
}

function IconPicker({ selected, onSelect }: IconPickerProps) {
  const [search, setSearch] = useState('');
  // Only the query is put in lower case, so a name in `NAMED_ICONS` has to be lower case to be
  // found. A blank query is part of every name and lists them all.
  const query = search.trim().toLowerCase();
  const icons = [...NAMED_ICONS].filter(([name]) => name.includes(query));
  // With nothing selected, `folder` is marked as the default, but only until something is typed: a
  // search for "fold" marks no icon.
  const highlighted = selected || (query ? undefined : 'folder');

  return (
    <div className="flex min-h-0 flex-col gap-2">
      <SearchInput
        placeholder="Search icons…"
        value={search}
        onChange={(event) => setSearch(event.target.value)}
      />
      <div className="max-h-75 overflow-y-auto">
        {icons.length === 0 && (
          <p className="py-6 text-center text-muted-foreground text-xs">No icons found</p>
        )}
        <div className="grid grid-cols-7 justify-items-center gap-0.5">
          {icons.map(([name, Icon]) => (
            <button
              key={name}
              type="button"
              title={name}
              aria-pressed={name === highlighted}
              className="focus-ring flex size-8 items-center justify-center rounded-md text-foreground/70 ring-inset hover:bg-foreground/5 aria-pressed:bg-foreground/10 aria-pressed:ring-1 aria-pressed:ring-foreground/20"
              onClick={() => onSelect(name)}
            >
              <Icon className="size-4" />
            </button>
          ))}
        </div>
      </div>
    </div>
  );
}

/** The panel of a `Popover` whose trigger shows the chosen icon. */
export function IconPickerPanel({
  align = 'start',
  ...picker
}: IconPickerProps & { align?: 'start' | 'end' }) {
  return (
    <PopoverPanel align={align} aria-label="Icons" className={cn(FITS_WINDOW, 'w-70')}>
      <IconPicker {...picker} />
    </PopoverPanel>
  );
}
