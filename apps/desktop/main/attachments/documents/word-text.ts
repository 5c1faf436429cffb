import { EQUATION_FORMS, writeEquation } from '@ostral/core/text/equation-text';
import { tickOf, withSigns } from '@ostral/core/text/symbol-fonts';
import { MERGED, markdownTable } from './markdown-table';
import { createNumbering } from './paragraph-numbers';
import { colourIn } from './seen-colour';
import { joinPieces, type Mark, marksOf, type Piece } from './word-looks';
import { readWordStyles } from './word-styles';
import { childElements, find, findAll, isOn, valueAt, type XmlElement } from './xml-tree';

const HEADING_STYLE = /^heading ?([1-6]?)$/i;

/** What one of several authors did to some text. */
const CHANGES: Record<string, string> = {
  'w:del': 'del',
  'w:moveFrom': 'del',
  'w:ins': 'ins',
  'w:moveTo': 'ins',
};

/** Each page shows its own number, and the file has that of any. */
const PAGE_FIELD = /^\s*PAGE\b/i;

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
  isLink?: boolean;
  font?: string;
  /** That the paragraph has begun, and not ended. */
  fields: Field[];
  /** What stands in boxes that are fastened to the paragraph. */
  boxes: string[];
  /** What the paragraph's next tabs are filled with, as in a form or a list of contents. */
  fillings?: string[];
  /** The tables within the cells of another. */
  inner?: string[];
}

type Reader = (element: XmlElement, place: Place) => string;

const FILLINGS: Record<string, string> = {
  dot: '....',
  middleDot: '····',
  hyphen: '----',
  underscore: '____',
  heavy: '____',
};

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
  if (PAGE_FIELD.test(field.code)) return '#';
  const [, address] = /^\s*HYPERLINK\s+"([^"]+)"/.exec(field.code) ?? [];
  if (!address) return '';
  field.end = `](${address})`;
  return '[';
}

/** What to say of each cell in a row. Many tables are striped. */
function coloursOf(cells: XmlElement[]): (string | undefined)[] {
  const colours = cells.map((cell) => colourIn(find(cell, 'w:tcPr', 'w:shd')?.attributes['w:fill']));
  const [colour, ...others] = new Set(colours);
  if (colour && others.length === 0) return [`(row: ${colour})`];
  return colours.map((each) => each && `(cell: ${each})`);
}

function addBox(text: string, { boxes }: Place): string {
  boxes.push(`\n\n${text}\n\n`);
  return '';
}

/**
 * Reads the parts of a Word document as markdown. `refer` tells what stands in the text for a note, or for a
 * comment on some words, and `readDrawn` what a chart or a diagram says.
 */
