/*
 * Pins down how tables are parsed, worded, sorted, grouped and exported. Workbooks are built as
 * bytes and read back with the xlsx library, where the labels fill row 1 and the first data row is
 * row 2, hence addresses such as A2. Many cases use a single column named value, filled by rowsOf,
 * and COLUMNS serves the wider ones. The sort tables list values in the expected order and hand
 * them over reversed, so a sort that did nothing would fail.
 */
import { read, utils } from '@e965/xlsx';
import { formatCellValue } from '@ostral/core/tables/cell-format';
import {
  type ColumnType,
  type DataTableColumn,
  type DataTableData,
  parseDataTableFile,
  parseDataTableSpec,
  resolveDataTable,
} from '@ostral/core/tables/data-table-spec';
import { expect, onTestFinished, test, vi } from 'vitest';
import { columnLetters } from './column-letters';
import { formatGroupLabel, groupingOptions } from './group-rows';
import { sortRows } from './sort-rows';
import { tableToCsv, tableToMarkdown } from './table-text';
import { buildXlsx } from './xlsx-export';

const rowsOf = (values: unknown[]) => values.map((value) => ({ value }));

// In turn: JSON cut short, a list in place of an object, an empty src, no columns with neither
// rows nor src, and a row that is null. Empty columns are no fault by themselves, since the case
// of the long ids parses them together with rows.
test.each(['{"columns": [', '[]', '{"src": ""}', '{"columns": []}', '{"columns": [], "rows": [null]}'])(
  'refuses the body %s',
  (body) => {
    expect(parseDataTableSpec(body)).toBeUndefined();
  },
);

// Python's json module writes NaN and Infinity bare, which JSON.parse refuses. A column given as a
// bare string serves as both key and label, with the type text.
test('reads what a Python script writes for columns and missing numbers', () => {
  expect(parseDataTableFile('{"columns": ["a"], "rows": []}', 'datatable').columns).toEqual([
    { key: 'a', label: 'a', type: 'text' },
  ]);
  // The byte order mark has to go, and the bare NaN and -Infinity become null, but the NaN inside
  // the quoted string must stay. The last number is beyond 2^53 and becomes a bigint, as a double
  // would change its digits.
  const text = '\uFEFF[{"a": NaN, "b": -Infinity, "c": "NaN \\" NaN", "d": 12345678901234567890}]';
  expect(parseDataTableFile(text, 'datatable').rows).toEqual([
    { a: null, b: null, c: 'NaN " NaN', d: 12345678901234567890n },
  ]);
});

// The two subtractions leave tiny remainders that must show as zero, without a sign, while a real
// 0.0235 keeps its four decimals. Texts that do not fit their type, such as '$5' and 'nein', are
// shown as written, and blank ones as a dash. An object whose toString is no function would make
// String() throw, so the last case needs another way to its text.
test.each<[ColumnType, unknown, string]>([
  ['currency', -1234.5, '-$1,234.50'],
  ['currency', 2000, '$2,000'],
  ['currency', 0.5, '$0.50'],
  ['currency', 0.0235, '$0.0235'],
  ['currency', 15_037_632.910000019 - 15_037_632.910000008, '$0'],
  ['currency', '$5', '$5'],
  ['percent', 0.125, '+12.5%'],
  ['percent', 0, '0.0%'],
  ['percent', 0.0004, '+0.04%'],
  ['percent', 0.1 + 0.2 - 0.3, '0.0%'],
  ['number', null, '–'],
  ['number', 0.00042, '0.00042'],
  ['number', 1234.5678, '1,234.568'],
  ['currency', '', '–'],
  ['currency', ' ', '–'],
  ['number', '9007199254740993', '9,007,199,254,740,993'],
  ['boolean', 'False', 'No'],
  ['boolean', '0', 'No'],
  ['boolean', 'yes', 'Yes'],
  ['boolean', 'nein', 'nein'],
  ['number', '0.5', '0.5'],
  ['text', [1, { city: 'Porto', toString: 1 }], '1,{ "city": "Porto", "toString": 1 }'],
])('shows the %s cell %j as %s', (type, value, text) => {
  expect(formatCellValue(value, type).text).toBe(text);
});

