/** A chip in a text is not editable itself. */
export const TEXT = 'input, textarea, [contenteditable]:not([contenteditable=false])';
const BUTTON = 'a, button, label, select, summary, [role=button], [role=option], [role^=menuitem]';

/** Also an element of a frame, which belongs to its own realm. */
export function isElement(target: EventTarget | null): target is Element {
  return target !== null && 'closest' in target;
}

function isButton({ target }: Event): boolean {
  if (!isElement(target) || target.closest(TEXT)) return false;
  return target.closest(BUTTON)?.matches('[data-stepper]') === false;
}

let isStray = false;

/** Whether the latest press was the second of a double click on a button. */
export const isStrayPress = () => isStray;

/**
 * The second click of a double click, and the repeats of a held key, press no button: neither the same one again nor what
 * has come under the pointer or the focus since. One that is meant to be pressed again and again, as for the next page or a
 * closer look, has `data-stepper`.
 */
export function dropStrayPresses(page = document): () => void {
  const listening = new AbortController();
  /** Not by a click that only closed a menu. */
  let isPressed = false;

  function drop(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
  }

  function handleMouse(event: MouseEvent): void {
    if (event.type === 'mousedown') {
      if (event.detail === 1) isPressed = isButton(event);
      isStray = event.detail === 2 && isPressed;
    }
    if (isStray && event.detail === 2) drop(event);
  }

  function handleKey(event: KeyboardEvent): void {
    if (event.repeat && (event.key === 'Enter' || event.key === ' ') && isButton(event)) drop(event);
  }

  // On the document and not on the window, since open dialogs listen here for presses beside them.
  const options = { capture: true, signal: listening.signal };
  for (const type of ['mousedown', 'click', 'auxclick'] as const)
    page.addEventListener(type, handleMouse, options);
  page.addEventListener('keydown', handleKey, options);
  return () => listening.abort();
}
