import { markdownTable } from './markdown-table';
import { MARKS } from './marked-text';
import { createNumbering } from './paragraph-numbers';
import { tickOf, withSigns } from './symbol-fonts';
import { readWordStyles } from './word-styles';
import { childElements, find, findAll, isOn, valueAt, type XmlElement } from './xml-tree';

type Mark = (text: string) => string;

/** What each property of a text makes of it. */
const LOOKS: [property: string, mark: Mark, isShown?: (attributes: XmlElement['attributes']) => boolean][] = [
  ['w:b', (text) => `**${text}**`],
  ['w:i', (text) => `_${text}_`],
  ['w:vertAlign', MARKS.sup, (attributes) => attributes['w:val'] === 'superscript'],
  ['w:vertAlign', MARKS.sub, (attributes) => attributes['w:val'] === 'subscript'],
  ['w:u', MARKS.u],
  ['w:highlight', MARKS.mark],
  // Google Docs highlights with a shade. One of grey or white comes with what was copied from a page.
  ['w:shd', MARKS.mark, (attributes) => !/^(?:auto|(..)\1\1)?$/i.test(attributes['w:fill'] ?? '')],
  ['w:strike', MARKS.s],
  ['w:dstrike', MARKS.s],
  // Word does not show such a text.
  ['w:vanish', (text) => `(hidden: ${text})`],
];
/** All that a whole paragraph takes from its style. A heading is bold as it is. */
const PARAGRAPH_LOOKS = ['w:strike', 'w:dstrike', 'w:vanish'];
/** Of links and notes, which are shown as such. */
const LINK_STYLE = /link|reference|anchor/i;
const HEADING_STYLE = /^heading ?([1-6]?)$/i;

const isSame = (marks: Mark[], others: Mark[]) =>
  marks.length === others.length && marks.every((mark, place) => mark === others[place]);

interface Field {
  code: string;
  hasResult: boolean;
  /** Ends the link that its result is. */
  end: string;
}

/** Where an element stands. */
interface Place {
  /** The addresses of links, by their names in this part of the document. */
  links: Map<string, string>;
  paragraphStyle?: string;
  font?: string;
  /** That the paragraph has begun, and not ended. */
  fields: Field[];
  /** What stands in boxes that are fastened to the paragraph. */
  boxes: string[];
}

type Reader = (element: XmlElement, place: Place) => string;

const tick = (box: XmlElement | undefined) => (isOn(box) ? '[x]' : '[ ]');

/** What was chosen in a form, which is written nowhere else. */
function formChoice(field: XmlElement): string {
  const box = find(field, 'w:ffData', 'w:checkBox');
  if (box) return tick(find(box, 'w:checked') ?? find(box, 'w:default'));
  const list = find(field, 'w:ffData', 'w:ddList');
  const chosen = Number(valueAt(list, 'w:result') ?? valueAt(list, 'w:default') ?? 0);
  return findAll(list, 'w:listEntry')[chosen]?.attributes['w:val'] ?? '';
}

/** A field is its code, then its result. */
function readFieldMark(mark: XmlElement, { fields }: Place): string {
  const type = mark.attributes['w:fldCharType'];
  if (type === 'end') return fields.pop()?.end ?? '';
  const field = fields.at(-1);
  if (type !== 'separate' || !field) {
    fields.push({ code: '', hasResult: false, end: '' });
    return formChoice(mark);
  }
  field.hasResult = true;
  const [, address] = /^\s*HYPERLINK\s+"([^"]+)"/.exec(field.code) ?? [];
  if (!address) return '';
  field.end = `](${address})`;
  return '[';
}

function addBox(text: string, { boxes }: Place): string {
  boxes.push(`\n\n${text}\n\n`);
  return '';
}

/**
 * Reads the parts of a Word document as markdown. `refer` tells what stands in the text for a note, and `readDrawn` what
 * a chart or a diagram says.
 */
