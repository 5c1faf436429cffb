import { diffArrays } from 'diff';

/** Neither in "3.50" nor in "bo@example.com": halves of two would make a sum or a person that nobody wrote. */
const BETWEEN_WORDS = /(\s+|[,;.:!?]+(?=\s|$)|\p{Ideographic})/u;
const wordsOf = (text: string) => text.split(BETWEEN_WORDS).filter(Boolean);

/** `text` stands in place of the words from `start` to `end`. */
interface Change {
  start: number;
  end: number;
  text: string;
}

function listChanges(before: string[], after: string): Change[] {
  const changes: Change[] = [];
  let at = 0;
  for (const { value, added, removed } of diffArrays(before, wordsOf(after))) {
    const last = changes.at(-1);
    const text = added ? value.join('') : '';
    // What replaces words follows them.
    if (added && last?.end === at) last.text = text;
    else if (added || removed) changes.push({ start: at, end: at + (added ? 0 : value.length), text });
    if (!added) at += value.length;
  }
  return changes;
}

/**
 * Makes the changes that turned `before` into `typed` also in `revised`. Where both have changed the same words, the typed
 * ones stand.
 */
export function retype(before: string, typed: string, revised: string): string {
  if (!before.trim()) return [typed, revised].filter((text) => text.trim()).join(', ');
  const words = wordsOf(before.trimEnd());
  const own = listChanges(words, typed);
  const others = listChanges(words, revised).filter(
    ({ start, end }) => !own.some((change) => start < change.end && change.start < end),
  );
  let at = 0;
  let both = '';
  for (const { start, end, text } of [...own, ...others].sort((a, b) => a.start - b.start || a.end - b.end)) {
    both += words.slice(at, start).join('') + text;
    at = end;
  }
  return both + words.slice(at).join('');
}
