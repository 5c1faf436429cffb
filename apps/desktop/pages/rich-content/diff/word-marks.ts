import type { DiffLine } from '@ostral/core/blocks/unified-diff';
import { diffWordsWithSpace } from 'diff';
import type { ColouredToken } from './highlight-protocol';

/** Offsets into a line's text; the end is excluded. */
type Range = [start: number, end: number];

/** Lines that differ by more words than this are rewrites, in which marks would only be noise. */
const MAX_WORD_EDITS = 40;

function compareWords(before: string, after: string): [removed: Range[], added: Range[]] {
  const removed: Range[] = [];
  const added: Range[] = [];
  let oldAt = 0;
  let newAt = 0;
  for (const change of diffWordsWithSpace(before, after, { maxEditLength: MAX_WORD_EDITS }) ?? []) {
    const { length } = change.value;
    if (change.removed) removed.push([oldAt, oldAt + length]);
    if (change.added) added.push([newAt, newAt + length]);
    if (!change.added) oldAt += length;
    if (!change.removed) newAt += length;
  }
  return [removed, added];
}

/** The changed words of each line. Removed lines are paired, in order, with the added lines that follow them. */
export function changedWords(lines: DiffLine[]): Map<DiffLine, Range[]> {
  const marks = new Map<DiffLine, Range[]>();
  let unpaired: DiffLine[] = [];
  for (const [index, line] of lines.entries()) {
    if (line.kind === 'context' || (line.kind === 'deletion' && lines[index - 1]?.kind !== 'deletion'))
      unpaired = [];
    if (line.kind === 'deletion') unpaired.push(line);
    const partner = line.kind === 'addition' ? unpaired.shift() : undefined;
    if (!partner) continue;
    const [removed, added] = compareWords(partner.text, line.text);
    marks.set(partner, removed).set(line, added);
  }
  return marks;
}

/** Cuts a line's coloured runs at the edges of its changed words. */
export function splitAtMarks(tokens: ColouredToken[], marks: Range[] = []) {
  const edges = marks.flat();
  let offset = 0;
  return tokens.flatMap((token) => {
    const from = offset;
    offset += token.text.length;
    const starts = [from, ...edges.filter((edge) => edge > from && edge < offset)];
    return [...new Set(starts)].map((start, index, cuts) => ({
      ...token,
      start,
      text: token.text.slice(start - from, (cuts[index + 1] ?? offset) - from),
      changed: marks.some(([markStart, markEnd]) => start >= markStart && start < markEnd),
    }));
  });
}
