import { typedPattern } from '@ostral/core/text/typed-pattern';
import { create } from 'zustand';

/** "Agree-" and "ment" on the next line are one word, and so are "third-" and "party". */
const HYPHENATION = String.raw`(?:[-‐\u00ad]?(?<=[-‐\u00ad])\n)?`;

/** Finds words that follow each other, also over the end of a line. */
export function phrasePattern(words: string, flags = 'i'): RegExp {
  return new RegExp(
    words
      .split(/\s+/)
      .map((word) => typedPattern(word, HYPHENATION))
      .join('\\s+'),
    flags,
  );
}

/** What the user looks for in the page. Whatever is drawn only near the view is also drawn where it holds that. */
export const useSoughtText = create<{ pattern: RegExp | null }>(() => ({ pattern: null }));
