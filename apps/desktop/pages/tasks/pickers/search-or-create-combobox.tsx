/*
 * A search field over a list of named items that can also create an item from the typed text. The
 * text drives the filter, the exact match and the create row. Enter and the create row both go
 * through submit, which ends in pick for an existing or a new item, so selection, clearing and
 * closing happen in one place.
 */
import { wordFilter } from '@ostral/core/text/typed-pattern';
import { Check, Plus } from 'lucide-react';
import { type KeyboardEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { cn } from '../../ui/cn';

interface NamedItem {
  id: string;
  name: string;
}

interface SearchOrCreateComboboxProps<Item> {
  items: readonly Item[];
  /**
   * Marks rows with a check; it does not limit what can be picked, so onSelect also receives items
   * already selected.
   */
  selectedIds: readonly string[];
  /** Awaited before the field is cleared. */
  onSelect: (item: Item) => unknown;
  /** Answers nothing when the item could not be made. */
  onCreate: (name: string) => Promise<Item | undefined>;
  /** Called after a pick. Without it the list stays open for several. */
  onClose?: () => void;
  renderLeading?: (item: Item) => ReactNode;
  inputAriaLabel: string;
  emptyWhenNoItemsLabel: string;
}

/** A menu that has just opened takes the focus first. */
const FOCUS_DELAY_MS = 30;

const ROW =
  'flex h-7 w-full shrink-0 items-center gap-2 rounded-md px-2 text-left outline-none hover:bg-foreground/6 focus-visible:bg-foreground/6';
const NOTE = 'px-2 py-1.5 text-muted-foreground text-xs';

/** Typing must not reach a menu's type-ahead, or a row behind the panel. */
function keepKeys(event: KeyboardEvent): void {
  // Escape and Tab still bubble, so that a surrounding panel can react to them. As the handler
  // sits on the fieldset, it covers the rows as well as the field.
  if (event.key !== 'Escape' && event.key !== 'Tab') event.stopPropagation();
}

export function SearchOrCreateCombobox<Item extends NamedItem>({
  items,
  selectedIds,
  onSelect,
  onCreate,
  onClose,
  renderLeading,
  inputAriaLabel,
  emptyWhenNoItemsLabel,
}: SearchOrCreateComboboxProps<Item>) {
  const [text, setText] = useState('');
  const [isCreating, setCreating] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  const name = text.trim();
  const isFound = wordFilter(name);
  const listed = items.filter((item) => isFound(item.name));
  // Searched in all items and without regard to case: " Rent " is trimmed and matches "rent". The
  // create row is then hidden and Enter picks the item instead of making a second one.
  const exact = name ? items.find((item) => item.name.toLowerCase() === name.toLowerCase()) : undefined;

  useEffect(() => {
    const timer = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS);
    // Without this, a list closed within the delay would leave its timer running.
    return () => clearTimeout(timer);
  }, []);

  async function pick(item: Item): Promise<void> {
    // If onSelect rejects, the lines below do not run: the text stays and the list stays open.
    await onSelect(item);
    setText('');
    // A list that stays open takes the focus back from the clicked row, so that the next name can
    // be typed at once.
    if (onClose) onClose();
    else field.current?.focus();
  }

  async function submit(): Promise<void> {
    // A second Enter while the first creation is pending must not create twice, and blank text has
    // nothing to create.
    if (isCreating || !name) return;
    if (exact) return pick(exact);
    setCreating(true);
    // The field is read-only meanwhile, so the name shown stays the one being created. With no
    // item in return nothing is picked, and the text remains for another try.
    const created = await onCreate(name);
    setCreating(false);
    if (created) await pick(created);
  }

  // An Enter that confirms an input method's composition is skipped, or a half-composed name would
  // be submitted. The empty label needs both no items and no text; a search without matches offers
  // the create row instead.
  return (
    <fieldset className="flex w-62 min-w-0 flex-col whitespace-normal text-sm" onKeyDown={keepKeys}>
      <input
        dir="auto"
        ref={field}
        value={text}
        maxLength={80}
        readOnly={isCreating}
        aria-label={inputAriaLabel}
        placeholder="Search or create…"
        className="mb-1 h-8 border-b px-2 outline-none placeholder:text-muted-foreground"
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && submit()}
      />
      <div className="flex max-h-64 flex-col overflow-y-auto">
        {listed.map((item) => {
          const isSelected = selectedIds.includes(item.id);
          return (
            <button
              key={item.id}
              type="button"
              className={cn(ROW, isSelected && 'bg-foreground/3')}
              onClick={() => pick(item)}
            >
              {renderLeading?.(item)}
              <span className="min-w-0 flex-1 truncate">{item.name}</span>
              {isSelected && <Check role="img" aria-label="Selected" className="size-3.5 shrink-0" />}
            </button>
          );
        })}
        {name && !exact && !isCreating && (
          <button type="button" className={ROW} onClick={submit}>
            <Plus className="size-3.5 shrink-0 text-muted-foreground" />
            <span className="truncate">
              Create "<span className="font-medium">{name}</span>"
            </span>
          </button>
        )}
        {isCreating && <p className={NOTE}>Creating "{name}"…</p>}
        {items.length === 0 && !name && <p className={NOTE}>{emptyWhenNoItemsLabel}</p>}
      </div>
    </fieldset>
  );
}
