import { combineChanges, holds } from '../markdown-editor/combine-changes';

/** Neither in "3.50" nor in "bo@example.com": halves of two would make a sum or a person that nobody wrote. */
const BETWEEN_WORDS = /(\s+|[,;.:!?]+(?=\s|$)|\p{Ideographic})/u;
const wordsOf = (text: string) => text.split(BETWEEN_WORDS).filter(Boolean);

/**
 * Makes the changes that turned `before` into `typed` also in `revised`. Where both have changed the same words, the typed
 * ones stand.
 */
export function retype(before: string, typed: string, revised: string): string {
  if (!before.trim()) {
    const [own, other] = [wordsOf(typed.trim()), wordsOf(revised.trim())];
    if (holds(own, other)) return typed;
    return holds(other, own) ? revised : `${typed}, ${revised}`;
  }
  return combineChanges(wordsOf(before.trimEnd()), wordsOf(typed), wordsOf(revised)).text;
}
