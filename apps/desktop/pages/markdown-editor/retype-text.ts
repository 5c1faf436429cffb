import { findLines, isHeading, wordsOf } from '../ui/find-lines';
import { combineChanges } from './combine-changes';

/** Makes the changes that turned `before` into `typed` also in `revised`. Where they clash, the typed ones stand. */
type Merge = (before: string, typed: string, revised: string) => { text: string; clash: boolean };

const mergePieces =
  (piecesOf: (line: string) => string[]): Merge =>
  (before, typed, revised) => {
    if (typed === before) return { text: revised, clash: false };
    const { pieces, clash } = combineChanges(piecesOf(before), piecesOf(typed), piecesOf(revised), true);
    return { text: clash ? typed : pieces.join(''), clash };
  };

/** A line that both have changed stands as it was typed. */
export const keepTyped = mergePieces((line) => line.split(/(?=\n)/));

const mergeWords = mergePieces(wordsOf);

/** Word by word, in each cell of a row for itself. */
const mergeLine: Merge = (before, typed, revised) => {
  const [old = [], own = [], now = []] = [before, typed, revised].map((line) => line.split(/(?<=\|)/));
  if (own.length !== old.length || own.length !== now.length) return mergeWords(before, typed, revised);
  const cells = own.map((cell, column) => mergeWords(old[column] ?? '', cell, now[column] ?? ''));
  const clash = cells.some((cell) => cell.clash);
  return { text: clash ? typed : cells.map(({ text }) => text).join(''), clash };
};

interface Line {
  text: string;
  /** Who alone has it. */
  by?: 'user' | 'other';
}

const isChanged = (before = '', after = '') => before.trim() !== after.trim();

/**
 * Puts what `lines` lack of `others` below the same heading as there, and below the same line, or below what has replaced
 * that.
 */
function addMissing(lines: Line[], others: (Line | undefined)[]): void {
  const headings = new Set([...lines, ...others].filter((line) => line && isHeading(line.text)));
  const findEnd = (heading: number) => {
    const next = lines.findIndex((line, index) => index > heading && headings.has(line));
    return next < 0 ? lines.length : next;
  };
  let [heading, above, end] = [-1, -1, findEnd(-1)];
  for (const [index, line] of others.entries()) {
    if (!line) continue;
    const place = lines.indexOf(line);
    if (headings.has(line)) {
      if (place < 0) lines.splice(end, 0, line);
      heading = place < 0 ? end : place;
      above = heading;
      end = findEnd(heading);
    } else if (place >= 0) {
      if (place > heading && place < end) above = place;
    } else {
      const isSame = ({ text, by }: Line) => by !== line.by && !isChanged(text, line.text);
      const added = lines.slice(above + 1, end);
      const shared = added.findIndex((other) => !other.by || isSame(other));
      // What both have added in one place is one.
      if (added[shared]?.by) above += shared + 1;
      else {
        if (index > 0 && !others[index - 1]) above += shared < 0 ? added.length : shared;
        lines.splice(++above, 0, line);
        end++;
      }
    }
  }
}

const gapOf = (line?: string) => /\n+$/.exec(line ?? '')?.[0] ?? '';

const isInOrder = (places: (number | undefined)[]) =>
  places
    .filter((place) => place !== undefined)
    .every((place, index, order) => place >= (order[index - 1] ?? 0));

/** In each line for itself. They clash also where one has deleted what the other has changed. */
export function mergeTexts(
  before: string,
  typed: string,
  revised: string,
  merge = mergeLine,
): ReturnType<Merge> {
  if (revised === before) return { text: typed, clash: false };
  const [gap = '\n'] = /\n+(?=.*$)/.exec(revised.trimEnd()) ?? [];
  /** Each with the empty lines below it. The last one may get another below it. */
  const [old = [], own = [], now = []] = [before, typed, revised].map(
    (each): string[] => `${each}${gap}`.match(/[^\n]*\n+/g) ?? [],
  );
  const [places, origins] = [findLines(old, now), findLines(own, old)];
  const found = new Set(places);
  const theirs = now.map((text, to): Line | undefined => ({ text, by: found.has(to) ? undefined : 'other' }));
  let clash = false;
  const kept = new Set(origins);
  for (const [from, to] of places.entries()) {
    if (to === undefined || kept.has(from)) continue;
    clash ||= isChanged(old[from], now[to]);
    theirs[to] = undefined;
  }
  /** Those of `theirs`, as far as they are there. */
  const mine = own.map((line, index): Line | undefined => {
    const from = origins[index] ?? -1;
    const to = places[from] ?? -1;
    const both = theirs[to];
    if (both) {
      const merged = merge(old[from] ?? '', line, now[to] ?? '');
      clash ||= merged.clash;
      both.text = merged.text;
      return both;
    }
    if (!isChanged(old[from], line)) return undefined;
    clash ||= from >= 0;
    return { text: line, by: 'user' };
  });
  // What the user has typed keeps its heading.
  for (const [index, line] of mine.entries()) {
    const heading = line?.by ? own.findLastIndex((text, above) => above < index && isHeading(text)) : -1;
    const text = own[heading];
    if (text) mine[heading] ??= { text, by: 'user' };
  }

  // Lines that the user has put into another order stay in it.
  const [all, others] = isInOrder(origins) ? [theirs, mine] : [mine, theirs];
  const lines = all.filter((line) => line !== undefined);
  addMissing(lines, others);
  // The last row of a table is not the last where others have been added to it, which an empty line would part from it.
  for (const [from, to = -1] of places.entries()) {
    let last = theirs[to];
    if (!last) continue;
    for (let below = lines.indexOf(last) + 1; lines[below]?.by === 'user'; below++)
      last = lines[below] ?? last;
    if (gapOf(last.text) === gapOf(old[from])) last.text = last.text.replace(/\n+$/, gapOf(now[to]));
  }
  const text = lines.map((line) => line.text).join('');
  return { text: text.endsWith(gap) ? text.slice(0, -gap.length) : text, clash };
}

export const retypeText = (...texts: Parameters<Merge>) => mergeTexts(...texts).text;
export const retypeLine = (...lines: Parameters<Merge>) => mergeLine(...lines).text;
