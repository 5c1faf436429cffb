import { combineChanges } from './combine-changes';

/** Neither in "3.50" nor in "bo@example.com": halves of two would make a sum or an address that nobody wrote. */
const BETWEEN_WORDS = /(\s+|[,;.:!?]+(?=\s|$)|\p{Ideographic})/u;
const wordsOf = (text: string) => text.split(BETWEEN_WORDS).filter(Boolean);

/** Makes the changes that turned `before` into `typed` also in `revised`, word by word. */
export function retypeText(before: string, typed: string, revised: string): string {
  if (revised === before) return typed;
  return combineChanges(wordsOf(before.trimEnd()), wordsOf(typed), wordsOf(revised)).pieces.join('');
}
