import { type Position, positionOf, restFocus } from './focus-rest';

/** The elements that have had the focus or asked for it, the latest last. */
let trail: HTMLElement[] = [];
/** The latest of them in the page itself, under any dialog or popover. */
let place: { element: HTMLElement; position: Position } | undefined;
let isUsingKeys = false;

const MAX_LENGTH = 50;

/** The browser's own ":focus-visible" also holds for who has typed something and then clicks. */
export const isUsingKeyboard = () => isUsingKeys;

/** A hotkey can open a dialog over a menu. The page behind both is inert, so only the menu can have the focus back. */
const openMenu = () => document.querySelector<HTMLElement>('[data-radix-menu-content][data-state="open"]');

function remember(target: EventTarget | null): void {
  // A menu may still be fading out when the dialog that it opened closes.
  if (!(target instanceof HTMLElement) || target.closest('[data-radix-menu-content]')) return;
  trail = [...trail.filter((element) => element.isConnected && element !== target), target].slice(
    -MAX_LENGTH,
  );
  if (!target.closest('[role="dialog"], [data-radix-popper-content-wrapper]'))
    place = { element: target, position: positionOf(target) };
}

/** Keeps a keyboard user where they were when the focused control has gone: its card sent, its row deleted. */
function keepPlace(): boolean {
  if (!isUsingKeys || document.activeElement !== document.body || openMenu()) return false;
  return place !== undefined && !place.element.checkVisibility() && restFocus(place.position);
}

export function recordFocusTrail(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  // A screen that moves the focus itself goes first.
  const keepPlaceSoon = () => requestAnimationFrame(keepPlace);
  // A control may go after it has lost the focus, by being disabled or to its own menu. Then only its size tells.
  const departures = new ResizeObserver(keepPlaceSoon);

  function handleFocusIn({ target }: FocusEvent): void {
    remember(target);
    departures.disconnect();
    if (place) departures.observe(place.element);
  }

  function handleFocusOut({ relatedTarget }: FocusEvent): void {
    // A screen that appears under an open dialog asks for the focus, but the dialog takes it back before it arrives.
    if (relatedTarget) remember(relatedTarget);
    else keepPlaceSoon();
  }

  function handleInput({ type }: Event): void {
    isUsingKeys = type === 'keydown';
  }

  document.addEventListener('focusin', handleFocusIn, { signal });
  document.addEventListener('focusout', handleFocusOut, { signal });
  for (const type of ['keydown', 'pointerdown'])
    window.addEventListener(type, handleInput, { capture: true, signal });
  return () => {
    listening.abort();
    departures.disconnect();
  };
}

/**
 * For a dialog that has closed. Dialogs are opened by hotkeys and by menu rows as often as by a button, so the focus
 * goes back to the latest element that can still have it, unless the dialog's action has already put it somewhere.
 */
export function returnFocus(): void {
  if (document.activeElement !== document.body || keepPlace()) return;
  const canHaveIt = (element: HTMLElement) =>
    element.isConnected && !element.matches(':disabled, [inert], [inert] *');
  (openMenu() ?? trail.findLast(canHaveIt))?.focus({ preventScroll: true });
}
