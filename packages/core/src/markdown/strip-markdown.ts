import { compactWhitespace } from '../text/compact-whitespace';

/** The words of a text, or of a piece of one, on one line. Signs that mark none stay, as in "2*3 * 4". */
export function stripMarkdown(text: string): string {
  return compactWhitespace(
    text
      .replace(/^[ \t]*(?:```.*|[-*|: \t]+)$/gm, '')
      .replace(/!?\[([^\]]*)\]\([^)]*\)?/g, '$1')
      .replace(/^\s*(?:#{1,6}|>|\||[-*+](?: \[[ x]\])?)\s+|\|\s*$/gm, '')
      .replace(
        /\\([*~[\]<>#+-])|(?<!\w)\*+(?![\s*])|(?<![\s*])\*+(?!\w)|~~|`|(?<!\w)_(?!_)|(?<!_)_(?!\w)/g,
        '$1',
      ),
  );
}
