import { withMarksOutsideBold } from './bold-marks';
import { withNumbersAsText } from './written-numbers';

const CODE = /(?<!`)(?<ticks>`+)(?!`)[\s\S]*?[^`]\k<ticks>(?!`)/;
const ADDRESS = /https?:\/\/[^\s)]+/;
const PRODUCT =
  /(?<before>[a-z\d)])(?<sign>\*\*?)(?<factor>(?:[a-z\d(][^*`\n]*)?[a-z\d)])\k<sign>(?=(?<after>[a-z\d(]))/;
const TILDE = /(?<![~\\])(?<tilde>~)(?!~)/;
/** None that is around an address, as in "<bo@example.com>". */
const TAG = /(?<!\\|\]\()(?<tag><)(?=[a-z/!?])(?![a-z][^\s<>]*[:@][^\s<>]*>)/;
const LINE_END = /(?<=[^\s\\]|\\\\)(?<end>[ \t]?\n)(?=[ \t]*\S)/;
const DEFINITION = /(?<=^ {0,3})(?<definition>\[)(?=(?<label>[^[\]\n]+)\]:)/;

const anyOf = (...patterns: RegExp[]) => new RegExp(patterns.map(({ source }) => source).join('|'), 'gim');
const SIGNS = anyOf(CODE, ADDRESS, PRODUCT, TILDE);
const MARKUP = anyOf(CODE, ADDRESS, TAG, LINE_END, DEFINITION);

/** In "2*3*4" and "5~10 or 20~30" they would be taken for marks, and the mail would say 234 or strike words out. */
function withLiteralSigns(markdown: string): string {
  const hasTwoTildes = /(?<!~)~(?!~).*(?<!~)~(?!~)/s.test(markdown);
  return markdown.replace(SIGNS, (written, ...match) => {
    const { before, sign, factor, after, tilde } = match.at(-1);
    if (tilde) return hasTwoTildes ? '\\~' : tilde;
    const literal = sign?.replaceAll('*', '\\*');
    const isProduct = sign && /\d/.test([before, factor[0], factor.at(-1), after].join(''));
    return isProduct ? `${before}${literal}${factor}${literal}` : written;
  });
}

/** For a reader of Markdown that is not ours: what stands in a chat as it was meant is written so that all read it so. */
export function inStandardMarkdown(markdown: string): string {
  return withLiteralSigns(withMarksOutsideBold(markdown));
}

/**
 * A mail as it goes out, so that whoever reads it sees what its editor showed. Most would run the lines of a signature
 * together, and leave out "<name>" and "[Anna]: yes".
 */
export function inMailMarkdown(message: string): string {
  const labels = new Set([...message.matchAll(/\[([^[\]\n]+)\](?!:)/g)].map(([, label]) => label));
  const markdown = inStandardMarkdown(message).replace(MARKUP, (written, ...match) => {
    const { tag, end, definition, label } = match.at(-1);
    if (end) return '  \n';
    return tag || (definition && !labels.has(label)) ? `\\${written}` : written;
  });
  return withNumbersAsText(markdown);
}
