/**
 * Each with the blanks behind it, which any two texts have in common. Not parted are "3.50" and "bo@example.com": halves of
 * two would make a sum or an address that nobody wrote.
 */
const WORD_START =
  /(?<=[^\S\n])(?=\S)|(?=\n)|(?<=\n)|(?=[,;.:!?]+(?:\s|$))|(?<=\p{Ideographic})|(?=\p{Ideographic})/u;
export const wordsOf = (text: string) => text.split(WORD_START);

export const isHeading = (line: string) => /^\s*#|[:：][*_]*\s*$/.test(line);

/** A bullet, a bar, the box of a task, or the number of a paragraph, which changes with those above it. */
const MARKER = /^(?:\W*\d+[.)]\s|[-*+|>#\s]+)(?:\[[ x]\]\s)?/;

/** More words than a line needs to begin as no other does. */
const MAX_NAME_WORDS = 12;

interface Line {
  index: number;
  /** In the later text, once it is found there. */
  place?: number;
  text: string;
  isHeading: boolean;
  words: string[];
  /** The words that no other line has. */
  own: string[];
  /** How it begins, as far as no other line does. */
  name?: string;
  /** Where in the text it is looked for. */
  part: string;
}

function readLine(line: string, index: number): Line {
  const text = line.trim().replace(/\s+/g, ' ');
  const words = wordsOf(text.toLowerCase().replace(MARKER, '')).map((word) => word.trim());
  return { index, text, isHeading: isHeading(line), words, own: [], part: '' };
}

/** Answers whether no two lines of a text have the same. */
function findOwn(texts: Line[][], listAll: (line: Line) => string[]): (said: string) => boolean {
  const shared = new Set<string>();
  for (const lines of texts) {
    const seen = new Set<string>();
    for (const line of lines)
      for (const said of new Set(listAll(line))) (seen.has(said) ? shared : seen).add(said);
  }
  return (said) => !shared.has(said);
}

function nameLines(texts: Line[][]): void {
  const isOwnWord = findOwn(texts, ({ words }) => words);
  for (const line of texts.flat())
    line.own = line.words.filter((word) => /\p{L}/u.test(word) && isOwnWord(word));
  let nameless = texts;
  for (let length = 1; length <= MAX_NAME_WORDS; length++) {
    const startOf = ({ words }: Line) => words.slice(0, length).join(' ');
    const isOwnStart = findOwn(nameless, (line) => [startOf(line)]);
    for (const line of nameless.flat()) {
      const start = startOf(line);
      // Many a sentence begins with "The" or "We".
      if (isOwnStart(start) && (length > 1 || isOwnWord(start))) line.name = start;
    }
    nameless = nameless.map((lines) => lines.filter(({ name }) => name === undefined));
  }
}

/** The line that has most of its own words. */
function findLike({ own, part }: Line, others: Map<string, Line>): Line | undefined {
  const like = own.flatMap((word) => others.get(word) ?? []).filter((other) => other.part === part);
  return like.find((line) => like.filter((other) => other === line).length > like.length / 2);
}

/**
 * Where each line of `before` is in `after`. It is known by its name, which is how it alone begins, and never by what other
 * lines say, too: those of a list of people or prices are all alike. What has no name is known by the lines around it.
 */
export function findLines(before: string[], after: string[]): (number | undefined)[] {
  const texts = [before, after].map((lines) => lines.map(readLine));
  nameLines(texts);
  const listMissing = () => texts.map((lines) => lines.filter(({ place }) => place === undefined));

  function pair(line: Line, other: Line): void {
    line.place = other.index;
    other.place = other.index;
  }
  /** Pairs those with the same key in their old order, if there are as many as before. */
  function pairBy(
    keyOf: (line: Line) => string | undefined,
    isSame = (_line: Line, _other: Line) => true,
  ): void {
    const [old, now] = listMissing().map((lines) =>
      Map.groupBy(
        lines.filter((line) => keyOf(line) !== undefined),
        (line) => `${line.part} ${keyOf(line)}`,
      ),
    );
    for (const [key, lines] of old ?? []) {
      const others = now?.get(key) ?? [];
      for (const [index, other] of lines.length === others.length ? others.entries() : []) {
        const line = lines[index];
        if (line && isSame(line, other)) pair(line, other);
      }
    }
  }
  /** Pairs the first and the last ones of each part as long as they read the same. */
  function pairEnds(isMeant = (_line: Line) => true): void {
    const [old, now] = listMissing().map((lines) => Map.groupBy(lines.filter(isMeant), ({ part }) => part));
    for (const [part, lines] of old ?? []) {
      const others = now?.get(part) ?? [];
      for (const end of [0, -1]) {
        while (lines.length && lines.at(end)?.text === others.at(end)?.text) {
          const [[line], [other]] = [lines.splice(end, 1), others.splice(end, 1)];
          if (line && other) pair(line, other);
        }
      }
    }
  }
  /** A part begins below each such line. */
  function divide(isStart: (line: Line) => boolean): void {
    for (const [side, lines] of texts.entries()) {
      let part = '';
      for (const line of lines) {
        line.part = part;
        if (isStart(line)) part = `${line.place ?? `${side}:${line.index}`}`;
      }
    }
  }
  const isKnown = ({ place }: Line) => place !== undefined;
  const nameOf = ({ name }: Line) => name;

  pairBy((line) => (line.isHeading ? line.name : undefined));
  divide((line) => line.isHeading && isKnown(line));
  pairEnds((line) => line.isHeading);
  divide((line) => line.isHeading);
  pairBy(nameOf);

  // What was written anew stands between the same lines.
  divide((line) => line.isHeading || isKnown(line));
  pairEnds();
  const [old = new Map<string, Line>(), now = old] = listMissing().map(
    (lines) => new Map(lines.flatMap((line) => line.own.map((word) => [word, line]))),
  );
  for (const line of new Set(old.values())) {
    const other = findLike(line, now);
    if (other && findLike(other, old) === line) pair(line, other);
  }
  pairBy(
    (line) => `${line.isHeading}`,
    (line, other) => !line.name || !other.name,
  );

  // What is no longer below its heading has moved.
  divide(() => false);
  pairBy(nameOf);
  return texts[0]?.map(({ place }) => place) ?? [];
}
