const isTextField = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'));

function typeKey(text: string, { key, repeat }: KeyboardEvent): string | undefined {
  if (key.length === 1) return text + key;
  if (key === 'Backspace') return text.slice(0, -1);
  // The Enter that pressed a button may still be held.
  if (key === 'Enter') return repeat ? text : `${text}\n`;
  return undefined;
}

/**
 * Keeps what is typed from now on, until a text field gets the focus or it is released. For a screen that is about to
 * show its own field.
 */
export function holdTyping(): {
  typed: Promise<string>;
  release: () => void;
} {
  const { promise: typed, resolve } = Promise.withResolvers<string>();
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let text = '';
  const release = () => {
    listening.abort();
    resolve(text);
  };

  function hold(event: KeyboardEvent): void {
    const next = event.ctrlKey || event.metaKey || event.altKey ? undefined : typeKey(text, event);
    if (next === undefined) return;
    // A space must not press the button that has just been clicked, nor a letter land in the screen that is left.
    event.preventDefault();
    event.stopPropagation();
    text = next;
  }
  window.addEventListener('keydown', hold, options);
  window.addEventListener('focusin', ({ target }) => isTextField(target) && release(), options);
  return { typed, release };
}