export function createWordReader(
  styleSheet: XmlElement | undefined,
  numbering: XmlElement | undefined,
  refer: (reference: XmlElement, words?: string) => string,
  readDrawn: (path: string | undefined) => string,
) {
  const styles = readWordStyles(styleSheet);
  const listMarkOf = createNumbering(numbering, styles);

  /** The words that each comment is about, by its id, as far as they are read. */
  const commented = new Map<string, string>();
  const open = new Set<string>();
  function addToCommented(text: string) {
    for (const id of open) commented.set(id, (commented.get(id) ?? '') + text);
  }

  function marksAround(element: XmlElement, place: Place): Mark[] {
    if (element.name === 'w:r') return marksOf(element, styles, place);
    const change = CHANGES[element.name];
    return change
      ? [(text) => `<${change} by="${element.attributes['w:author'] ?? ''}">${text}</${change}>`]
      : [];
  }

  function readChildren(element: XmlElement, place: Place): string {
    const pieces = childElements(element).flatMap((child): Piece | [] => {
      const text = read(child, place);
      return text ? { text, marks: marksAround(child, place) } : [];
    });
    return joinPieces(pieces);
  }

  function readParagraph(paragraph: XmlElement, { links }: Place): string {
    addToCommented(' ');
    const properties = find(paragraph, 'w:pPr');
    const paragraphStyle = valueAt(properties, 'w:pStyle');
    const listMark = listMarkOf(properties);
    const fillings = findAll(find(properties, 'w:tabs'), 'w:tab')
      .filter(({ attributes }) => attributes['w:val'] !== 'clear')
      .map(({ attributes }) => FILLINGS[attributes['w:leader'] ?? ''] ?? '\t');
    const place: Place = { links, paragraphStyle, fillings, fields: [], boxes: [] };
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
    const inner: string[] = [];
    /** A form has many more columns in its file, in which no cell begins. */
    const columns = new Set<number>();
    const rows = findAll(table, 'w:tr').map((row) => {
      const shown = Array<string>(Number(valueAt(row, 'w:trPr', 'w:gridBefore') ?? 0)).fill('');
      const cells = findAll(row, 'w:tc');
      const colours = coloursOf(cells);
      for (const [index, cell] of cells.entries()) {
        const properties = find(cell, 'w:tcPr');
        const words = readChildren(cell, { ...place, inner }).trim();
        const above = find(properties, 'w:vMerge');
        const isBelow = above && above.attributes['w:val'] !== 'restart';
        const text = isBelow ? MERGED.down : [words, colours[index]].filter(Boolean).join(' ');
        const further = Number(valueAt(properties, 'w:gridSpan') ?? 1) - 1;
        columns.add(shown.length);
        shown.push(text, ...Array<string>(further).fill(text && MERGED.across));
      }
      return shown;
    });
    const told = rows.map((row) => row.filter((_, column) => columns.has(column)));
    const text = told.flat().some(Boolean) ? `\n\n${markdownTable(told)}\n\n` : '';
    const all = [text, ...inner.map((each, index) => `\n\n(table ${index + 1})${each}`)].join('');
    if (!place.inner || !all) return all;
    return `(table ${place.inner.push(all)})`;
  }

  /** What becomes of an element. Of one that is not here, the text is kept. */
  const READERS: Record<string, Reader> = {
    'w:p': readParagraph,
    'w:tbl': readTable,
    'w:r': (run, place) =>
      readChildren(run, { ...place, font: find(run, 'w:rPr', 'w:rFonts')?.attributes['w:ascii'] }),

    // Has tabs that are none of the text.
    'w:pPr': () => '',

    'w:tab': (_, { fillings }) => fillings?.shift() ?? '\t',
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
      const text = readChildren(link, { ...place, isLink: true });
      const address = place.links.get(link.attributes['r:id'] ?? '');
      const { 'w:anchor': anchor } = link.attributes;
      return text && address ? `[${text}](${address}${anchor ? `#${anchor}` : ''})` : text;
    },
    'w:fldChar': readFieldMark,
    'w:fldSimple': (field, place) =>
      PAGE_FIELD.test(field.attributes['w:instr'] ?? '') ? '#' : readChildren(field, place),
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

    'm:oMath': (equation, place) => writeEquation(readChildren(equation, place)),

    'w:footnoteReference': (note) => refer(note),
    'w:endnoteReference': (note) => refer(note),
    'w:commentRangeStart': ({ attributes: { 'w:id': id = '' } }) => {
      open.add(id);
      return '';
    },
    'w:commentRangeEnd': ({ attributes: { 'w:id': id = '' } }) => {
      open.delete(id);
      return '';
    },
    'w:commentReference': (reference) => refer(reference, commented.get(reference.attributes['w:id'] ?? '')),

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
    'w:altChunk': () => '\n\n(embedded document)\n\n',
  };

  function read(element: XmlElement, place: Place): string {
    const reader = READERS[element.name];
    if (reader) return reader(element, place);
    const equation = EQUATION_FORMS[element.name];
    if (equation) {
      const partOf = (name: string) =>
        childElements(element).flatMap((part) => (part.name === name ? readChildren(part, place) : []));
      const settingOf = (name: string) => {
        const property = find(element, `${element.name}Pr`, name);
        return property && (property.attributes['m:val'] ?? '');
      };
      return equation((name) => partOf(name).join(', '), settingOf);
    }
    if (!/:(?:t|delText)$/.test(element.name)) return readChildren(element, place);
    // A field within the code of another gives only that its result.
    const isCode = place.fields.slice(0, -1).some(({ hasResult }) => !hasResult);
    if (isCode || PAGE_FIELD.test(place.fields.at(-1)?.code ?? '')) return '';
    const text = withSigns(element.children.join(''), place.font);
    addToCommented(text);
    return text;
  }

  return (part: XmlElement, links: Map<string, string>) =>
    read(part, { links, fields: [], boxes: [] })
      // Seen only where a line breaks, and in the way of every search.
      .replace(/\u00ad/g, '')
      .replace(/\n{3,}/g, '\n\n')
      .trim();
}
