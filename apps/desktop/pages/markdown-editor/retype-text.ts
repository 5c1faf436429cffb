import { combineChanges } from './combine-changes';

/**
 * Each with the blanks behind it, which any two texts have in common. Not parted are "3.50" and "bo@example.com": halves of
 * two would make a sum or an address that nobody wrote.
 */
const WORD_START =
  /(?<=[^\S\n])(?=\S)|(?=\n)|(?<=\n)|(?=[,;.:!?]+(?:\s|$))|(?<=\p{Ideographic})|(?=\p{Ideographic})/u;
const wordsOf = (text: string) => text.split(WORD_START);

const gapOf = (line?: string) => /\n+$/.exec(line ?? '')?.[0] ?? '';

function retypeWords(before: string, typed: string, revised: string): string | undefined {
  const { pieces, clash } = combineChanges(wordsOf(before), wordsOf(typed), wordsOf(revised), true);
  return clash ? undefined : pieces.join('');
}

/** Where each line of `before` is in `after`: the one with most of its words, or else the one that stands in its place. */
function findLines(before: string[], after: string[]): Map<number, number> {
  const [old = [], now = []] = [before, after].map((lines) =>
    lines.map((line) => wordsOf(line).flatMap((word) => word.trim() || [])),
  );
  const found = new Map<number, number>();
  const taken = new Set<number>();
  function pair(from: number, to: number): void {
    if (found.has(from) || taken.has(to) || !now[to]) return;
    found.set(from, to);
    taken.add(to);
  }
  // A long table would take seconds if each of its rows were compared with all others.
  const same = Map.groupBy(now.keys(), (to) => now[to]?.join(' '));
  for (const [from, words] of old.entries()) pair(from, same.get(words.join(' '))?.shift() ?? -1);
  const alike = old.flatMap((words, from) =>
    now.flatMap((others, to) => {
      if (found.has(from) || taken.has(to)) return [];
      const common = words.filter((word) => others.includes(word)).length;
      const likeness = (2 * common) / (words.length + others.length);
      return likeness > 0.5 ? { from, to, likeness } : [];
    }),
  );
  for (const { from, to } of alike.sort((one, other) => other.likeness - one.likeness)) pair(from, to);
  for (const from of old.keys()) {
    const above = from > 0 ? found.get(from - 1) : -1;
    if (above !== undefined) pair(from, above + 1);
  }
  return found;
}

/**
 * Makes the changes that turned `before` into `typed` also in `revised`, word by word. Where both have changed the same words,
 * or the lines are in another order, it does so in each line for itself, and one in which both have stands as it was typed.
 */
export function retypeText(before: string, typed: string, revised: string): string {
  if (revised === before) return typed;
  const text = before.trimEnd();
  const [gap = '\n'] = /\n+(?=.*$)/.exec(revised.trimEnd()) ?? [];
  /** Each with the empty lines below it. The last one may get another below it. */
  const [old = [], own = [], now = []] = [text, typed, revised].map(
    (each): string[] => `${each}${gap}`.match(/[^\n]*\n+/g) ?? [],
  );
  const places = findLines(old, now);
  const order = [...old.keys()].flatMap((line) => places.get(line) ?? []);
  const isInOrder = order.every((place, index) => place >= (order[index - 1] ?? 0));
  const whole = isInOrder ? retypeWords(text, typed, revised) : undefined;
  if (whole !== undefined) return whole;

  const origins = findLines(own, old);
  const kept = new Set(origins.values());
  /** Below each, and above them all, with the typed ones that follow it. */
  const lines = ['', ...now].map((line) => [line]);
  for (const [from, to] of places) if (!kept.has(from)) lines[to + 1]?.splice(0);
  let above = lines[0];
  for (const [index, line] of own.entries()) {
    const from = origins.get(index) ?? -1;
    const to = places.get(from);
    if (to !== undefined) {
      above = lines[to + 1];
      above?.splice(0, 1, retypeWords(old[from] ?? '', line, now[to] ?? '') ?? line);
    } else if (line.trim() !== old[from]?.trim() && !now.includes(line)) above?.push(line);
  }
  // The last row of a table is not the last where others have been added to it, which an empty line would part from it.
  for (const [from, to] of places) {
    const last = lines[to + 1]?.pop();
    if (last === undefined) continue;
    const isAsBefore = gapOf(last) === gapOf(old[from]);
    lines[to + 1]?.push(isAsBefore ? last.replace(/\n+$/, gapOf(now[to])) : last);
  }
  const retyped = lines.flat().join('');
  return retyped.endsWith(gap) ? retyped.slice(0, -gap.length) : retyped;
}
