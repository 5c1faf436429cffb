import { meaningForAll } from './meaning-for-all';

/** The backslashes of a path stay: it has two for each, or for none. */
const ESCAPED = /\\\\|\\([!-/:-@[\]-`{-~])(?:\\\1)*/g;
const ESCAPED_MARK = /(?<=^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?\d*)\\([-+*.)])[ \t\u00a0]/gm;
const LINE_START = /(?:^|\n)[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)?$/;
/** As in a line of dashes or underscores. */
const SIGNS_ALONE = /^[^\s\p{L}\p{N}]+(?=[ \t]*(?:\n|$))/u;
/** Of the signs to be tried, times the length of the text that is read anew for each. */
const MAX_EFFORT = 100_000;

const withBareSigns = (text: string) =>
  text.replace(ESCAPED, (written, sign) => (sign ? written.replaceAll('\\', '') : written));
const wordsForAll = (text: string) => meaningForAll(text).replace(/[ \u00a0]/g, '');

function withFewBackslashes(written: string): string {
  const meaning = wordsForAll(written);
  const isSame = (text: string) => wordsForAll(text) === meaning;
  const marked = written.replace(ESCAPED_MARK, '$1\u00a0');
  const block = isSame(marked) ? marked : written;
  const bare = withBareSigns(block);
  if (isSame(bare)) return bare;
  const signs = [...block.matchAll(ESCAPED)].filter(([, sign]) => sign).reverse();
  if (signs.length * block.length > MAX_EFFORT) return block;
  let text = block;
  for (const { 0: escaped, index } of signs) {
    const before = text.slice(0, index);
    const rest = withBareSigns(escaped) + text.slice(index + escaped.length);
    const spellings = [
      rest,
      rest.replace(SIGNS_ALONE, '$&\u00a0'),
      ...(LINE_START.test(before) ? [`\u00a0${rest}`] : []),
    ].map((spelling) => before + spelling);
    text = spellings.find(isSame) ?? text;
  }
  return text;
}

/**
 * One who takes the text as it stands would see a backslash. It stays where any reader of Markdown needs it. Behind the mark
 * of a list, behind a line of signs, and before another sign that begins a line, a no-break space does as well.
 */
export function withoutBackslashes(markdown: string): string {
  const text = markdown
    .split(/(\n{2,})/)
    .map((block) => (block.includes('\\') ? withFewBackslashes(block) : block))
    .join('');
  return wordsForAll(text) === wordsForAll(markdown) ? text : markdown;
}
