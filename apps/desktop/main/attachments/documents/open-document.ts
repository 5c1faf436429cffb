import type { WorkBook } from '@e965/xlsx';
import { readParts } from './packed-parts';
import { attribute, decodeEntities, elements } from './xml-elements';

/** What a format has for each part of a moment, and for a number as it is. */
const CODES: Record<string, string> = {
  'number:year': 'yyyy',
  'number:month': 'mm',
  'number:day': 'dd',
  'number:day-of-week': 'ddd',
  'number:hours': 'hh',
  'number:minutes': 'mm',
  'number:seconds': 'ss',
  'number:fraction': 'General',
  'number:scientific-number': 'General',
  'number:text-content': 'General',
  'number:boolean': 'General',
};

/** That of the computer. Only the texts of the cells say which. */
const OWN_CURRENCY = '¤';

function quote(xml: string): string {
  const text = decodeEntities(xml.replace(/<[^>]*>/g, ''));
  return text && `"${text.replaceAll('"', '"\\""')}"`;
}

function digitsCode(number: string): string {
  const read = (name: string) => attribute(number, `number:${name}`);
  /** By the digits, counted from the last, behind which they stand. */
  const words = new Map(
    elements(number, 'number:embedded-text').map((text) => [
      Number(attribute(text, 'number:position')) + 1,
      quote(text),
    ]),
  );
  const zeros = Number(read('min-integer-digits'));
  let code = '';
  for (let place = Math.max(1, zeros, ...words.keys()); place > 0; place -= 1)
    code += (place > zeros ? '#' : '0') + (words.get(place) ?? '');
  const decimals = Number(read('min-decimal-places') || read('decimal-places'));
  const thousands = Math.round(Math.log10(Number(read('display-factor')) || 1) / 3);
  return code + (decimals ? `.${'0'.repeat(decimals)}` : '') + ','.repeat(thousands);
}

/** Finds the format that a style gives to cells, in the codes of other workbooks. */
function readFormats(styles: string): (style: string) => string {
  const byName = (kind: string) =>
    new Map(elements(styles, kind).map((style) => [attribute(style, 'style:name'), style]));
  const formats = byName('number:[a-z]+-style');
  const looks = byName('style:style');

  function codeOf(name: string): string {
    const format = formats.get(name) ?? '';
    const [start = ''] = /^<[^>]*>/.exec(format) ?? [];
    if (start.includes('truncate-on-overflow="false"')) return '[h]';
    const others = elements(format, 'style:map').map((other) => {
      const condition = decodeEntities(attribute(other, 'style:condition')).replace('value()', '');
      return `[${condition}]${codeOf(attribute(other, 'style:apply-style-name'))};`;
    });
    const parts = elements(format.slice(start.length), 'number:[a-z-]+').map((part) => {
      const [, kind = ''] = /^<([\w:-]+)/.exec(part) ?? [];
      if (kind === 'number:number') return digitsCode(part);
      if (kind === 'number:currency-symbol') return quote(part) || OWN_CURRENCY;
      if (kind !== 'number:text') return CODES[kind] ?? '';
      return start.startsWith('<number:percentage') ? quote(part).replace('%', '"%"') : quote(part);
    });
    return [...others, ...parts].join('');
  }

  const known = new Map([['', '']]);
  function formatOf(name: string): string {
    const look = looks.get(name) ?? '';
    const format =
      known.get(name) ??
      (codeOf(attribute(look, 'style:data-style-name')) ||
        formatOf(attribute(look, 'style:parent-style-name')));
    known.set(name, format);
    return format;
  }
  return formatOf;
}

const DAY = 24 * 60 * 60 * 1000;

/** In days. The library drops a minus and parts of seconds. */
function momentOf(cell: string, dayZero: number): number | undefined {
  const date = attribute(cell, 'office:date-value');
  if (date) return (Date.parse(date.includes('T') ? `${date}Z` : date) - dayZero) / DAY;
  const [, minus, ...parts] =
    /^(-?)PT(\d+)H(\d+)M([\d.]+)S$/.exec(attribute(cell, 'office:time-value')) ?? [];
  if (parts.length === 0) return undefined;
  const [hours = 0, minutes = 0, seconds = 0] = parts.map(Number);
  return ((minus ? -1 : 1) * (hours + (minutes + seconds / 60) / 60)) / 24;
}