export function createWordReader(
  styleSheet: XmlElement | undefined,
  numbering: XmlElement | undefined,
  refer: (reference: XmlElement) => string,
  readDrawn: (path: string | undefined) => string,
) {
  const styles = readWordStyles(styleSheet);
  const listMarkOf = createNumbering(numbering, styles);

  function marksOf(run: XmlElement, { paragraphStyle }: Place): Mark[] {
    const runStyle = valueAt(run, 'w:rPr', 'w:rStyle');
    return LOOKS.flatMap(([name, mark, isShown = () => true]) => {
      const inStyle = (id: string | undefined) => styles.find(id, (style) => find(style, 'w:rPr', name));
      const property =
        find(run, 'w:rPr', name) ??
        (LINK_STYLE.test(styles.nameOf(runStyle)) ? undefined : inStyle(runStyle)) ??
        (PARAGRAPH_LOOKS.includes(name) ? inStyle(paragraphStyle) : undefined);
      return property && isOn(property) && isShown(property.attributes) ? mark : [];
    });
  }

  function readChildren(element: XmlElement, place: Place): string {
    // Word cuts a text into runs anywhere, also within a word.
    const pieces: { text: string; marks: Mark[] }[] = [];
    for (const child of childElements(element)) {
      const text = read(child, place);
      if (!text) continue;
      const marks = child.name === 'w:r' ? marksOf(child, place) : [];
      const last = pieces.at(-1);
      if (last && isSame(last.marks, marks)) last.text += text;
      else pieces.push({ text, marks });
    }
    const markWords = (text: string, mark: Mark) => text.replace(/\S(?:.*\S)?/s, (words) => mark(words));
    return pieces.map(({ text, marks }) => marks.reduce(markWords, text)).join('');
  }

  function readParagraph(paragraph: XmlElement, { links }: Place): string {
    const properties = find(paragraph, 'w:pPr');
    const paragraphStyle = valueAt(properties, 'w:pStyle');
    const listMark = listMarkOf(properties);
    const place: Place = { links, paragraphStyle, fields: [], boxes: [] };
    const text = readChildren(paragraph, place) + place.fields.map(({ end }) => end).join('');
    const boxes = place.boxes.join('');
    if (listMark?.bullet !== undefined) {
      const item = [tickOf(listMark.bullet), text.trim()].filter(Boolean).join(' ');
      return (item && `${'    '.repeat(listMark.depth)}-   ${item}\n`) + boxes;
    }
    const line = [listMark?.number, text.trim()].filter(Boolean).join(' ');
    const [heading, level] = HEADING_STYLE.exec(styles.nameOf(paragraphStyle)) ?? [];
    return `\n\n${line && heading ? `${'#'.repeat(Number(level) || 1)} ` : ''}${line}\n\n${boxes}`;
  }

  function readTable(table: XmlElement, place: Place): string {
    const rows = findAll(table, 'w:tr').flatMap((row) => {
      const before = Number(valueAt(row, 'w:trPr', 'w:gridBefore') ?? 0);
      const cells = findAll(row, 'w:tc').flatMap((cell) => {
        const properties = find(cell, 'w:tcPr');
        const text = readChildren(cell, place)
          .trim()
          .replace(/\s*\n\s*/g, ' ');
        const above = find(properties, 'w:vMerge');
        // A merged cell stands in the first of its places.
        const isBelow = above && above.attributes['w:val'] !== 'restart';
        return [
          isBelow ? '' : text,
          ...Array<string>(Number(valueAt(properties, 'w:gridSpan') ?? 1) - 1).fill(''),
        ];
      });
      return find(row, 'w:trPr', 'w:del') ? [] : [[...Array<string>(before).fill(''), ...cells]];
    });
    return rows.flat().some(Boolean) ? `\n\n${markdownTable(rows)}\n\n` : '';
  }

  /** What becomes of an element. Of one that is not here, the text is kept. */
  const READERS: Record<string, Reader> = {
    'w:p': readParagraph,
    'w:tbl': readTable,
    'w:r': (run, place) =>
      readChildren(run, { ...place, font: find(run, 'w:rPr', 'w:rFonts')?.attributes['w:ascii'] }),

    // What a tracked change has taken away, but not what was said about it.
    'w:del': (deletion) => findAll(deletion, 'w:commentReference').map(refer).join(''),
    'w:moveFrom': () => '',
    // Has tabs that are none of the text.
    'w:pPr': () => '',

    'w:tab': () => '\t',
    'w:ptab': () => '\t',
    'w:br': () => '\n',
    'w:cr': () => '\n',
    'w:noBreakHyphen': () => '\u2011',
    'w:sym': ({ attributes }) =>
      withSigns(String.fromCharCode(Number.parseInt(attributes['w:char'] ?? '', 16)), attributes['w:font']),
    // The reading stands first in the file, and above its word on the page.
    'w:ruby': (ruby, place) => {
      const partOf = (name: string) =>
        findAll(ruby, name)
          .map((part) => readChildren(part, place))
          .join('');
      return `${partOf('w:rubyBase')}(${partOf('w:rt')})`;
    },

    'w:hyperlink': (link, place) => {
      const text = readChildren(link, place);
      const address = place.links.get(link.attributes['r:id'] ?? '');
      const { 'w:anchor': anchor } = link.attributes;
      return text && address ? `[${text}](${address}${anchor ? `#${anchor}` : ''})` : text;
    },
    'w:fldChar': readFieldMark,
    'w:instrText': (code, { fields }) => {
      const field = fields.at(-1);
      if (field) field.code += code.children.join('');
      return '';
    },
    'w:sdt': (control, place) => {
      const text = readChildren(control, place);
      const box = find(control, 'w:sdtPr', 'w14:checkbox');
      return box ? text.replace(/\p{So}|$/u, tick(find(box, 'w14:checked'))) : text;
    },

    'w:footnoteReference': refer,
    'w:endnoteReference': refer,
    'w:commentReference': refer,

    'w:txbxContent': (box, place) => addBox(readChildren(box, place), place),
    // The same in several forms, the newest first. In any of them it can be a picture.
    'mc:AlternateContent': (alternatives, place) => {
      const forms = childElements(alternatives);
      const form = forms.find((each) => findAll(each, 'w:t').length > 0) ?? forms[0];
      return form ? readChildren(form, place) : '';
    },
    'c:chart': ({ attributes }, place) => addBox(readDrawn(place.links.get(attributes['r:id'] ?? '')), place),
    'dgm:relIds': ({ attributes }, place) =>
      addBox(readDrawn(place.links.get(attributes['r:dm'] ?? '')), place),
    'wp:docPr': ({ attributes: { descr } }) => (descr ? `(picture: ${descr})` : ''),
    'v:textpath': ({ attributes }) => attributes.string ?? '',
    'm:oMath': () => '(equation)',
    'w:altChunk': () => '\n\n(embedded document)\n\n',
  };

  function read(element: XmlElement, place: Place): string {
    const reader = READERS[element.name];
    if (reader) return reader(element, place);
    if (!element.name.endsWith(':t')) return readChildren(element, place);
    // A field within the code of another gives only that its result.
    const isCode = place.fields.slice(0, -1).some(({ hasResult }) => !hasResult);
    return isCode ? '' : withSigns(element.children.join(''), place.font);
  }

  return (part: XmlElement, links: Map<string, string>) =>
    read(part, { links, fields: [], boxes: [] })
      // Seen only where a line breaks, and in the way of every search.
      .replace(/\u00ad/g, '')
      .replace(/\n{3,}/g, '\n\n')
      .trim();
}