test('a column names its own currency, and shows cents throughout if an amount has some', () => {
  const columns = '"columns": [{"key": "a", "type": "currency", "currency": "eur"}]';
  const shown = (data: DataTableData) =>
    data.rows.map(({ a }) => formatCellValue(a, 'currency', data.columns[0]).text);
  // The 2000.5 gives the whole column two decimals, so 7000 reads €7,000.00. Alone in its column,
  // as below, it reads €7,000.
  const table = parseDataTableSpec(`{${columns}, "rows": [{"a": 2000.5}, {"a": 7000}, {"a": 0}]}`)!;
  expect(shown(table)).toEqual(['€2,000.50', '€7,000.00', '€0.00']);
  expect(shown(parseDataTableSpec(`{${columns}, "rows": [{"a": 7000}]}`)!)).toEqual(['€7,000']);
  // By the character, which no coin pays.
  const yen = parseDataTableSpec(`{${columns.replace('eur', 'jpy')}, "rows": [{"a": 16.5}, {"a": 21000}]}`)!;
  expect(shown(yen)).toEqual(['¥16.5', '¥21,000']);
  // With a blank that does not break, it would be a text to Excel.
  expect(shown(parseDataTableSpec(`{${columns.replace('eur', 'chf')}, "rows": [{"a": 50}]}`)!)).toEqual([
    'CHF 50',
  ]);
  // The block names the columns and a src, and the table from before stands in as the contents of
  // that file. The outcome must read the same as with the rows inline.
  const fromFile = resolveDataTable(parseDataTableSpec(`{${columns}, "src": "a.json"}`), table);
  expect(shown(fromFile!)).toEqual(shown(table));
  const column = table.columns[0]!;
  // Grouped by 1000, the amount 2000.5 falls between 2000 and 3000, and the heading shortens both
  // ends.
  const headings = ['exact', '1000'].map((width) => formatGroupLabel(2000.5, column, width));
  expect(headings).toEqual(['€2,000.50', '€2K–€3K']);
});

// Whether a number gets a thousands comma depends on its whole column, so these cases differ in
// the neighbours of a figure, not in its type.
test('years and postcodes are written as such, also in a workbook and above their groups', () => {
  const listOf = (figures: unknown[]) =>
    parseDataTableSpec(
      JSON.stringify({ columns: [{ key: 'value', type: 'number' }], rows: rowsOf(figures) }),
    )!;
  // Years alone, as numbers or texts, go without the comma, and the empty cell does not change
  // that.
  const { columns, rows } = listOf([2025, '2026', null]);
  expect(tableToMarkdown(columns, rows)).toMatch(/\| 2025 \|\n\| 2026 \|\n\| – \|$/);
  const headings = ['exact', '10'].map((width) => formatGroupLabel(2025, columns[0]!, width));
  expect(headings).toEqual(['2025', '2020–2030']);
  expect(read(buildXlsx(columns, rows)).Sheets.Sheet1?.A2.w).toBe('2025');
  // The 850 is no year, so the same 2025 now counts as an amount and reads 2,025.
  const amounts = listOf([2025, 850]);
  expect(tableToMarkdown(amounts.columns, amounts.rows)).toContain('2,025');
  // The leading zero of '01067' marks the column as codes, so the number 10115 has no comma
  // either.
  const postcodes = listOf(['01067', '80331', 10115]);
  expect(tableToMarkdown(postcodes.columns, postcodes.rows)).toMatch(/01067 \|\n\| 80331 \|\n\| 10115 \|$/);
});

test('long ids stay exact on the screen and in copies', () => {
  // Written as JSON text, because a number literal in this file would be rounded before the parser
  // saw it: 9007199254740993 would become 9007199254740992.
  const rows = '[{"name": 9007199254740993, "share": "1234567890123456789", "paid": -1.5e3}]';
  const table = parseDataTableSpec(`{"columns": [], "rows": ${rows}}`)!;
  expect(formatCellValue(table.rows[0]?.name, 'number').text).toBe('9,007,199,254,740,993');
  expect(formatGroupLabel(table.rows[0]?.name, { type: 'number' }, 'exact')).toBe('9,007,199,254,740,993');
  expect(tableToCsv(COLUMNS, table.rows)).toMatch(/\n9007199254740993,1234567890123456789,-1500$/);
  const sheet = read(buildXlsx(COLUMNS, table.rows)).Sheets.Sheet1 ?? {};
  // Numbers in a workbook are read as doubles, so the id has to be held as a text to keep its last
  // digit.
  expect(sheet.A2.v).toBe('9007199254740993');
  // The same 13 digits become a text in the text column A and a number in the number column D,
  // which follows the three of COLUMNS.
  const barcode = 4006381333931;
  const total: DataTableColumn = { key: 'total', label: 'Total', type: 'number' };
  const codes = read(buildXlsx([...COLUMNS, total], [{ name: barcode, total: barcode }])).Sheets.Sheet1 ?? {};
  expect([codes.A2.v, codes.D2.v]).toEqual([String(barcode), barcode]);
});