const GENERAL = '0';

/** Behind any comment. */
const shownIn = (cell: string) => />([^<]*)<\/text:p><\/[^>]*>$/.exec(cell)?.[1] ?? '';

/** A sum has the kind of what it adds up, and no format. A comparison has the user's word for "true". */
function usualFormat(cell: string): string {
  const shown = shownIn(cell);
  const formats: Record<string, string> = {
    date: 'yyyy',
    time: 'hh',
    percentage: '0%',
    currency: `0.00 "${attribute(cell, 'office:currency')}"`,
    float: /\d/.test(shown) ? GENERAL : quote(shown),
  };
  return formats[attribute(cell, 'office:value-type')] || GENERAL;
}

/** Each as often as it is repeated, up to where the sheet ends: what is empty can be a million times. */
function repeat(items: string[], times: string, length: number): string[] {
  const all: string[] = [];
  for (const item of items) {
    const end = Math.min(all.length + Number(attribute(item, times) || 1), length);
    while (all.length < end) all.push(item);
  }
  return all;
}

const hide = (line: string) => ({ hidden: /\stable:visibility="(?:collapse|filter)"/.test(line) });

/** Adds to an OpenDocument what the library misreads or leaves out: the formats of its cells, and what is hidden. */
export function completeOpenDocument(bytes: Buffer, { SheetNames, Sheets, Workbook = {} }: WorkBook): void {
  const parts = readParts(bytes, /^(?:content|styles)\.xml$/);
  const content = parts.get('content.xml') ?? '';
  const styles = (parts.get('styles.xml') ?? '') + content.slice(0, content.indexOf('<office:body'));
  const formatOf = readFormats(styles);
  const hiddenTables = elements(styles, 'style:style')
    .filter((style) => style.includes('table:display="false"'))
    .map((style) => attribute(style, 'style:name'));
  const dayZero = Workbook.WBProps?.date1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30);
  const tables = elements(content, 'table:table');
  Workbook.Sheets = tables.map((table) => ({
    Hidden: hiddenTables.includes(attribute(table, 'table:style-name')) ? 1 : 0,
  }));
  for (const [index, table] of tables.entries()) {
    const sheet = Sheets[SheetNames[index] ?? ''] ?? {};
    const data = sheet['!data'] ?? [];
    const width = data.reduce((longest, cells) => Math.max(longest, cells?.length ?? 0), 0);
    const columns = repeat(elements(table, 'table:table-column'), 'table:number-columns-repeated', width);
    const rows = repeat(elements(table, 'table:table-row'), 'table:number-rows-repeated', data.length);
    sheet['!cols'] = columns.map(hide);
    sheet['!rows'] = rows.map(hide);
    for (const [r, row] of rows.entries()) {
      const cells = elements(row, 'table:table-cell|table:covered-table-cell');
      for (const [c, xml] of repeat(cells, 'table:number-columns-repeated', width).entries()) {
        const cell = data[r]?.[c];
        // The result of a formula can be an empty text.
        if (cell?.f && cell.t === 'z' && /\soffice:value-type=/.test(xml))
          Object.assign(cell, { t: 's', v: '' });
        if (typeof cell?.v !== 'number') continue;
        const style =
          attribute(xml, 'table:style-name') || attribute(columns[c] ?? '', 'table:default-cell-style-name');
        const [currency = ''] = /\p{Sc}/u.exec(shownIn(xml)) ?? [];
        const format = formatOf(style).replaceAll(OWN_CURRENCY, currency);
        cell.z = format && format !== GENERAL ? format : usualFormat(xml);
        cell.v = momentOf(xml, dayZero) ?? cell.v;
      }
    }
  }
}
