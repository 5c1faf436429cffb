import { withMarksOutsideBold } from './bold-marks';

const CODE = /(?<!`)(?<ticks>`+)(?!`)[\s\S]*?[^`]\k<ticks>(?!`)/;
const ADDRESS = /https?:\/\/[^\s)]+/;
const PRODUCT =
  /(?<before>[a-z\d)])(?<sign>\*\*?)(?<factor>(?:[a-z\d(][^*`\n]*)?[a-z\d)])\k<sign>(?=(?<after>[a-z\d(]))/;
const TILDES = /(?<![~\\])~(?!\s)(?<between>(?:[^~`\n]|\n(?!\n))*[^\s~`\\])~(?!~)/;
const SIGNS = new RegExp([CODE, ADDRESS, PRODUCT, TILDES].map(({ source }) => source).join('|'), 'gi');

/** In "2*3*4" and "5~10 or 20~30" they would be taken for marks, and the mail would say 234 or strike words out. */
function withLiteralSigns(markdown: string): string {
  return markdown.replace(SIGNS, (written, ...match) => {
    const { before, sign, factor, after, between } = match.at(-1);
    if (between) return `\\~${between}\\~`;
    const literal = sign?.replaceAll('*', '\\*');
    const isProduct = sign && /\d/.test([before, factor[0], factor.at(-1), after].join(''));
    return isProduct ? `${before}${literal}${factor}${literal}` : written;
  });
}

/** For a reader of Markdown that is not ours: what stands in a chat as it was meant is written so that all read it so. */
export function inStandardMarkdown(markdown: string): string {
  return withLiteralSigns(withMarksOutsideBold(markdown));
}
