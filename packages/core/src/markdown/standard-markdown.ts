import { withMarksOutsideBold } from './bold-marks';

/** Code stays as it is. */
const CODE_OR_PRODUCT =
  /(?<!`)(`+)(?!`)[\s\S]*?[^`]\1(?!`)|([a-z\d)])(\*\*?)((?:[a-z\d(][^*`\n]*)?[a-z\d)])\3(?=([a-z\d(]))/gi;

/** The asterisks of "2*3*4" would be taken for emphasis, and the mail would say 234. */
function withProductSigns(markdown: string): string {
  return markdown.replace(CODE_OR_PRODUCT, (written, _code, before, sign, factor, after) => {
    const ends = [before, factor?.[0], factor?.at(-1), after].join('');
    const literal = sign?.replaceAll('*', '\\*');
    return /\d/.test(ends) ? `${before}${literal}${factor}${literal}` : written;
  });
}

/** For a reader of Markdown that is not ours: what stands in a chat as it was meant is written so that all read it so. */
export function inStandardMarkdown(markdown: string): string {
  return withProductSigns(withMarksOutsideBold(markdown));
}
