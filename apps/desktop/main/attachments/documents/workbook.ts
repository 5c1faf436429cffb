import { type CellObject, read, SSF, utils, type WorkSheet } from '@e965/xlsx';
import { coloursOf } from './cell-colours';
import { type CellLook, type CellLooks, readCellLooks, STRUCK } from './cell-looks';
import { BINARY_NOTE, describeLeftOut, MISREAD_COLOURS } from './left-out';
import { markdownTable } from './markdown-table';
import { markText } from './marked-text';
import { isPacked, readParts } from './packed-parts';
import { slideText } from './slides';
import { withSigns } from './symbol-fonts';
import { decodeEntities, elements } from './xml-elements';

const ERROR_TEXTS = new Map<unknown, string>([
  [0x00, '#NULL!'],
  [0x07, '#DIV/0!'],
  [0x0f, '#VALUE!'],
  [0x17, '#REF!'],
  [0x1d, '#NAME?'],
  [0x24, '#NUM!'],
  [0x2a, '#N/A'],
]);

/** Of a code such as 01067 or "2026-017" the cell has only the number, and its format the rest. */
const CODE_FORMAT = /^(?:"[^"]*"|\\.|[0 /-])+$/;
const twoDigits = (value: number) => String(value).padStart(2, '0');
/** Without the words that it writes, and its colours and languages. */
const codesOf = (format: string) => format.replace(/"[^"]*"|\\.|\[(?![hms]+\])[^\]]*\]/gi, '');

/** From May 1927 on. So many days in hours are no sum of a timesheet, but a moment of which only the time is shown. */
const FIRST_DAY = 10_000;

/** A day, a time or both, as their number says. Of 30 hours, a format without days may show 06:00. */
function dateText(value: number, format: string, date1904: boolean): string {
  const codes = codesOf(format);
  if (value < FIRST_DAY && /[hs]/i.test(codes) && !/[dy]/i.test(codes))
    return (value < 0 ? '-' : '') + SSF.format('[hh]:mm:ss', Math.abs(value));
  const date = SSF.parse_date_code(value, { date1904 });
  if (!date) return SSF.format(format, value);
  const day = value < 1 ? '' : [date.y, twoDigits(date.m), twoDigits(date.d)].join('-');
  const time = value % 1 ? [date.H, date.M, date.S].map(twoDigits).join(':') : '';
  return [day, time].filter(Boolean).join('T');
}

/** As far as a workbook counts. Behind that, 0.1 + 0.2 is 0.30000000000000004. */
const exact = (value: number) => (Number.isInteger(value) ? value : Number(value.toPrecision(15)));
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{Sc}]/gu, '');

/**
 * The number as it is, with the currency or unit that only its format writes beside it, or the word that stands in its
 * place. One that shows 1500000 as "1.5M" writes none for the number itself.
 */
function withUnit(value: number, show: (value: number) => string): string {
  const own = show(value).trim();
  if (!lettersOf(own)) return String(exact(value));
  // Accountants write a dash for zero.
  if (!/[\d-]/.test(own)) return own;
  const positive = value < 0 ? show(-value).trim() : own;
  // Of "42 CR" and "42 DR", the word says which is negative.
  const isTold = lettersOf(own) !== lettersOf(positive);
  const [, before = '', digits = '', after = ''] =
    /^(\D*)([\d,]+(?:\.\d+)?)([^\d%]*)$/.exec(isTold ? own : positive) ?? [];
  const rounding = 0.51 / 10 ** (digits.split('.')[1]?.length ?? 0);
  const isWhole = Math.abs(Number(digits.replaceAll(',', '')) - Math.abs(value)) < rounding;
  return isWhole && lettersOf(before + after)
    ? before + exact(isTold ? Math.abs(value) : value) + after
    : String(exact(value));
}

/** A script that writes a formula stores no result, which makes the cell a stub. */
const hasResult = ({ t: type, v: value }: CellObject) => type !== 'z' && value !== undefined && value !== '';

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
  const { t: type, v: value, f: formula, z: format = 'General', w: shown } = cell;
  if (formula && !hasResult(cell)) return `=${formula}`;
  if (look?.isRich) return '(picture or linked data)';
  if (type === 'e') return ERROR_TEXTS.get(value) ?? '#ERROR!';
  if (typeof value === 'number' && typeof format === 'string') {
    // The library drops the minus of a time in an OpenDocument.
    const signed = shown?.startsWith('-') ? -Math.abs(value) : value;
    if (SSF.is_date(format)) return dateText(signed, format, date1904);
    if (Number.isInteger(value) && CODE_FORMAT.test(format)) return SSF.format(format, value);
    // Below "Tax in %", 0.19 would be less than one.
    if (codesOf(format).includes('%')) return `${exact(value * 100)}%`;
    return withUnit(value, (number) => shown ?? SSF.format(format, number));
  }
  return (typeof cell.r === 'string' && richText(cell.r)) || withSigns(String(value ?? ''), look?.font);
}

/** Many a column says no more than "Link". */
function withLink(text: string, address = ''): string {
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

function commentsOf(sheet: WorkSheet): string[] {
  const comments: string[] = [];
  sheet['!data']?.forEach((cells, r) => {
    cells?.forEach(({ c: notes = [] }, c) => {
      for (const { a: author, t: text } of notes)
        comments.push(
          `- ${[utils.encode_cell({ r, c }), author?.trim()].filter(Boolean).join(', ')}: ${text.replace(/\s+/g, ' ')}`,
        );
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
  return content.length > 0 ? [`## ${name}`, ...(isHidden ? [HIDDEN] : []), ...content] : [];
}

/** One table for each sheet that has content, with the cells' values rather than their displayed text. */
export function workbookToMarkdown(bytes: Buffer): string {
  // The library reads no text boxes, and little of the looks.
  const parts = isPacked(bytes)
    ? readParts(bytes, /^(?:content\.xml|xl\/(?:workbook\.bin|styles\.xml|drawings\/[^/]+\.xml))$/)
    : new Map<string, string>();
  const isBinary = !isPacked(bytes) || parts.has('xl/workbook.bin');
  const drawings = [...parts].flatMap(([path, xml]) => (path.startsWith('xl/drawings/') ? xml : []));
  const { SheetNames, Sheets, Workbook } = read(bytes, {
    type: 'buffer',
    dense: true,
    cellNF: true,
    // An OpenDocument has the shown texts, and formats that the library reads wrongly.
    cellText: parts.has('content.xml'),
    cellHTML: false,
    sheetStubs: true,
    // Of these, only what is hidden and the colours are read.
    cellStyles: true,
  });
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
