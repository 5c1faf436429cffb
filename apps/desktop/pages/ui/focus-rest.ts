/**
 * Where the focus rests once its control has gone: on a box nearby, from which Tab goes on. Never on another control,
 * since a second Enter would then send the next card or delete the next row.
 */

const RESTING = 'data-focus-resting';
export const CONTROL = 'a, button, input, select, summary, textarea, [contenteditable], [role][tabindex]';
const TAB_STOP = `:is(${CONTROL}):not(:disabled, [tabindex="-1"], [inert] *)`;

/** Whether no control has the focus, so that taking it interrupts nobody. */
export function isFocusFree(): boolean {
  const { activeElement, body } = document;
  return !activeElement || activeElement === body || activeElement.hasAttribute(RESTING);
}

/** Where an element stands, and where each box around it does, innermost first. */
export type Position = readonly { parent: HTMLElement; index: number }[];

export function positionOf(element: Element): Position {
  const parent = element.parentElement;
  if (!parent || parent === document.body) return [];
  return [{ parent, index: [...parent.children].indexOf(element) }, ...positionOf(parent)];
}

function lendTabIndex(box: HTMLElement): () => void {
  box.tabIndex = -1;
  box.setAttribute(RESTING, '');
  return () => {
    box.removeAttribute('tabindex');
    box.removeAttribute(RESTING);
  };
}

function restOn(box: HTMLElement): boolean {
  // It has to lead to a control, but the main pane will do even while its next screen is loading.
  if (!box.matches(`main, [tabindex], :has(${TAB_STOP})`)) return false;
  const takeBack = box.hasAttribute('tabindex') ? undefined : lendTabIndex(box);
  box.focus({ preventScroll: true });
  const isResting = document.activeElement === box;
  if (!isResting) takeBack?.();
  else if (takeBack) box.addEventListener('blur', takeBack, { once: true });
  return isResting;
}

/** Tries what now stands at the position, what stands before it and the box around them, and so on outwards. */
export function restFocus(position: Position): boolean {
  return position.some(({ parent, index }) => {
    if (!parent.checkVisibility()) return false;
    const neighbours = [parent.children[index], parent.children[index - 1]].filter(
      (box) => !box?.matches(CONTROL),
    );
    return [...neighbours, parent].some((box) => box instanceof HTMLElement && restOn(box));
  });
}
