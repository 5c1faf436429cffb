import { Check } from 'lucide-react';
import { type ReactNode, useEffect, useId, useRef } from 'react';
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
  filter: string;
  /** The caret's top left corner in the window. */
  position: { x: number; y: number };
  onClose: () => void;
}

/** A menu that grows upwards from the caret. */
export function InlineMenu({ label, hasHeading, rows, filter, position, onClose }: InlineMenuProps) {
  const menuRef = useRef<HTMLDivElement>(null);
  const { selectedIndex, setSelectedIndex } = useInlineMenuKeyboard({
    itemCount: rows.length,
    filter,
    menuRef,
    onCommit: (index) => rows[index]?.onSelect(),
    onClose,
  });
  const menuId = useId();
  const rowId = (row: InlineMenuRow) => `${menuId}-${row.key}`;
  const selected = rows[selectedIndex];
  const selectedId = selected && rowId(selected);

  // The focus stays in the text box, from which a screen reader learns what Enter would take.
  useEffect(() => {
    const textBox = document.activeElement;
    if (!textBox || !selectedId) return;
    textBox.setAttribute('aria-controls', menuId);
    textBox.setAttribute('aria-activedescendant', selectedId);
    return () => {
      textBox.removeAttribute('aria-controls');
      textBox.removeAttribute('aria-activedescendant');
    };
  }, [menuId, selectedId]);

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
          id={menuId}
          role="listbox"
          aria-label={label}
          className="max-h-60 scroll-py-1 overflow-y-auto p-1"
        >
          {rows.map((row, index) => (
            <button
              key={row.key}
              id={rowId(row)}
              type="button"
              role="option"
              tabIndex={-1}
              aria-selected={index === selectedIndex}
              data-menu-index={index}
              data-selected={index === selectedIndex}
              className={cn(MENU_ROW, COMPACT_ROW, 'w-full py-1.5 aria-selected:bg-foreground/6')}
              onMouseMove={() => setSelectedIndex(index)}
              onMouseDown={(event) => event.preventDefault()}
              onClick={row.onSelect}
            >
              {row.icon}
              <span className="truncate">{row.text}</span>
              {row.isActive && <Check className="ml-auto" />}
            </button>
          ))}
        </div>
      )}
    </div>,
    document.body,
  );
}
