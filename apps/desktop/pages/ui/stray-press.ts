import { CONTROL } from './focus-rest';

const controlUnder = ({ target }: Event) =>
  target instanceof Element ? target.closest(`${CONTROL}, [role=option]`) : null;

/** What the first press fell on. Beside all controls it at most closes a menu or a dialog, so the next one is meant. */
let pressed: Element | null = null;
let isStray = false;

/** Whether the latest press was the second of a double click and fell on something else than the first. */
export const isStrayPress = () => isStray;

/**
 * Drops the second press of a double click where another control has come under the pointer: what lay below a menu or a
 * dialog that has closed, the next row of a list, or a dialog that has opened.
 */
export function dropStrayPresses(): () => void {
  const listening = new AbortController();

  function drop(event: MouseEvent): void {
    event.preventDefault();
    event.stopPropagation();
  }

  function handlePress(event: MouseEvent): void {
    isStray = event.detail === 2 && pressed !== null && controlUnder(event) !== pressed;
    if (isStray) drop(event);
    else if (event.detail < 2) pressed = controlUnder(event);
  }

  function handleClick(event: MouseEvent): void {
    if (isStray && event.detail === 2) drop(event);
  }

  // On the document and not on the window, since open dialogs listen here for presses beside them.
  const options = { capture: true, signal: listening.signal };
  document.addEventListener('mousedown', handlePress, options);
  document.addEventListener('click', handleClick, options);
  return () => listening.abort();
}
