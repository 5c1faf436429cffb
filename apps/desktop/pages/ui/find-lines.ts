/**
 * Each with the blanks behind it, which any two texts have in common. Not parted are "3.50" and "bo@example.com": halves of
 * two would make a sum or an address that nobody wrote.
 */
const WORD_START =
  /(?<=[^\S\n])(?=\S)|(?=\n)|(?<=\n)|(?=[,;.:!?]+(?:\s|$))|(?<=\p{Ideographic})|(?=\p{Ideographic})/u;
export const wordsOf = (text: string) => text.split(WORD_START);

/** With more, as in a long table with a new column, to compare them all could take seconds. */
const MAX_PAIRS = 250_000;

/** What tells a line from the next. Two rows of a table have their bars in common. */
const namesIn = (line: string) =>
  new Set(wordsOf(line).flatMap((word) => (/[\p{L}\p{N}]/u.test(word) ? word.trim() : [])));

/**
 * Where each line of `before` is in `after`: the one with at least half of its words, or else the one that replaces it
 * between the same two others. One that was deleted is nowhere.
 */
export function findLines(
  before: string[],
  after: string[],
): { places: Map<number, number>; isInOrder: boolean } {
  const places = new Map<number, number>();
  const taken = new Set<number>();
  function pair(from: number, to: number): void {
    if (places.has(from) || taken.has(to)) return;
    places.set(from, to);
    taken.add(to);
  }
  const textOf = (line = '') => line.trim().replace(/\s+/g, ' ');
  const [old = [], now = []] = [before, after].map((lines) => lines.map(textOf));
  // From both ends: of several that read the same, each is the one in its place.
  for (let line = 0; line < old.length && old[line] === now[line]; line++) pair(line, line);
  for (let up = 1; up <= old.length && old.at(-up) === now.at(-up); up++)
    pair(old.length - up, now.length - up);
  const moved = Map.groupBy(
    [...now.keys()].filter((to) => !taken.has(to)),
    (to) => now[to],
  );
  for (const [from, line] of old.entries()) {
    const to = places.has(from) ? undefined : moved.get(line)?.shift();
    if (to !== undefined) pair(from, to);
  }

  const [changed = [], others = []] = [[before, places] as const, [after, taken] as const].map(
    ([lines, found]) =>
      [...lines.entries()].flatMap(([index, line]) =>
        found.has(index) ? [] : { index, names: namesIn(line) },
      ),
  );
  const isLong = changed.length * others.length > MAX_PAIRS;
  const alike = (isLong ? [] : changed).flatMap(({ index: from, names }) =>
    others.flatMap(({ index: to, names: found }) => {
      const common = [...names].filter((name) => found.has(name)).length;
      const likeness = (2 * common) / (names.size + found.size);
      return likeness >= 0.5 ? { from, to, likeness } : [];
    }),
  );
  for (const { from, to } of alike.sort((one, other) => other.likeness - one.likeness)) pair(from, to);

  let from = 0;
  let to = 0;
  for (const next of [...before.keys(), before.length]) {
    const end = next < before.length ? places.get(next) : after.length;
    if (end === undefined) continue;
    const isReplaced = next - from === end - to;
    for (; isReplaced && from < next; from++, to++) pair(from, to);
    from = next + 1;
    to = end + 1;
  }

  const order = [...before.keys()].flatMap((line) => places.get(line) ?? []);
  return { places, isInOrder: order.every((place, index) => place >= (order[index - 1] ?? 0)) };
}