// '0042' sorts as 42, ahead of 900, yet goes into the workbook as a text, since a number would
// lose its zeros. 'n/a' has no figure and comes last.
test('numbers that the data holds as texts sort and export as numbers where they show as such', () => {
  const column: DataTableColumn = { key: 'value', label: 'Value', type: 'currency' };
  const rows = rowsOf(['900', '1200.50', '0042', 'n/a']);
  const sorted = sortRows(rows, { key: 'value', dir: 'asc' });
  expect(sorted).toEqual(rowsOf(['0042', '900', '1200.50', 'n/a']));
  const sheet = read(buildXlsx([column], rows)).Sheets.Sheet1 ?? {};
  expect([sheet.A2.v, sheet.A3.v, sheet.A4.v, sheet.A5.v]).toEqual([900, 1200.5, '0042', 'n/a']);
});

test('a workbook shows amounts whole and in the currency of their column', () => {
  const columns = ['EUR', 'USD', 'CHF', 'JPY', 'JPY'].map(
    (currency, index): DataTableColumn => ({
      key: `price${index}`,
      label: currency,
      type: 'currency',
      currency,
    }),
  );
  // The 0.0235 in the second row is why the first column allows four decimals, even for 1015.9. A
  // third of 100 has endless digits and stays at two. The two yen columns differ by the 16.5
  // alone.
  const rows = [
    { price0: 1015.9, price1: 100 / 3, price2: 7.5, price3: 1200, price4: 16.5 },
    { price0: 0.0235 },
  ];
  const sheet = read(buildXlsx(columns, rows), { cellStyles: true }).Sheets.Sheet1 ?? {};
  const { A2, B2, C2, D2, E2 } = sheet;
  // An average with all its digits would be wider than its column, and show as "###".
  expect([A2.z, B2.z, C2.z, D2.z, E2.z]).toEqual([
    '[$€]#,##0.00##',
    '[$$]#,##0.00',
    '[$CHF] #,##0.00',
    '[$¥]#,##0',
    '[$¥]#,##0.0#',
  ]);
  // The text has 9 characters, and the column must be wider than that.
  expect(sheet['!cols']?.[0]?.width).toBeGreaterThan('€1,015.90'.length);
});

test('a workbook counts the days and moments of a date column, and leaves other dates as they are written', () => {
  const column: DataTableColumn = { key: 'value', label: 'Booked', type: 'date' };
  // None of these may turn into a date: there is no month 31 and no 30 February, '2026-12' lacks a
  // day, the next carries a time zone, and the rest are a quarter, a form with slashes and a bare
  // number. They must come back unchanged.
  const others = ['12.31.2026', '2026-02-30', '2026-12', '2026-12-31T08:24Z', 'Q4', '31/12/2026', 2026];
  const written = ['31.12.2026', '3.1.2027', '31.12.2026, 18:00', '2026-12-31 18:00:00', ...others];
  // Read as UTC, to match the expected dates, which are built from ISO texts in UTC. Local time
  // would make the outcome depend on the zone of the machine.
  const sheet =
    read(buildXlsx([column], rowsOf(written)), { UTC: true, cellDates: true }).Sheets.Sheet1 ?? {};
  const moment = '2026-12-31T18:00Z';
  const days = ['2026-12-31', '2027-01-03', moment, moment].map((day) => new Date(day));
  expect(written.map((_, index) => sheet[`A${index + 2}`].v)).toEqual([...days, ...others]);
});

test("an amount leaves the table without the computer's rounding", () => {
  const balance: DataTableColumn = { key: 'value', label: 'Balance', type: 'currency', currency: 'EUR' };
  // 7284.329999999999 is what arithmetic on doubles leaves of 7284.33, and -1e-13 what it leaves
  // of zero. The 0.0235 shows that the remainder is removed without rounding to cents.
  const rows = rowsOf([7284.329999999999, -1e-13, -0, 0.0235, '7284.329999999999', '-1e-13', '15.90']);
  const sheet = read(buildXlsx([balance], rows)).Sheets.Sheet1 ?? {};
  const held = [7284.33, 0, 0, 0.0235, 7284.33, 0, 15.9];
  expect(held.map((_, index) => sheet[`A${index + 2}`].v)).toEqual(held);
  // CSV keeps '15.90' with its last zero, since it copies the text. The workbook holds the number
  // 15.9.
  const copied = ['Balance', '7284.33', '0', '0', '0.0235', '7284.33', '0', '15.90'];
  expect(tableToCsv([balance], rows)).toBe(copied.join('\r\n'));
  expect(formatCellValue(-0, 'currency', balance).text).toBe('€0');
});

