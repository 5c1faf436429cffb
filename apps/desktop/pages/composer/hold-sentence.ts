import { holdTyping } from '../ui/hold-typing';

/** Longer than a moment's thought in mid-sentence. */
const PAUSE_MS = 1500;

/**
 * Keeps the rest of a sentence whose field has just made way for a form, until the user pauses or, without typing on,
 * turns to the form: with the mouse, or a key that writes nothing.
 */
export function holdSentence(): ReturnType<typeof holdTyping> {
  const { typed, release } = holdTyping();
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let timer = setTimeout(release, PAUSE_MS);
  let isTypingOn = false;

  function follow(event: KeyboardEvent): void {
    const isMove = /^(Arrow|Tab|Escape)/.test(event.key);
    // Meant for the text. With Control, Enter would send the question unanswered.
    if (event.key === 'Enter' || (isMove && isTypingOn)) {
      event.preventDefault();
      event.stopPropagation();
    } else if (isMove) release();
    // Digits and Enter do not prolong it: they may be an answer that came too soon.
    if (!/^\D$/u.test(event.key)) return;
    isTypingOn = true;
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
