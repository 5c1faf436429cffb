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

/** Does so in the same line, or in the one that stands in its place. */
export function matchPlaces(before: string, after: string): (offset: number) => number {
  const [old = [], now = []] = [before, after].map(linesOf);
  const places = findLines(
    old.map(([line]) => line),
    now.map(([line]) => line),
  );
  const taken = new Set(places);
  return (offset) => {
    const from = old.findLastIndex(({ index }) => index <= offset);
    const above = places.findLastIndex((place, line) => line <= from && place !== undefined);
    let to = places[above] ?? -1;
    for (let line = above; line < from && to + 1 < now.length && !taken.has(to + 1); line++) to++;
    const [line, other] = [old[from], now[to]];
    if (!line || !other) return matchWords(before, after)(offset);
    const below = Math.max(offset - line.index - line[0].length, 0);
    const place = other.index + matchWords(line[0], other[0])(offset - line.index - below) + below;
    // Not every text keeps the empty lines.
    return Math.min(place, (now[to + 1]?.index ?? after.length + 1) - 1);
  };
}
