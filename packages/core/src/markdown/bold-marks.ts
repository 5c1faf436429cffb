const BOLD = /(?<![\\*])\*\*(?![\s*])([^*`[\n]*[^\s*`[\\])\*\*(?!\*)/g;
const MARKS = String.raw`((?:&#?\w+;|\\[\p{P}\p{S}]|(?!\\)[\s\p{P}\p{S}])*)`;
const WITHIN_MARKS = new RegExp(`^${MARKS}(.*?)${MARKS}$`, 'u');
/** From within the bold words to what is beside them. Plain letters and marks are left alone: "f(**a,**b)" has no bold words. */
const MARK_BESIDE_LETTER = /^(?![ -~]+$)[\p{P}\p{S}][^\s\p{P}\p{S}]$/u;

/**
 * Markdown reads no bold that ends with a mark right before a letter, as in "**注意：**请", or begins with one right after
 * a letter, as in "ה**"חוזה"**". Languages that set no blank there write so all the time. The marks are put outside.
 */
export function withMarksOutsideBold(markdown: string): string {
  return markdown.replace(BOLD, (written, bold: string, start: number) => {
    const ends = [`${bold[0]}${markdown[start - 1]}`, `${bold.at(-1)}${markdown[start + written.length]}`];
    const [, before, words, after] = WITHIN_MARKS.exec(bold) ?? [];
    return words && ends.some((end) => MARK_BESIDE_LETTER.test(end))
      ? `${before}**${words}**${after}`
      : written;
  });
}
