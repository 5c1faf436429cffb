import { Check } from 'lucide-react';
import { type AriaAttributes, type ReactNode, useRef } from 'react';
import { createPortal } from 'react-dom';
import { cn } from '../../ui/cn';
import { COMPACT_ROW, MENU_HEADING, MENU_ROW } from '../../ui/menu-style';
import { useInlineMenuKeyboard } from './use-inline-menu-keyboard';

const MAX_WIDTH = 320;

export interface InlineMenuRow {
  key: string;
  icon: ReactNode;
  text: string;
  isActive?: boolean;
  onSelect: () => void;
}

export interface InlineMenuProps {
  /** The accessible name. */
  label: string;
  /** A menu with a heading shows its name, and is wider. */
  hasHeading?: boolean;
  rows: InlineMenuRow[];
  /** Below 0 until a row is chosen, where none is beforehand. */
  selectedIndex: number;
  /** The list's id in the page. */
  listId: string;
  /** The caret's top left corner in the window. */
  position: { x: number; y: number };
  onSelectionChange: (index: number) => void;
  onClose: () => void;
}

const rowId = (listId: string, index: number) => `${listId}-${index}`;

/** Tells a screen reader of the choice that is made in the menu while the focus stays in the text box. */
export function describeInlineMenu({
  rows,
  selectedIndex,
  listId,
}: InlineMenuProps): AriaAttributes & { role?: 'combobox' } {
  if (rows.length === 0) return {};
  return {
    role: 'combobox',
    'aria-expanded': true,
    'aria-haspopup': 'listbox',
    'aria-autocomplete': 'list',
    'aria-controls': listId,
    'aria-activedescendant': selectedIndex < 0 ? undefined : rowId(listId, selectedIndex),
    // Only a plain text box may have these.
    'aria-multiline': undefined,
    'aria-placeholder': undefined,
  };
}

/** A menu that grows upwards from the caret. */
export function InlineMenu(props: InlineMenuProps) {
  const { label, hasHeading, rows, selectedIndex, listId, position, onSelectionChange, onClose } = props;
  const menuRef = useRef<HTMLDivElement>(null);
  useInlineMenuKeyboard({
    itemCount: rows.length,
    selectedIndex,
    menuRef,
    onSelectionChange,
    onCommit: (index) => rows[index]?.onSelect(),
    onClose,
  });

  return createPortal(
    <div
      ref={menuRef}
      className={cn(
        'popover-styled pointer-events-auto fixed z-floating-menu animate-fade-in',
        hasHeading ? 'min-w-75 max-w-80' : 'min-w-50 max-w-65',
      )}
      style={{
        left: Math.min(Math.round(position.x) - 10, window.innerWidth - MAX_WIDTH),
        bottom: window.innerHeight - Math.round(position.y) + 8,
      }}
    >
      {hasHeading && <div className={cn(MENU_HEADING, 'px-3 pt-2 pb-0')}>{label}</div>}
      {rows.length === 0 ? (
        <p className="px-3 py-2 text-muted-foreground text-sm">No results</p>
      ) : (
        <div
          id={listId}
          role="listbox"
          aria-label={label}
          className="max-h-60 scroll-py-1 overflow-y-auto p-1"
        >
          {rows.map(({ key, icon, text, isActive, onSelect }, index) => (
            <button
              key={key}
              id={rowId(listId, index)}
              type="button"
              role="option"
              tabIndex={-1}
              aria-selected={index === selectedIndex}
              data-menu-index={index}
              data-selected={index === selectedIndex}
              className={cn(MENU_ROW, COMPACT_ROW, 'w-full py-1.5 aria-selected:bg-foreground/6')}
              onMouseMove={() => onSelectionChange(index)}
              onMouseDown={(event) => event.preventDefault()}
              onClick={onSelect}
            >
              {icon}
              <span className="truncate">{text}</span>
              {isActive && <Check className="ml-auto" />}
            </button>
          ))}
        </div>
      )}
    </div>,
    document.body,
  );
}
