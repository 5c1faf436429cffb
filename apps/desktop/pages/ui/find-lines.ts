/**
 * Each with the blanks behind it, which any two texts have in common. Not parted are "3.50" and "bo@example.com": halves of
 * two would make a sum or an address that nobody wrote.
 */
const WORD_START =
  /(?<=[^\S\n])(?=\S)|(?=\n)|(?<=\n)|(?=[,;.:!?]+(?:\s|$))|(?<=\p{Ideographic})|(?=\p{Ideographic})/u;
export const wordsOf = (text: string) => text.split(WORD_START);

/** With more, as in a long table with a new column, to compare them all could take seconds. */
const MAX_PAIRS = 250_000;

/** Two rows of a table also have their bars in common. */
const namesIn = (line: string) =>
  new Set(wordsOf(line).flatMap((word) => (/[\p{L}\p{N}]/u.test(word) ? word.trim() : [])));

/**
 * Remarks on pupils share most of their words, and only the name tells whose one is. So a word that each text has in one line
 * alone weighs 1, and others far less.
 */
function weighNames(texts: readonly Set<string>[][]): Map<string, number> {
  const weights = new Map<string, number>();
  for (const lines of texts)
    for (const [name, all] of Map.groupBy(
      lines.flatMap((names) => [...names]),
      (name) => name,
    ))
      weights.set(name, Math.min(weights.get(name) ?? 1, 1 / all.length ** 2));
  return weights;
}

/**
 * Where each line of `before` is in `after`: the one in its place with a word that no other line has, or the one that has
 * most in common with it, or else the one that replaces it. One that was deleted is nowhere.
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

  /** Between two lines that are the same, where there are as many as before. */
  function pairInPlace(isPair: (from: number, to: number) => boolean): void {
    const found = new Map(places);
    let from = 0;
    let to = 0;
    for (const next of [...before.keys(), before.length]) {
      const end = next < before.length ? found.get(next) : after.length;
      if (end === undefined) continue;
      const isReplaced = next - from === end - to;
      for (; isReplaced && from < next; from++, to++) if (isPair(from, to)) pair(from, to);
      from = next + 1;
      to = end + 1;
    }
  }
  const names = [old, now].map((lines) => lines.map(namesIn));
  const weights = weighNames(names);
  const weigh = (name: string) => weights.get(name) ?? 0;
  const sum = (found: number[]) => found.reduce((all, weight) => all + weight, 0);
  const [linesBefore = [], linesAfter = []] = names.map((lines) =>
    lines.map((found) => ({ names: found, weight: sum([...found].map(weigh)) })),
  );
  const weighCommon = (from: number, to: number) =>
    [...(linesBefore[from]?.names ?? [])].flatMap((name) =>
      linesAfter[to]?.names.has(name) ? weigh(name) : [],
    );
  pairInPlace((from, to) => weighCommon(from, to).includes(1));

  const changed = [...linesBefore.entries()].filter(([from]) => !places.has(from));
  const others = [...linesAfter.entries()].filter(([to]) => !taken.has(to));
  const isLong = changed.length * others.length > MAX_PAIRS;
  const alike = (isLong ? [] : changed).flatMap(([from, line]) =>
    others.flatMap(([to, other]) => {
      const likeness = (2 * sum(weighCommon(from, to))) / (line.weight + other.weight);
      return likeness >= 0.5 ? { from, to, likeness } : [];
    }),
  );
  for (const { from, to } of alike.sort((one, other) => other.likeness - one.likeness)) pair(from, to);
  pairInPlace(() => true);

  const order = [...before.keys()].flatMap((line) => places.get(line) ?? []);
  return { places, isInOrder: order.every((place, index) => place >= (order[index - 1] ?? 0)) };
}
