import { isUnderlinedGap } from '@ostral/core/text/underlined-gap';
import { MARKS } from './marked-text';
import { colourIn } from './seen-colour';
import type { WordStyles } from './word-styles';
import { find, isOn, valueAt, type XmlElement } from './xml-tree';

type Attributes = XmlElement['attributes'];
export type Mark = (text: string) => string;

const coloured = (name: string, colour: string | undefined) =>
  colour && ((text: string) => `<${name} color="${colour}">${text}</${name}>`);

/** What each property of a text makes of it. */
const LOOKS: [property: string, mark: (attributes: Attributes) => Mark | '' | undefined][] = [
  ['w:b', () => (text) => `**${text}**`],
  ['w:i', () => (text) => `_${text}_`],
  ['w:vertAlign', ({ 'w:val': place }) => ({ superscript: MARKS.sup, subscript: MARKS.sub })[place ?? '']],
  ['w:u', () => MARKS.u],
  // People answer "in blue", and highlight in green what is done.
  ['w:color', ({ 'w:val': colour }) => coloured('font', colourIn(colour))],
  ['w:highlight', ({ 'w:val': colour }) => coloured('mark', colour)],
  // Google Docs highlights with a shade. One of grey or white comes with what was copied from a page.
  ['w:shd', ({ 'w:fill': colour }) => coloured('mark', colourIn(colour))],
  ['w:strike', () => MARKS.s],
  ['w:dstrike', () => MARKS.s],
  // Word does not show such a text.
  ['w:vanish', () => (text) => `(hidden: ${text})`],
];
/** All that a whole paragraph takes from its style. A heading is bold as it is. */
const PARAGRAPH_LOOKS = ['w:strike', 'w:dstrike', 'w:vanish'];
/** Of links and notes, which are shown as such. */
const LINK_STYLE = /link|reference|anchor/i;
const LINK_LOOKS = ['w:u', 'w:color'];

/** Some text, and the marks that its looks ask for. */
export interface Piece {
  text: string;
  marks: Mark[];
}

export function marksOf(
  run: XmlElement,
  styles: WordStyles,
  { paragraphStyle, isLink }: { paragraphStyle?: string; isLink?: boolean },
): Mark[] {
  const runStyle = valueAt(run, 'w:rPr', 'w:rStyle');
  return LOOKS.flatMap(([name, markFor]) => {
    if (isLink && LINK_LOOKS.includes(name)) return [];
    const inStyle = (id: string | undefined) => styles.find(id, (style) => find(style, 'w:rPr', name));
    const property =
      find(run, 'w:rPr', name) ??
      (LINK_STYLE.test(styles.nameOf(runStyle)) ? undefined : inStyle(runStyle)) ??
      (PARAGRAPH_LOOKS.includes(name) ? inStyle(paragraphStyle) : undefined);
    return (property && isOn(property) && markFor(property.attributes)) || [];
  });
}

/** Word cuts a text into runs anywhere, also within a word. What looks the same is marked as one. */
export function joinPieces(pieces: Piece[]): string {
  const joined: Piece[] = [];
  const looksOf = ({ marks }: Piece) => marks.map((mark) => mark('')).join();
  for (const piece of pieces) {
    const last = joined.at(-1);
    if (last && looksOf(last) === looksOf(piece)) last.text += piece.text;
    else joined.push({ ...piece });
  }
  const markWords = (text: string, mark: Mark) =>
    mark === MARKS.u && isUnderlinedGap(text) ? '____' : text.replace(/\S(?:.*\S)?/s, (words) => mark(words));
  return joined.map(({ text, marks }) => marks.reduce(markWords, text)).join('');
}
