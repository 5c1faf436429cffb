/** The elements that have had the focus or asked for it, the latest last. */
let trail: HTMLElement[] = [];

const MAX_LENGTH = 50;

function remember(target: EventTarget | null): void {
  // A menu may still be fading out when the dialog that it opened closes.
  if (!(target instanceof HTMLElement) || target.closest('[data-radix-menu-content]')) return;
  trail = [...trail.filter((element) => element.isConnected && element !== target), target].slice(
    -MAX_LENGTH,
  );
}

export function recordFocusTrail(): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  document.addEventListener('focusin', ({ target }) => remember(target), { signal });
  // A screen that appears under an open dialog asks for the focus, but the dialog takes it back before it arrives.
  document.addEventListener('focusout', ({ relatedTarget }) => remember(relatedTarget), { signal });
  return () => listening.abort();
}

/**
 * For a dialog that has closed. Dialogs are opened by hotkeys and by menu rows as often as by a button, so the focus
 * goes back to the latest element that is still there, unless the dialog's action has already put it somewhere.
 */
export function returnFocus(): void {
  if (document.activeElement !== document.body) return;
  trail.findLast((element) => element.isConnected)?.focus({ preventScroll: true });
}
