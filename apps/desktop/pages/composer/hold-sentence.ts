import { holdTyping } from '../ui/hold-typing';

/** Longer than a moment's thought in mid-sentence. */
const PAUSE_MS = 1500;

/**
 * Keeps the rest of a sentence whose field has just made way for a form, until the user pauses or turns to the form: with
 * the mouse, or a key that writes nothing.
 */
export function holdSentence(): ReturnType<typeof holdTyping> {
  const { typed, release } = holdTyping();
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let timer = setTimeout(release, PAUSE_MS);

  function follow({ key }: KeyboardEvent): void {
    if (/^(Arrow|Tab|Escape)/.test(key)) release();
    // Digits and Enter do not prolong it: they may be an answer that came too soon.
    if (!/^\D$/u.test(key)) return;
    clearTimeout(timer);
    timer = setTimeout(release, PAUSE_MS);
  }
  window.addEventListener('keydown', follow, options);
  window.addEventListener('pointerdown', release, options);
  void typed.then(() => {
    listening.abort();
    clearTimeout(timer);
  });
  return { typed, release };
}
