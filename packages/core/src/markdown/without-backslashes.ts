import { meaningForAll } from './meaning-for-all';

/** The backslashes of a path stay: it has two for each, or for none. */
const ESCAPED = /\\\\|\\([!-/:-@[\]-`{-~])(?:\\\1)*/g;
const MARK = /(?<=^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?\d*)\\([-+*.)])[ \t\u00a0]/gm;
/** As in a line of dashes or underscores, and in "15." */
const SIGNS_ALONE = /(?<=^[ \t>]*\d*)\\(?:\\?[^\\\s\p{L}\p{N}])+(?=[ \t]*$)/gmu;
const LINE_START = /^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?$/;

const withoutSlashes = (signs: string) => signs.replaceAll('\\', '');
const wordsForAll = (text: string) => meaningForAll(text).replace(/[ \u00a0]/g, '');

function withFewBackslashes(block: string): string {
  const words = wordsForAll(block);
  let text = block;
  function take(...spellings: string[]): void {
    text = spellings.find((each) => each !== text && wordsForAll(each) === words) ?? text;
  }
  take(text.replace(MARK, '$1\u00a0'));
  take(text.replace(SIGNS_ALONE, (signs) => `${withoutSlashes(signs)}\u00a0`));
  // The last first: without that of its "]", the "[" of "\[1\]: https://a.example" would need none.
  const signs = [...text.matchAll(ESCAPED)].flatMap(([, each]) => each ?? []).reverse();
  for (const sign of new Set(signs)) {
    const written = text;
    const withBare = (blank: string) =>
      written.replace(ESCAPED, (escaped, each, start: number) => {
        if (each !== sign) return escaped;
        const before = written.slice(written.lastIndexOf('\n', start) + 1, start);
        return (LINE_START.test(before) ? blank : '') + withoutSlashes(escaped);
      });
    take(withBare(''), withBare('\u00a0'));
  }
  return text;
}

/**
 * One who takes the text as it stands would see a backslash. Those before a sign stay where any reader of Markdown needs one.
 * Behind the mark of a list, behind a line of signs, and before another sign that begins a line, a no-break space does as well.
 */
export function withoutBackslashes(markdown: string): string {
  const text = markdown
    .split(/(\n{2,})/)
    .map((block) => (block.includes('\\') ? withFewBackslashes(block) : block))
    .join('');
  return wordsForAll(text) === wordsForAll(markdown) ? text : markdown;
}
