/*
 * Keeps one active index for a list and hands out the props that make its container and rows
 * follow it. A key press on a row or on the container goes through `resolveListboxKey`, whose
 * answer either calls back with the item or moves the index and, if wanted, the focus. Rows
 * register their elements by id as they mount, so that focus and context menus can find them. The
 * caller must spread both sets of props, and ids must be unique within the list.
 */
import { type KeyboardEvent, useState } from 'react';
import { type ListboxOrientation, resolveListboxKey } from './resolve-listbox-key';

interface ListboxOptions<Item> {
  items: readonly Item[];
  getId: (item: Item, index: number) => string;
  orientation?: ListboxOrientation;
  wrap?: boolean;
  initialIndex?: number;
  enabled?: boolean;
  moveFocus?: boolean;
  onNavigate?: (item: Item, index: number) => void;
  onActivate?: (item: Item, index: number) => void;
  onDelete?: (item: Item, index: number) => void;
  onContextMenu?: (item: Item, index: number, element: HTMLElement) => void;
  onExtendSelection?: (index: number) => void;
}

/** Roving keyboard navigation: the list is one tab stop, and the arrow keys move within it. */
export function useListboxNavigation<Item>({
  items,
  getId,
  orientation = 'vertical',
  wrap = true,
  initialIndex = 0,
  enabled = true,
  moveFocus = true,
  onNavigate,
  onActivate,
  onDelete,
  onContextMenu,
  onExtendSelection,
}: ListboxOptions<Item>) {
  const [storedIndex, storeIndex] = useState(initialIndex);
  // The map is changed in place and never replaced, so a row that mounts causes no further render.
  const [elements] = useState(() => new Map<string, HTMLElement>());
  // A list that shrinks from three rows to two pulls a stored 2 down to 1; an empty list gives 0,
  // where there is no item.
  const activeIndex = Math.max(0, Math.min(storedIndex, items.length - 1));
  // React renders again at once when state is set during render, and the condition ends that after
  // one round. The old index is given up: a list that grows back does not return to it.
  if (activeIndex !== storedIndex) storeIndex(activeIndex);
  const activeItem = items[activeIndex];
  const activeId = activeItem === undefined ? undefined : getId(activeItem, activeIndex);

  // A row passes its own index as `from`, so the key acts on the row that has the focus even if
  // the active index differs.
  function handleKeyDown(event: KeyboardEvent, from = activeIndex): void {
    if (!enabled) return;
    const { handled, action, nextIndex } = resolveListboxKey({
      key: event.key,
      shiftKey: event.shiftKey,
      activeIndex: from,
      itemCount: items.length,
      orientation,
      wrap,
      hasExtendSelection: onExtendSelection !== undefined,
      hasDelete: onDelete !== undefined,
      hasContextMenu: onContextMenu !== undefined,
    });
    const item = items[nextIndex];
    // Keys that mean nothing to the list go on to the browser and to outer handlers untouched.
    if (!handled || item === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    // A held key moves on and on, but must not open or delete one item after another.
    if (event.repeat && (action === 'activate' || action === 'delete')) return;

    const id = getId(item, nextIndex);
    const element = elements.get(id);
    if (action === 'activate') onActivate?.(item, nextIndex);
    if (action === 'delete') onDelete?.(item, nextIndex);
    // The menu needs an element to belong to, so it is skipped for a row that has not mounted one.
    if (action === 'contextmenu' && element) onContextMenu?.(item, nextIndex, element);
    if (action !== 'extend' && action !== 'navigate') return;

    storeIndex(nextIndex);
    if (action === 'extend') onExtendSelection?.(nextIndex);
    else onNavigate?.(item, nextIndex);
    // Waiting a frame lets the row render with its new tab index first. The element is looked up
    // only then, as it may have been replaced or removed.
    if (moveFocus) requestAnimationFrame(() => elements.get(id)?.focus());
  }

  return {
    activeIndex,
    setActiveIndex(index: number): void {
      // An index out of range is ignored, not clamped.
      if (index >= 0 && index < items.length) storeIndex(index);
    },
    focusActiveItem(): void {
      if (activeId !== undefined) elements.get(activeId)?.focus();
    },
    getItemProps(item: Item, index: number) {
      const id = getId(item, index);
      return {
        id: `item-${id}`,
        role: 'option',
        tabIndex: index === activeIndex ? 0 : -1,
        'aria-selected': index === activeIndex,
        // React passes null when the row unmounts, which keeps removed elements out of the map.
        ref(element: HTMLElement | null): void {
          if (element) elements.set(id, element);
          else elements.delete(id);
        },
        /** Keys typed in a control inside the item are left to that control. */
        onKeyDown(event: KeyboardEvent): void {
          if (event.target === event.currentTarget) handleKeyDown(event, index);
        },
        // React's focus event bubbles, so focusing a control inside a row makes that row active
        // too.
        onFocus: () => storeIndex(index),
      };
    },
    getContainerProps: () => ({
      role: 'listbox',
      'aria-activedescendant': activeId === undefined ? undefined : `item-${activeId}`,
      onKeyDown(event: KeyboardEvent): void {
        // A key that bubbles up from inside an item was left to a control there.
        const item = event.target instanceof Element && event.target.closest('[role="option"]');
        if (!item) handleKeyDown(event);
      },
    }),
  };
}
