/**
 * Each with the blanks behind it, which any two texts have in common. Not parted are "3.50" and "bo@example.com": halves of
 * two would make a sum or an address that nobody wrote.
 */
const WORD_START =
  /(?<=[^\S\n])(?=\S)|(?=\n)|(?<=\n)|(?=[,;.:!?]+(?:\s|$))|(?<=\p{Ideographic})|(?=\p{Ideographic})/u;
export const wordsOf = (text: string) => text.split(WORD_START);

/** With more, as in a long table with a new column, to compare them all could take seconds. */
const MAX_PAIRS = 250_000;

/** Where each line of `before` is in `after`: the one with most of its words, or else the one that stands in its place. */
export function findLines(
  before: string[],
  after: string[],
): { places: Map<number, number>; isInOrder: boolean } {
  const [old = [], now = []] = [before, after].map((lines) =>
    lines.map((line) => wordsOf(line).flatMap((word) => word.trim() || [])),
  );
  const places = new Map<number, number>();
  const taken = new Set<number>();
  function pair(from: number, to: number): void {
    if (places.has(from) || taken.has(to) || !now[to]) return;
    places.set(from, to);
    taken.add(to);
  }
  const same = Map.groupBy(now.keys(), (to) => now[to]?.join(' '));
  for (const [from, words] of old.entries()) pair(from, same.get(words.join(' '))?.shift() ?? -1);

  const changed = [...old.entries()].filter(([from]) => !places.has(from));
  const others = [...now.entries()].flatMap(([to, words]) =>
    taken.has(to) ? [] : { to, found: new Set(words) },
  );
  const isLong = changed.length * others.length > MAX_PAIRS;
  const alike = (isLong ? [] : changed).flatMap(([from, words]) =>
    others.flatMap(({ to, found }) => {
      const common = words.filter((word) => found.has(word)).length;
      const likeness = (2 * common) / (words.length + (now[to]?.length ?? 0));
      return likeness > 0.5 ? { from, to, likeness } : [];
    }),
  );
  for (const { from, to } of alike.sort((one, other) => other.likeness - one.likeness)) pair(from, to);
  for (const from of old.keys()) pair(from, from > 0 ? Number(places.get(from - 1)) + 1 : 0);

  const order = [...old.keys()].flatMap((from) => places.get(from) ?? []);
  return { places, isInOrder: order.every((place, index) => place >= (order[index - 1] ?? 0)) };
}
