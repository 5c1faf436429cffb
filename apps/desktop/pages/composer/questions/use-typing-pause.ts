import { useEffect, useState } from 'react';
import { isTypingTarget } from '../../keyboard/typing';

/** Longer than the gap between two keys of a sentence. */
export const TYPING_PAUSE_MS = 700;

/**
 * True once the user has paused or clicked. A form that opens in the middle of a sentence must not take the rest of it
 * for answers.
 */
export function useTypingPause(): boolean {
  const [hasPaused, setPaused] = useState(() => !isTypingTarget(document.activeElement));
  useEffect(() => {
    if (hasPaused) return;
    const end = () => setPaused(true);
    let timer = setTimeout(end, TYPING_PAUSE_MS);
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(end, TYPING_PAUSE_MS);
    };
    window.addEventListener('keydown', wait, true);
    window.addEventListener('pointerdown', end, true);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('keydown', wait, true);
      window.removeEventListener('pointerdown', end, true);
    };
  }, [hasPaused]);
  return hasPaused;
}
