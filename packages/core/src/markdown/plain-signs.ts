import type { Node } from 'mdast';

/** Japanese and others, which have no capitals, write their words without blanks, and marks stand between letters. */
export const LETTER = String.raw`[\p{Lu}\p{Ll}\d]`;
/** Gaps to fill in, and the stars of 2*3*4, of which Markdown would make rules and slanted words. */
const PLAIN_SIGNS = new RegExp(String.raw`(?<![\w\\])_{3,}(?!\w)|(?<=${LETTER})\*(?=${LETTER})`, 'gu');

interface Processor {
  parser?: (text: string, file: never) => Node;
}

/** The parser takes them for letters: they are hidden from it behind two characters that no text holds. */
export function withPlainSigns(this: Processor): void {
  const { parser } = this;
  if (!parser) return;
  this.parser = (text, file) => {
    const hidden = text.replace(PLAIN_SIGNS, (signs) =>
      signs.replaceAll('*', '\ufdd0').replaceAll('_', '\ufdd1'),
    );
    const tree = parser(hidden, file);
    return hidden === text
      ? tree
      : JSON.parse(JSON.stringify(tree).replaceAll('\ufdd0', '*').replaceAll('\ufdd1', '_'));
  };
}
