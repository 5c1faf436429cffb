import { combineChanges, listChanges } from './combine-changes';

/**
 * Each with the blanks behind it, which any two texts have in common. Not parted are "3.50" and "bo@example.com": halves of
 * two would make a sum or an address that nobody wrote.
 */
const WORD_START =
  /(?<=[^\S\n])(?=\S)|(?=\n)|(?<=\n)|(?=[,;.:!?]+(?:\s|$))|(?<=\p{Ideographic})|(?=\p{Ideographic})/u;
const wordsOf = (text: string) => text.split(WORD_START);

const isOnce = (lines: readonly string[], line: string) => lines.indexOf(line) === lines.lastIndexOf(line);

/** Makes the changes to `old` in the lines that stand in `revised` as well, wherever that is. Not all may do. */
function retypeLines(old: string[], typed: string[], revised: string[]): string | undefined {
  const lines = revised.map((line) => [line]);
  const find = (line?: string) =>
    line !== undefined && isOnce(old, line) && isOnce(revised, line)
      ? lines[revised.indexOf(line)]
      : undefined;
  for (const { start, end, pieces } of listChanges(old, typed)) {
    const [first, ...others] = old.slice(start, end).map(find);
    const above = find(old[start - 1]);
    const below = find(old[end]);
    if (first && others.every((other) => other)) {
      first.splice(0, first.length, ...pieces);
      for (const other of others) other?.splice(0);
    } else if (start < end) return undefined;
    else if (above) above.push(...pieces);
    else if (below) below.unshift(...pieces);
    else return undefined;
  }
  return lines.flat().join('\n');
}

function haveMoved(old: string[], revised: string[]): boolean {
  const places = old.flatMap((line) =>
    isOnce(old, line) && isOnce(revised, line) && revised.includes(line) ? revised.indexOf(line) : [],
  );
  return places.some((place, index) => place < (places[index - 1] ?? 0));
}

/**
 * Makes the changes that turned `before` into `typed` also in `revised`: in the same lines, or word by word where those have
 * changed. A line in which both have changed the same words stands as it was typed, and so does the whole text where the
 * lines are in another order: a word could get into one that it does not belong to.
 */
export function retypeText(before: string, typed: string, revised: string): string {
  if (revised === before) return typed;
  const old = before.trimEnd();
  const [oldLines = [], typedLines = [], revisedLines = []] = [old, typed, revised].map((text) =>
    text.split('\n'),
  );
  const retyped = retypeLines(oldLines, typedLines, revisedLines);
  if (retyped !== undefined) return retyped;
  if (haveMoved(oldLines, revisedLines)) return typed;
  const { pieces, clash } = combineChanges(wordsOf(old), wordsOf(typed), wordsOf(revised));
  return clash ? combineChanges(oldLines, typedLines, revisedLines).pieces.join('\n') : pieces.join('');
}
