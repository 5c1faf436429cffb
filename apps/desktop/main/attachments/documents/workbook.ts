import { isUtf8 } from 'node:buffer';
import { type CellObject, read, set_cptable, utils, type WorkSheet } from '@e965/xlsx';
import * as codePages from '@e965/xlsx/dist/cpexcel';
import { withSigns } from '@ostral/core/text/symbol-fonts';
import { coloursOf } from './cell-colours';
import { type CellLook, type CellLooks, readCellLooks, STRUCK } from './cell-looks';
import { BINARY_NOTE, describeLeftOut, MISREAD_COLOURS } from './left-out';
import { markdownTable } from './markdown-table';
import { markText } from './marked-text';
import { numberText } from './number-text';
import { completeOpenDocument } from './open-document';
import { isPacked, readParts } from './packed-parts';
import { slideText } from './slides';
import { decodeEntities, elements } from './xml-elements';

// Workbooks of the nineties, which many programs still write, have their texts in one of these.
set_cptable(codePages);

const ERROR_TEXTS = new Map<unknown, string>([
  [0x00, '#NULL!'],
  [0x07, '#DIV/0!'],
  [0x0f, '#VALUE!'],
  [0x17, '#REF!'],
  [0x1d, '#NAME?'],
  [0x24, '#NUM!'],
  [0x2a, '#N/A'],
]);

/** A script that writes a formula stores no result, which makes the cell a stub. */
const hasResult = ({ t: type, v: value }: CellObject) => type !== 'z' && value !== undefined;

/** Scripts write 0 for each result that they leave to the program in which the workbook is opened. */
function dropPlaceholders(sheet: WorkSheet): void {
  for (const cell of sheet['!data']?.flat() ?? []) if (cell?.f && cell.v === 0) cell.t = 'z';
}

const LOOKS = {
  s: STRUCK,
  sup: /<vertAlign\s+val="superscript"/,
  sub: /<vertAlign\s+val="subscript"/,
  u: /<u\b(?!\s+val="none")/,
};

/** Of a text whose parts differ in their looks. */
function richText(xml: string): string {
  const runs = elements(xml, 'r').map((run) =>
    markText(
      elements(run, 't')
        .join('')
        .replace(/<[^>]*>/g, ''),
      run,
      LOOKS,
    ),
  );
  return decodeEntities(runs.join(''));
}

function cellText(cell: CellObject, date1904: boolean, look?: CellLook): string {
  const { t: type, v: value, f: formula, z: format = look?.isMoment ? 'yyyy' : 'General' } = cell;
  if (formula && !hasResult(cell)) return `=${formula}`;
  if (look?.isRich) return '(picture or linked data)';
  if (type === 'e') return ERROR_TEXTS.get(value) ?? '#ERROR!';
  if (typeof value === 'number') return numberText(value, String(format), date1904);
  return (typeof cell.r === 'string' && richText(cell.r)) || withSigns(String(value ?? ''), look?.font);
}

/** The library gives addresses, names and the newer comments as they stand in the file, byte by byte. */
function fromFile(raw = ''): string {
  const bytes = Buffer.from(raw, 'latin1');
  return decodeEntities(isUtf8(bytes) && bytes.toString('latin1') === raw ? bytes.toString() : raw);
}

/** Many a column says no more than "Link". */
function withLink(text: string, target?: string): string {
  const address = target ? fromFile(target) : '';
  return text && /^(?:https?|mailto):/i.test(address) && !address.includes(text)
    ? `[${text}](${address})`
    : text;
}

/** An agent that takes results for all there is writes them in place of the formulas. */
const FORMULA_NOTE =
  'Formulas are shown here by their results. To change the workbook, change the file itself and keep its formulas.';

const HIDDEN = '(hidden)';
/** Whoever has set a filter means the rows that it leaves. */
const HIDDEN_NOTE = `What is marked "${HIDDEN}" is not shown to the user in the workbook, as when a filter is set.`;
const markHidden = (name: string, line: { hidden?: boolean } | undefined) =>
  line?.hidden ? `${name} ${HIDDEN}` : name;

const hidesFormula = (sheet: WorkSheet) =>
  sheet['!data']?.some((cells) => cells?.some((cell) => cell.f && hasResult(cell)));

/** The author of a comment that has none, for the library. */
const NOBODY = 'sheetjsghost';

function commentsOf(sheet: WorkSheet): string[] {
  const comments: string[] = [];
  sheet['!data']?.forEach((cells, r) => {
    cells?.forEach(({ c: notes = [] }, c) => {
      for (const { a: author, t: text } of notes) {
        const from = author === NOBODY ? '' : fromFile(author).trim();
        const place = [utils.encode_cell({ r, c }), from].filter(Boolean).join(', ');
        comments.push(`- ${place}: ${fromFile(text).replace(/\s+/g, ' ')}`);
      }
    });
  });
  return comments;
}

