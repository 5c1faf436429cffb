import { diffWordsWithSpace } from 'diff';

/** With more, the text is another one, and to compare it all could take seconds. */
const MAX_WORD_EDITS = 1000;

/** As many parts of a document as end and begin between two rows of a table, or lines of a text. */
const GAPS = ['\n'.repeat(6), '\n'];

function linesOf(text: string, gap: string): { line: string; start: number }[] {
  let next = 0;
  return text.split(gap).map((line) => {
    // Beside the last row stands what ends the table.
    const start = next + line.search(/[^\n]|$/);
    next += line.length + gap.length;
    return { line: line.replace(/^\n+|\n+$/g, ''), start };
  });
}

/** In the same row or line, wherever it is now, if there is only one like it. */
function findInLine(before: string, after: string, offset: number): number | undefined {
  for (const gap of GAPS) {
    const lines = linesOf(before, gap);
    const own = lines.find(({ line, start }) => start <= offset && offset <= start + line.length);
    if (!own?.line.trim()) continue;
    const isSame = ({ line }: { line: string }) => line === own.line;
    const [found, another] = linesOf(after, gap).filter(isSame);
    if (found && !another && lines.filter(isSame).length === 1) return found.start + offset - own.start;
  }
  return undefined;
}

/**
 * Answers which offset of `after` is in the same line as one of `before`, or else beside the words that it stood beside, or
 * behind what replaced them.
 */
export function matchPlaces(before: string, after: string): (offset: number) => number {
  let changes: ReturnType<typeof diffWordsWithSpace> | undefined;
  function findPlace(offset: number): number {
    changes ??= diffWordsWithSpace(before, after, { maxEditLength: MAX_WORD_EDITS }) ?? [];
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
    const inLine = findInLine(before, after, offset);
    if (inLine !== undefined) return inLine;
    // A blank that no word follows yet would be taken for one between any two words.
    const isLast = !before.charAt(offset).trim();
    const end = isLast ? before.slice(0, offset).replace(/[^\S\n]+$/, '').length : offset;
    const place = findPlace(end);
    const blanks = before.slice(end, offset);
    return after.startsWith(blanks, place) ? place + blanks.length : place;
  };
}
