const TEXT = 'input, textarea, [contenteditable]';
const BUTTON = 'a, button, label, select, summary, [role=button], [role=option], [role^=menuitem]';

/** Also an element of a frame, which belongs to its own realm. */
export function isElement(target: EventTarget | null): target is Element {
  return target !== null && 'closest' in target;
}

function buttonOf({ target }: Event): Element | null {
  return isElement(target) && !target.closest(TEXT) ? target.closest(BUTTON) : null;
}

function isButton(event: Event): boolean {
  return buttonOf(event)?.matches('[data-stepper]') === false;
}

/** Nobody sees a change and holds back a press sooner than that. */
const REACTION_MS = 500;

/** Whether a press on `page` was meant for a button that has just gone, unpressed, from under the resting pointer. */
function watchPointer(page: Document, options: AddEventListenerOptions): (press: MouseEvent) => boolean {
  let pointer = { x: -1, y: -1 };
  let under: EventTarget | null = null;
  let button: Element | null = null;
  let goneAt = Number.NEGATIVE_INFINITY;

  function stillStands(element: Element): boolean {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    return left <= pointer.x && pointer.x <= right && top <= pointer.y && pointer.y <= bottom;
  }

  page.addEventListener('mousemove', ({ clientX: x, clientY: y }) => (pointer = { x, y }), options);
  // The browser sends it also when the page has moved and not the pointer.
  page.addEventListener(
    'mouseover',
    (event) => {
      under = event.target;
      const next = buttonOf(event);
      if (next === button) return;
      if (event.clientX !== pointer.x || event.clientY !== pointer.y) goneAt = Number.NEGATIVE_INFINITY;
      else if (button && !stillStands(button)) goneAt = event.timeStamp;
      button = next;
    },
    options,
  );
  // Whoever scrolls a list moves its buttons on purpose.
  page.addEventListener(
    'scroll',
    ({ target }) => {
      if (!(target as Node).contains(under as Node | null)) return;
      button = null;
      goneAt = Number.NEGATIVE_INFINITY;
    },
    options,
  );

  return (press) => {
    // It has had its press, so what takes its place may have the next.
    button = null;
    return press.timeStamp - goneAt < REACTION_MS;
  };
}

let isStray = false;

/** Whether the latest press was meant for a button that stood there before, or was the second of a double click on one. */
export const isStrayPress = () => isStray;

/**
 * A press counts for what stood there when it was meant. Therefore the first one after a button has gone by itself from
 * under the pointer, the second click of a double click, and the repeats of a held key press no button: neither the same
 * one again nor what has come under the pointer or the focus since. One that is meant to be pressed again and again, as for
 * the next page or a closer look, has `data-stepper`.
 */
export function dropStrayPresses(page = document): () => void {
  const listening = new AbortController();
  // On the document and not on the window, since open dialogs listen here for presses beside them.
  const options = { capture: true, signal: listening.signal };
  const isLate = watchPointer(page, options);
  /** Not by a click that only closed a menu. */
  let isPressed = false;

  function drop(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
  }

  function handleMouse(event: MouseEvent): void {
    if (event.type === 'mousedown') {
      if (event.detail === 1) isPressed = isButton(event);
      isStray = (isLate(event) && isButton(event)) || (event.detail === 2 && isPressed);
    }
    // The keyboard and screen readers click without a pointer, which has no detail.
    if (isStray && event.detail > 0) drop(event);
  }

  function handleKey(event: KeyboardEvent): void {
    if (event.repeat && (event.key === 'Enter' || event.key === ' ') && isButton(event)) drop(event);
  }

  for (const type of ['mousedown', 'click', 'auxclick'] as const)
    page.addEventListener(type, handleMouse, options);
  page.addEventListener('keydown', handleKey, options);
  return () => listening.abort();
}
