/*
 * Listens on the document, since the focus is never in the menu itself. Keys move or commit the
 * selection through the callbacks, and a press of the mouse outside the menu closes it.
 */
import { type RefObject, useEffect } from 'react';
import { useLatest } from '../../ui/use-latest';

interface InlineMenuKeyboardOptions {
  itemCount: number;
  selectedIndex: number;
  menuRef: RefObject<HTMLElement | null>;
  onSelectionChange: (index: number) => void;
  onCommit: (index: number) => void;
  onClose: () => void;
}

/** Drives an open menu from the keyboard while the focus stays in the input. */
export function useInlineMenuKeyboard(options: InlineMenuKeyboardOptions): void {
  const { menuRef } = options;
  // Read at event time, so the listeners stay registered while rows and callbacks change with each
  // render.
  const latest = useLatest(options);

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      const { itemCount, selectedIndex, onSelectionChange, onCommit } = latest.current;
      // Enter without a chosen row is left to the input, but Tab then takes the first row.
      if (event.isComposing || itemCount === 0 || (event.key === 'Enter' && selectedIndex < 0)) return;
      const current = Math.max(selectedIndex, 0);
      if (event.key === 'Enter' || event.key === 'Tab') onCommit(current);
      else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
        // Wraps at both ends: of 3 rows, Down goes from 2 to 0 and Up from 0 to 2. From -1, Down
        // gives 0 and Up gives 2.
        const index = (event.key === 'ArrowDown' ? selectedIndex + 1 : current + itemCount - 1) % itemCount;
        onSelectionChange(index);
        menuRef.current?.querySelector(`[data-menu-index="${index}"]`)?.scrollIntoView({ block: 'nearest' });
      } else return;
      event.preventDefault();
    }
    function onMouseDown({ target }: MouseEvent): void {
      if (target instanceof Node && !menuRef.current?.contains(target)) latest.current.onClose();
    }
    document.addEventListener('keydown', onKeyDown);
    document.addEventListener('mousedown', onMouseDown);
    return () => {
      document.removeEventListener('keydown', onKeyDown);
      document.removeEventListener('mousedown', onMouseDown);
    };
  }, [latest, menuRef]);
}
