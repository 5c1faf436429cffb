import { markdownPreview } from '@ostral/core/markdown/markdown-preview';
import { useEffect, useRef, useState } from 'react';
import { useRegisterAction } from '../keyboard/action-registry-provider';
import {
  CommandEmpty,
  CommandGroup,
  CommandInput,
  CommandItem,
  CommandList,
  CommandPaletteDialog,
} from '../ui/command';
import { localDateFormat } from '../ui/local-date-format';
import { mergeContentResults, useContentSearch } from './content-search';
import { filterPaletteItems } from './palette-filter';
import type { PaletteItem } from './palette-item';
import { PaletteItemIcon } from './palette-item-icon';
import { usePaletteItems } from './use-palette-items';

/** A workspace can hold thousands of sessions; past this many rows, typing on is quicker than scrolling. */
const MAX_ROWS = 50;

const formatTime = localDateFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' });

interface ResultsProps {
  query: string;
  onSelect: (item: PaletteItem) => void;
}

/** Mounted only while the palette is open, so that a closed one follows no store. */
function PaletteResults({ query, onSelect }: ResultsProps) {
  const { defaultItems, searchItems } = usePaletteItems();
  const { hits, isSearching } = useContentSearch(query);
  const list = useRef<HTMLDivElement>(null);
  // Every new query starts at the top.
  useEffect(() => void list.current?.scrollTo({ top: 0 }), [query]);

  const matches = query ? filterPaletteItems(searchItems, query) : [];
  // By name first: whoever looks for words in a text can add more of them, a name has no more.
  const found = [...matches, ...mergeContentResults(hits, matches)].slice(0, MAX_ROWS);
  const groups = query ? new Map([['', found]]) : Map.groupBy(defaultItems, (item) => item.category);

  return (
    <>
      {isSearching && found.length > 0 && (
        // Most searches are over before it shows.
        <output className="absolute top-4 right-4 text-muted-foreground text-xs transition-opacity delay-300 starting:opacity-0">
          Searching…
        </output>
      )}
      <CommandList ref={list}>
        <CommandEmpty>{isSearching ? 'Searching…' : 'No results found.'}</CommandEmpty>
        {[...groups].map(([heading, items]) => (
          <CommandGroup key={heading} heading={heading || undefined}>
            {items.map((item) => (
              <CommandItem key={item.id} value={`${heading} ${item.id}`} onSelect={() => onSelect(item)}>
                <PaletteItemIcon item={item} />
                <span dir="auto" className="max-w-[70%] shrink-0 truncate">
                  {item.label}
                </span>
                <span dir="auto" className="min-w-0 flex-1 truncate text-muted-foreground text-xs">
                  {markdownPreview(item.description)}
                </span>
                {item.time !== undefined && (
                  <time className="shrink-0 text-muted-foreground text-xs tabular-nums">
                    {formatTime(item.time)}
                  </time>
                )}
                <span className="shrink-0 text-muted-foreground text-xs">
                  {item.shortcut ?? (query && item.category)}
                </span>
              </CommandItem>
            ))}
          </CommandGroup>
        ))}
        {found.length === MAX_ROWS && (
          <p role="presentation" className="px-4 py-3 text-center text-muted-foreground text-xs">
            These are the first {MAX_ROWS}. Type more to find others.
          </p>
        )}
      </CommandList>
    </>
  );
}

export function CommandPalette() {
  const [open, setOpen] = useState(false);
  const [query, setQuery] = useState('');
  // The hotkey only hides the palette: the query is still there at the next opening.
  useRegisterAction('app.commandPalette', () => setOpen(!open));

  function close(): void {
    setOpen(false);
    setQuery('');
  }

  function select(item: PaletteItem): void {
    close();
    // Some actions move the focus, which the dialog holds until it has closed.
    requestAnimationFrame(item.onSelect);
  }

  return (
    <CommandPaletteDialog
      title="Command palette"
      open={open}
      onOpenChange={close}
      shouldFilter={false}
      vimBindings={false}
      loop
    >
      <CommandInput placeholder="Type a command or search..." value={query} onValueChange={setQuery} />
      <PaletteResults query={query.trim()} onSelect={select} />
    </CommandPaletteDialog>
  );
}
