import { holdTyping } from '../ui/hold-typing';

/** Longer than a moment's thought in mid-sentence. */
const PAUSE_MS = 1500;

const MOVE = /^(Arrow|Tab|Escape)/;
/** With nothing written yet, only a letter can begin a sentence. */
const NO_BEGINNING = /^(Arrow|Tab|Escape|Enter|\P{L}$)/u;

/**
 * Keeps a sentence whose field has just made way for a form, or the rest of it if it `isBegun`, until the user pauses or,
 * without typing on, turns to the form: with the mouse, or a key that writes nothing.
 */
export function holdSentence(isBegun: boolean): ReturnType<typeof holdTyping> {
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  let isTypingOn = false;

  function follow(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey } = event;
    if (!isTypingOn && (isBegun ? MOVE : NO_BEGINNING).test(key)) {
      release();
      return;
    }
    // Meant for the text. With Control, Enter would send the question unanswered.
    if (key === 'Enter' || MOVE.test(key)) {
      event.preventDefault();
      event.stopPropagation();
    }
    // Digits and Enter do not prolong it: they may be an answer that came too soon.
    if (ctrlKey || metaKey || !/^\D$/u.test(key)) return;
    isTypingOn = true;
    clearTimeout(timer);
    timer = setTimeout(release, PAUSE_MS);
  }
  // Before the keys are held, so that the one that turns to the form still gets there.
  window.addEventListener('keydown', follow, options);
  const { typed, release } = holdTyping();
  let timer = setTimeout(release, PAUSE_MS);
  window.addEventListener('pointerdown', release, options);
  void typed.then(() => {
    listening.abort();
    clearTimeout(timer);
  });
  return { typed, release };
}