test('sorts dates by time, and by their texts where one is none', () => {
  const sort = (values: unknown[]) => sortRows(rowsOf(values), { key: 'value', dir: 'asc' });
  // As plain texts, '01.04.2026' would come first and '31.12.2025' last. The list goes in reversed
  // with the null in front, and toReversed leaves the original intact for the comparison.
  const german = ['31.12.2025', '3.1.2026', '05.02.2026 14:30', '01.04.2026'];
  expect(sort([null, ...german.toReversed()])).toEqual(rowsOf([...german, null]));
  expect(sort(['soon', '2026-02-01'])).toEqual(rowsOf(['2026-02-01', 'soon']));
});

// '12:05 am' is five past midnight and so precedes 9 AM, while '12pm' is noon. Spans go by their
// start, which puts '18:00–02:00' last, and a text without a time follows those that have one.
test.each([
  [['9:30', '13:00', '22:15']],
  [['12:05 am', '9 AM', '10:30 AM', '12pm', '2:15 p.m.']],
  [['9:30–10:00', '10:00–12:30', '18:00–02:00']],
  [['9 AM', '2:15 PM', 'all day']],
])('sorts %j by the clock', (values) => {
  expect(sortRows(rowsOf(values.toReversed()), { key: 'value', dir: 'asc' })).toEqual(rowsOf(values));
});

test.each([
  [['8/20', '9/20', '9.25/20', '9.5/20', '17/20', 'absent']],
  [['8C', '10A', '10B', '11B']],
  [['-2', '7.25', '7.5', '10']],
  [['-12 °C', '-5 °C', '3.5 °C', '10 °C']],
  [['1.9.3', '1.10.2', '2.0.1']],
  [['-$1,200.00', '$9.25', '$850.00', '$1,234.50', 'n/a']],
  [['-12,50 €', '9,25 €', '850,00 €', '1.234 €', '12.000,00 €']],
  [['850 €', '1.234 €', '12.500 €']],
  [['$850', '$1,234']],
  [['0,750 kg', '1,250 kg', '2 kg']],
  [['CHF 850.00', "CHF 1'234.50"]],
  [['31.12.2025', '03.04.2026', '01.05.2026', 'offen']],
  [['1.250', '2', '10', 'n/a']],
  [['2026-0412', '2026-0501', '2027-0107']],
  [['Set of 4', 'Set of 12']],
  [['Deposit May 2026', 'Electricity April 2026']],
])('sorts the texts %j by their figures', (values) => {
  expect(sortRows(rowsOf(values.toReversed()), { key: 'value', dir: 'asc' })).toEqual(rowsOf(values));
});

// Descending is not ascending turned round, which would put the null first.
test('sorts empty cells last in both directions', () => {
  const rows = rowsOf([null, 10, 9]);
  expect(sortRows(rows, { key: 'value', dir: 'asc' })).toEqual(rowsOf([9, 10, null]));
  expect(sortRows(rows, { key: 'value', dir: 'desc' })).toEqual(rowsOf([10, 9, null]));
});

// The widths follow the spread of the values: 0 to 100 offers 50, 20 and 10, while 3 to 7 offers
// 2, 1 and 0.50. Two equal numbers and a blank have no spread, so the column has no options. Dates
// ten days apart offer hours and days, and three years apart months and years.
test.each<[ColumnType, unknown[], string[] | undefined]>([
  ['number', [0, 100], ['Exact', '50', '20', '10']],
  ['number', [3, null, 7], ['Exact', '2', '1', '0.50']],
  ['number', [5, 5, ''], undefined],
  ['percent', [-0.05, 0.12], ['Exact', '10%', '5%', '2%', '1%']],
  ['currency', [1200, 87_000], ['Exact', '$50K', '$20K', '$10K']],
  ['date', ['2024-01-01'], ['Hour', 'Day', 'Month', 'Year']],
  ['date', ['2024-01-01', '2024-01-11'], ['Hour', 'Day']],
  ['date', ['2021-01-01', '2024-01-11'], ['Month', 'Year']],
])('offers to group the %s values %j by %j', (type, values, labels) => {
  const options = groupingOptions({
    columns: [{ key: 'value', label: 'Value', type }],
    rows: rowsOf(values),
  });
  expect(options.get('value')?.map(({ label }) => label)).toEqual(labels);
});