interface SheetSettings {
  isHidden: boolean;
  date1904: boolean;
  looks: CellLooks;
  tellsColours: boolean;
}

/**
 * With the sheet's own names of rows and columns, by which users, comments and formulas speak of cells. Only those that
 * hold something are there: one stray value can stand a million rows below the rest.
 */
function sheetToMarkdown(
  name: string,
  sheet: WorkSheet,
  { isHidden, date1904, looks, tellsColours }: SheetSettings,
): string[] {
  const rows: [name: string, cells: string[]][] = [];
  const columns = new Set<number>();
  // The arrays have gaps, which forEach passes over.
  sheet['!data']?.forEach((cells, index) => {
    const row: string[] = [];
    cells?.forEach((cell, column) => {
      const look = looks.get(cell);
      const text = withLink(cellText(cell, date1904, look), cell.l?.Target);
      if (text === '') return;
      row[column] = look?.isStruck ? `~~${text}~~` : text;
      columns.add(column);
    });
    if (row.length > 0) rows.push([markHidden(utils.encode_row(index), sheet['!rows']?.[index]), row]);
  });
  const order = [...columns].sort((a, b) => a - b);
  const header = order.map((column) => markHidden(utils.encode_col(column), sheet['!cols']?.[column]));
  const lines = rows.map(([row, cells]) => [row, ...order.map((column) => cells[column])]);
  // What stands in the first of merged cells holds for all: a holiday lasts as long as its cell is wide. Reports also
  // merge columns that hold nothing else.
  const merged = (sheet['!merges'] ?? []).filter(
    ({ s: first, e: last }) =>
      last.r > first.r || order.some((column) => column > first.c && column <= last.c),
  );
  const comments = commentsOf(sheet);
  const colours = tellsColours ? coloursOf(sheet, looks) : [];
  const content = [
    ...(lines.length > 0 ? [markdownTable([['', ...header], ...lines])] : []),
    ...(merged.length > 0
      ? [`Merged cells: ${merged.map((area) => utils.encode_range(area)).join(', ')}`]
      : []),
    ...(comments.length > 0 ? ['### Comments', comments.join('\n')] : []),
    ...(colours.length > 0 ? ['### Colours', colours.join('\n')] : []),
  ];
  return content.length > 0 ? [`## ${fromFile(name)}`, ...(isHidden ? [HIDDEN] : []), ...content] : [];
}

/** One table for each sheet that has content, with what its cells show. */
export function workbookToMarkdown(bytes: Buffer): string {
  // The library reads no text boxes, and little of the looks.
  const parts = isPacked(bytes)
    ? readParts(
        bytes,
        /^(?:content\.xml|xl\/(?:workbook\.(?:bin|xml)|styles\.xml|(?:drawings|threadedComments)\/[^/]+\.(?:xml|vml)))$/,
      )
    : new Map<string, string>();
  const isBinary = !isPacked(bytes) || parts.has('xl/workbook.bin');
  const drawings = [...parts].flatMap(([path, xml]) => (/^xl\/drawings\/.*\.xml$/.test(path) ? xml : []));
  const book = read(bytes, {
    type: 'buffer',
    dense: true,
    cellNF: true,
    cellText: false,
    cellHTML: false,
    sheetStubs: true,
    // Of these, only what is hidden and the colours are read.
    cellStyles: true,
  });
  if (parts.has('content.xml')) completeOpenDocument(bytes, book);
  const { SheetNames, Sheets, Workbook } = book;
  if (/\sfullCalcOnLoad="(?:1|true)"/.test(parts.get('xl/workbook.xml') ?? ''))
    Object.values(Sheets).forEach(dropPlaceholders);
  const sheets = SheetNames.map((name) => Sheets[name]);
  const looks: CellLooks = isPacked(bytes) ? readCellLooks(bytes, sheets) : new Map();
  const sections = SheetNames.flatMap((name, index) =>
    sheetToMarkdown(name, Sheets[name] ?? {}, {
      isHidden: Boolean(Workbook?.Sheets?.[index]?.Hidden),
      date1904: Workbook?.WBProps?.date1904 === true,
      looks,
      tellsColours: !MISREAD_COLOURS.test(parts.get('xl/styles.xml') ?? ''),
    }),
  );
  const boxes = drawings.map(slideText).filter(Boolean);
  if (boxes.length > 0) sections.push('## Text boxes', ...boxes);
  if (sections.length === 0) return '';
  const notes = [
    ...(isBinary ? [BINARY_NOTE] : describeLeftOut([...parts.values()])),
    ...(Object.values(Sheets).some(hidesFormula) ? [FORMULA_NOTE] : []),
    ...(sections.some((section) => section.includes(HIDDEN)) ? [HIDDEN_NOTE] : []),
  ];
  return [...notes, ...sections].join('\n\n');
}
