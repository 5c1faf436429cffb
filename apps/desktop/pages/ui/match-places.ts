import { diffWordsWithSpace } from 'diff';

/** With more, the text is another one, and to compare it all could take seconds. */
const MAX_WORD_EDITS = 1000;

/** Answers which offset of `after` is beside the words that one of `before` stands beside, or behind what replaced them. */
export function matchPlaces(before: string, after: string): (offset: number) => number {
  const changes = diffWordsWithSpace(before, after, { maxEditLength: MAX_WORD_EDITS }) ?? [];
  function findPlace(offset: number): number {
    let from = 0;
    let to = 0;
    for (const { value, added, removed } of changes) {
      const kept = removed ? 0 : value.length;
      if (!added && offset <= from + kept) return to + Math.max(offset - from, 0);
      if (!added) from += value.length;
      to += kept;
    }
    return after.length;
  }
  return (offset) => {
    // A blank that no word follows yet would be taken for one between any two words.
    const isLast = !before.charAt(offset).trim();
    const end = isLast ? before.slice(0, offset).replace(/[^\S\n]+$/, '').length : offset;
    const place = findPlace(end);
    const blanks = before.slice(end, offset);
    return after.startsWith(blanks, place) ? place + blanks.length : place;
  };
}
