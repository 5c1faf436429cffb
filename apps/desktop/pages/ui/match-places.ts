import { diffWordsWithSpace } from 'diff';
import { findLines } from './find-lines';

/** With more, the text is another one, and to compare it all could take seconds. */
const MAX_WORD_EDITS = 1000;

const linesOf = (text: string) => [...text.matchAll(/[^\n]+/g)];

/** Answers which offset of `after` is beside the words that one of `before` stands beside, or behind what replaced them. */
function matchWords(before: string, after: string): (offset: number) => number {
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

/** Does so in the whole text, or in the line that the offset is in where the lines are in another order. */
export function matchPlaces(before: string, after: string): (offset: number) => number {
  const [old = [], now = []] = [before, after].map(linesOf);
  const { places, isInOrder } = findLines(
    old.map(([line]) => line),
    now.map(([line]) => line),
  );
  if (isInOrder) return matchWords(before, after);
  return (offset) => {
    const from = old.findLastIndex(({ index }) => index <= offset);
    const line = old[from];
    const other = now[places.get(from) ?? -1];
    if (!line || !other) return matchWords(before, after)(offset);
    const below = Math.max(offset - line.index - line[0].length, 0);
    return other.index + matchWords(line[0], other[0])(offset - line.index - below) + below;
  };
}
