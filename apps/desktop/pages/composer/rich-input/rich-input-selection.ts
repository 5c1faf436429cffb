import { selectedRangeIn } from './rich-input-content';

/** Chips cannot be selected like text, so they are marked by hand. */
export function highlightSelectedBadges(root: HTMLElement): void {
  const selection = document.getSelection();
  const range = selection?.rangeCount && !selection.isCollapsed ? selection.getRangeAt(0) : undefined;
  for (const badge of root.querySelectorAll('.mention-badge'))
    badge.toggleAttribute('data-selected', range?.intersectsNode(badge) ?? false);
}

/** Nothing on an empty line, where a caret has no box. */
export function getCaretRect(root: HTMLElement): DOMRect | undefined {
  const rect = selectedRangeIn(root)?.getBoundingClientRect();
  return rect && rect.height > 0 ? rect : undefined;
}
