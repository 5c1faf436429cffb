import { type RefObject, useEffect, useState } from 'react';
import { useLatest } from '../../ui/use-latest';

interface InlineMenuKeyboardOptions {
  itemCount: number;
  filter: string;
  menuRef: RefObject<HTMLElement | null>;
  onCommit: (index: number) => void;
  onClose: () => void;
}

/** Drives an open menu from the keyboard while the focus stays in the input. */
export function useInlineMenuKeyboard(options: InlineMenuKeyboardOptions) {
  const { filter, menuRef } = options;
  const [selection, setSelection] = useState({ filter, index: 0 });
  if (selection.filter !== filter) setSelection({ filter, index: 0 });
  const selectedIndex = selection.index;
  const latest = useLatest({ ...options, selectedIndex });

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      const { itemCount, filter, selectedIndex, onCommit } = latest.current;
      if (event.isComposing || itemCount === 0) return;
      if (event.key === 'Enter' || event.key === 'Tab') onCommit(selectedIndex);
      else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
        const index = (selectedIndex + (event.key === 'ArrowDown' ? 1 : itemCount - 1)) % itemCount;
        setSelection({ filter, index });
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

  return { selectedIndex, setSelectedIndex: (index: number) => setSelection({ filter, index }) };
}