// A value belongs to the step at or below it: 37 by 20 starts at 20. For 0.3 by 0.1 a bare
// division gives 2.9999999999999996, and rounding that down would yield 0.2–0.3. An end is
// shortened where that keeps it exact: 12,300 becomes 12.3K, but 12,350 stays whole.
test.each<[ColumnType, unknown, string, string]>([
  ['number', 37, '20', '20–40'],
  ['number', 4.7, '0.5', '4.5–5.0'],
  ['number', 0.3, '0.1', '0.3–0.4'],
  ['number', 12_345, '50', '12.3K–12,350'],
  ['currency', 1200, '500', '$1K–$1.5K'],
  ['percent', 0.012, '0.005', '1.0%–1.5%'],
  ['date', '2024-03-01', 'year', '2024'],
  ['boolean', true, 'exact', 'Yes'],
  ['date', '01.04.2024', 'month', 'April 2024'],
])('labels the %s %j, grouped by %s, as %s', (type, value, granularity, label) => {
  expect(formatGroupLabel(value, { type }, granularity)).toBe(label);
});

test('keeps a bare date in its own year west of Greenwich', () => {
  // A bare ISO date is parsed as midnight UTC, which is still 31 December 2023 in Los Angeles, so
  // a label made from local time would say 2023.
  vi.stubEnv('TZ', 'America/Los_Angeles');
  // Registered before the expectation, so that the time zone is restored even if that fails.
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(formatGroupLabel('2024-01-01', { type: 'date' }, 'year')).toBe('2024');
});

/**
 * The tests above may use this because their callbacks run after the module has been evaluated.
 * The table of a test.each up there is built at once and could not.
 */
const COLUMNS: DataTableColumn[] = [
  { key: 'name', label: 'R&D', type: 'text' },
  { key: 'share', label: 'Share', type: 'percent' },
  { key: 'paid', label: 'Paid', type: 'boolean' },
];

test('copies cells as they are read, or as a spreadsheet adds them up, and keeps them apart', () => {
  // The missing paid is a dash in Markdown and an empty field in CSV, and the share is +25.0% in
  // one and 0.25 in the other. With commas for decimals, the text '1.5' keeps its point, because
  // its column does not export it as a number.
  const rows = [{ name: 'a|b, "c"', share: 0.25 }];
  expect(tableToMarkdown(COLUMNS, rows)).toBe(
    '| R&D | Share | Paid |\n| --- | --- | --- |\n| a\\|b, "c" | +25.0% | – |',
  );
  expect(tableToCsv(COLUMNS, rows)).toBe('R&D,Share,Paid\r\n"a|b, ""c""",0.25,');
  // A German spreadsheet makes 250 of 0.250.
  expect(tableToCsv(COLUMNS, [{ name: '1.5', share: 0.25 }], true)).toBe('R&D;Share;Paid\r\n1.5;"0,25";');
});

// A raw line break would end the Markdown row, and a bare bar would start another cell.
test('copies a line break and a heading with a bar into one Markdown table', () => {
  const column: DataTableColumn = { key: 'a', label: 'in|out', type: 'text' };
  const table = '| in\\|out |\n| --- |\n| one<br>two |';
  expect(tableToMarkdown([column], [{ a: 'one\ntwo' }])).toBe(table);
});

test('writes a workbook that another reader opens with the same values', () => {
  const bytes = buildXlsx(COLUMNS, [{ name: '<a>\u0007 é😀', share: 0.25, paid: 'no' }, { paid: 1 }]);
  const sheet = read(bytes).Sheets.Sheet1 ?? {};
  expect(utils.sheet_to_json(sheet)).toEqual([
    { 'R&D': '<a> é😀', Share: 0.25, Paid: 'No' },
    { Paid: 'Yes' },
  ]);
  // Here w is the text as formatted. It lacks the plus sign that Markdown gives the same share.
  expect(sheet.B2.w).toBe('25.0%');
  const half: DataTableColumn = { key: 'half', label: 'Half', type: 'number' };
  expect(read(buildXlsx([half], [{ half: 0.5 }])).Sheets.Sheet1?.A2.w).toBe('0.5');
  // An Excel cell holds at most 32,767 characters, so the long text is cut there. The leading
  // blanks must survive the XML.
  const texts = [{ name: 'x'.repeat(40_000) }, { name: '  two blanks' }];
  const long = read(buildXlsx(COLUMNS, texts)).Sheets.Sheet1 ?? {};
  expect([long.A2.v.length, long.A3.v]).toEqual([32_767, '  two blanks']);
  // The index counts from 0: 25 is Z, 26 the first with two letters, and 702, which is 26 + 26 ×
  // 26, the first with three.
  expect([25, 26, 701, 702].map(columnLetters)).toEqual(['Z', 'AA', 'ZZ', 'AAA']);
});
