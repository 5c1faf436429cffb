import { useEffect, useState } from 'react';
import { isFocusFree } from '../../ui/focus-rest';

/** Longer than the gap between two keys of a sentence. */
export const TYPING_PAUSE_MS = 700;

/** Enough for who looks for each key, or sees only now that the words do not arrive. */
const STRAY_PAUSE_MS = 1500;

/**
 * True once the user has paused or clicked. A form that opens in the middle of a sentence, or over a menu, must not take
 * keys that were meant for those. The same holds when the sentence goes on after a moment's thought: call `onStrayLetter`
 * for a key that means nothing to the form.
 */
export function useTypingPause(): [hasPaused: boolean, onStrayLetter: () => void] {
  const [pauseMs, setPauseMs] = useState(() => (isFocusFree() ? 0 : TYPING_PAUSE_MS));
  useEffect(() => {
    if (!pauseMs) return;
    const end = () => setPauseMs(0);
    let timer = setTimeout(end, pauseMs);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(end, pauseMs);
    };
    window.addEventListener('keydown', wait, true);
    window.addEventListener('pointerdown', end, true);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('keydown', wait, true);
      window.removeEventListener('pointerdown', end, true);
    };
  }, [pauseMs]);
  return [pauseMs === 0, () => setPauseMs(STRAY_PAUSE_MS)];
}
