import { compactWhitespace } from '../text/compact-whitespace';

const BULLETS = /^\s*[-*+](?: \[[ x]\])?\s+/gm;
/** Beside a plus, a minus is one too. */
const PLUS = /^\s*\+\s/m;

/** The words of a text, or of a piece of one, on one line. Signs that mark none stay, as in "2*3 * 4" and "> 5 people". */
export function stripMarkdown(text: string): string {
  return compactWhitespace(
    text
      .replace(/^[ \t]*(?:```.*|[-*|: \t]+)$/gm, '')
      .replace(/!?\[([^\]]*)\]\([^)]*\)?/g, '$1')
      .replace(/^\s*(?:#{1,6}|>(?!\s*\d)|\|)\s+|\|\s*$/gm, '')
      .replace(BULLETS, (bullet) => (PLUS.test(text) ? bullet : ''))
      .replace(
        /\\([*~[\]<>#+-])|(?<!\w)\*+(?![\s*])|(?<![\s*])\*+(?!\w)|~~|`|(?<!\w)_(?!_)|(?<!_)_(?!\w)/g,
        '$1',
      ),
  );
}
