/**
 * Turns one key press in a list into a decision, without touching the DOM or any state: the caller
 * passes the key, the active index and what the list supports, and gets back the next index and an
 * action to carry out. Movement keys are tried first, and only a key that moves nothing is looked
 * up as an action on the active item. An orientation picks which arrow keys count.
 */
export type ListboxOrientation = 'vertical' | 'horizontal' | 'both';

interface ListboxKeyInput {
  key: string;
  shiftKey: boolean;
  activeIndex: number;
  itemCount: number;
  orientation: ListboxOrientation;
  wrap: boolean;
  hasExtendSelection: boolean;
  hasDelete: boolean;
  hasContextMenu: boolean;
}

interface ListboxKeyResult {
  nextIndex: number;
  handled: boolean;
  isExtendSelection: boolean;
  action: 'none' | 'navigate' | 'extend' | 'activate' | 'delete' | 'contextmenu';
}

const VERTICAL_STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };
const HORIZONTAL_STEPS: Record<string, number> = { ArrowRight: 1, ArrowLeft: -1 };
const STEPS = {
  vertical: VERTICAL_STEPS,
  horizontal: HORIZONTAL_STEPS,
  both: { ...VERTICAL_STEPS, ...HORIZONTAL_STEPS },
};

/**
 * Undefined means that the key does not move at all, which differs from a move that ends where it
 * began.
 */
function moveTarget({ key, activeIndex, itemCount, orientation, wrap }: ListboxKeyInput): number | undefined {
  if (key === 'Home') return 0;
  if (key === 'End') return itemCount - 1;
  const step = STEPS[orientation][key];
  if (!step) return undefined;
  // Adding the count keeps the left side from going negative: from 0 with ArrowUp and 3 items, (0
  // - 1 + 3) % 3 is 2. Without wrapping the index stays at 0.
  return wrap
    ? (activeIndex + step + itemCount) % itemCount
    : Math.min(Math.max(activeIndex + step, 0), itemCount - 1);
}

function itemAction({
  key,
  shiftKey,
  hasDelete,
  hasContextMenu,
}: ListboxKeyInput): ListboxKeyResult['action'] {
  if (key === 'Enter' || key === ' ') return 'activate';
  if (hasDelete && (key === 'Delete' || key === 'Backspace')) return 'delete';
  if (hasContextMenu && (key === 'ContextMenu' || (key === 'F10' && shiftKey))) return 'contextmenu';
  return 'none';
}

export function resolveListboxKey(input: ListboxKeyInput): ListboxKeyResult {
  const unmoved = { nextIndex: input.activeIndex, isExtendSelection: false };
  // An empty list handles no key, which also keeps the modulo from dividing by zero.
  if (input.itemCount === 0) return { ...unmoved, handled: false, action: 'none' };

  const nextIndex = moveTarget(input);
  if (nextIndex === undefined) {
    const action = itemAction(input);
    return { ...unmoved, handled: action !== 'none', action };
  }

  const isExtendSelection = input.shiftKey && input.hasExtendSelection;
  const move = isExtendSelection ? 'extend' : 'navigate';
  // A movement key at the edge is still handled, with action "none", so the caller can hold back
  // the browser's scrolling.
  return {
    nextIndex,
    handled: true,
    isExtendSelection,
    action: nextIndex === input.activeIndex ? 'none' : move,
  };
}
