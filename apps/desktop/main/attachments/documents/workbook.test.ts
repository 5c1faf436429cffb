/*
 * Builds small workbooks in memory, mostly with the library that the code under test also reads
 * them with, and compares the Markdown that comes out with the expected lines. What the library
 * does not write by itself is put in afterwards: the finished file is unzipped, some of its XML is
 * replaced, and it is zipped again before it is read. The tests share these helpers but no state,
 * so each can run alone. Many expectations are whole table rows, so a changed column order or an
 * extra column fails them as well.
 */
import { utils, type WorkSheet, write } from '@e965/xlsx';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { workbookToMarkdown } from './workbook';

/**
 * Puts all cells into a single row, so that one table line holds every result. Without a third
 * entry the cell has no stored text of its own.
 */
const amounts = (cells: [value: number, format: string, shown?: string][]): WorkSheet =>
  utils.aoa_to_sheet([cells.map(([v, z, w]) => ({ t: 'n', v, z, w }))]);

/** With some of its files changed. */
function changed(
  sheet: WorkSheet,
  bookType: 'xlsx' | 'ods',
  changes: [path: string, from: string | RegExp, to: string][],
) {
  const parts = unzipSync(write(utils.book_new(sheet), { type: 'buffer', bookType }));
  // Changes apply in order, each to the result of the one before, so several can name the same
  // path. A string replaces its first occurrence, a global pattern each one.
  for (const [path, from, to] of changes) {
    const text = strFromU8(parts[path] ?? new Uint8Array());
    // A replacement that finds nothing would leave the file as it was and the test would check the
    // wrong thing. A path that is not in the archive reads as empty text and fails here too.
    expect(text).toMatch(from);
    parts[path] = strToU8(text.replace(from, to));
  }
  return workbookToMarkdown(Buffer.from(zipSync(parts)));
}

test('what only a format writes makes a code, a debit and an answer, and a difference is whole cents', () => {
  // The second section of a format writes negative numbers without a minus, so -42 becomes "42
  // DR". The last value is 0.09999999999999432 in floating point and has to come out as 0.10.
  const sheet = amounts([
    [-42, '0" CR";0" DR"'],
    [42, '0" CR";0" DR"'],
    [1, '"Yes";;"No"'],
    [0, '"Yes";;"No"'],
    [2026007, '0000"-"000'],
    [0, '0 "€";-0 "€";"-" "€"'],
    [100.1 - 100, '0.00 €'],
  ]);
  expect(workbookToMarkdown(write(utils.book_new(sheet), { type: 'buffer' }))).toContain(
    '| 42 DR | 42 CR | Yes | No | 2026-007 | 0 | 0.10 € |',
  );
});

test('a cell shows where its link leads', () => {
  // Three outcomes: an address that the text does not contain is written as a link, one that
  // contains it adds nothing, and a jump within the workbook is neither http nor mailto and leaves
  // the bare text.
  const cells = [
    ['Site', 'https://example.org/'],
    ['ada@example.org', 'mailto:ada@example.org'],
    ['Next', '#Sheet2!A1'],
  ].map(([v, Target]) => ({ t: 's', v, l: { Target } }));
  const book = utils.book_new(utils.aoa_to_sheet([cells]));
  expect(workbookToMarkdown(write(book, { type: 'buffer' }))).toContain(
    '| [Site](https://example.org/) | ada@example.org | Next |',
  );
});

test.each([true, false])(
  'a comment and its author, a link and a name read as they were typed (threaded: %s)',
  (T) => {
    const cells = [
      { t: 's', v: 'Größen', l: { Target: 'https://example.org/größe?a=1&b=2' } },
      { t: 'n', v: 90, c: [{ a: 'Jörg & Łucja', t: '5 € > 4 €', T }] },
      { t: 'n', v: 80, c: [{ a: '', t: 'Paid', T }] },
    ];
    const markdown = workbookToMarkdown(
      write(utils.book_new(utils.aoa_to_sheet([cells]), 'Müller & Co'), { type: 'buffer' }),
    );
    expect(markdown).toContain('## Müller & Co');
    expect(markdown).toContain('[Größen](https://example.org/größe?a=1&b=2)');
    // C1 was given an empty author, so its place is followed directly by the colon. The end of the
    // pattern also makes the comments the last thing in the text.
    expect(markdown).toMatch(/- B1, Jörg & Łucja: 5 € > 4 €\n- C1: Paid$/);
  },
);

test('a checklist says that its ticks are left out', () => {
  // The comment is there so that the library writes a VML drawing at all, into which the checkbox
  // is then put.
  const sheet = utils.aoa_to_sheet([[{ t: 's', v: 'Paid', c: [{ t: 'Since May' }] }]]);
  const box =
    '<v:shape><x:ClientData ObjectType="Checkbox"><x:Checked>1</x:Checked></x:ClientData></v:shape>';
  expect(changed(sheet, 'xlsx', [['xl/drawings/vmlDrawing1.vml', '</xml>', `${box}</xml>`]])).toMatch(
    /^Left out here: which boxes are ticked\./,
  );
});

test('a tick that a font makes of a letter is a tick, a picture in a cell no error, and a date one without a code, too', () => {
  // A1 and B1 hold the same letter, but A1 alone gets the symbol font. The error in C1 gives way
  // to the mark for rich values, and 46085 is the day number of 2026-03-04.
  const sheet = utils.aoa_to_sheet([['ü', 'ü', { t: 'e', v: 0x0f }, 46085]]);
  expect(
    changed(sheet, 'xlsx', [
      ['xl/styles.xml', '</fonts>', '<font><name val="Wingdings"/></font></fonts>'],
      [
        'xl/styles.xml',
        /<cellXfs.*<\/cellXfs>/,
        '<cellXfs><xf fontId="0"/><xf fontId="1"/><xf numFmtId="31"/></cellXfs>',
      ],
      ['xl/worksheets/sheet1.xml', 'r="A1"', 'r="A1" s="1"'],
      ['xl/worksheets/sheet1.xml', 'r="C1"', 'r="C1" vm="1"'],
      ['xl/worksheets/sheet1.xml', 'r="D1"', 'r="D1" s="2"'],
    ]),
  ).toContain('| ✓ | ü | (picture or linked data) | 2026-03-04 |');
});

test('an OpenDocument shows amounts, codes, sums and moments, and what is hidden, as other workbooks do', () => {
  const digits = (more = '', inner = '') =>
    `<number:number number:min-integer-digits="1" ${more}>${inner}</number:number>`;
  const text = (words: string) => `<number:text>${words}</number:text>`;
  const euros = digits('number:decimal-places="2"') + text(' €');
  // The position counts: entry 2 becomes N2 and c2, which the cells below name. The second entry
  // also refers to N0 for values from 0 up, so a new entry belongs at the end.
  const formats: [kind: string, format: string][] = [
    ['number', euros],
    [
      'number',
      `${text('-')}${euros}<style:map style:condition="value()&gt;=0" style:apply-style-name="N0"/>`,
    ],
    ['number', digits('number:display-factor="1000000"') + text(' Mio.')],
    [
      'number',
      digits('', '<number:embedded-text number:position="3">-</number:embedded-text>') +
        '<number:fill-character> </number:fill-character>',
    ],
    ['percentage', digits() + text(' %')],
    ['date', `<number:day/>${text('. ')}<number:month number:textual="true"/>`],
    ['number', digits()],
    ['currency', `<number:currency-symbol/>${digits()}`],
  ];
  const styles = formats.map(
    ([kind, format], index) =>
      `<number:${kind}-style style:name="N${index}">${format}</number:${kind}-style><style:style style:name="c${index}" style:data-style-name="N${index}"/>`,
  );
  // The value closes the quote of the type attribute itself and leaves its own last quote open,
  // which the template below closes. An empty style falls back to the column's default, c0, hence
  // "12.50 €".
  const cells: [style: string, value: string, shown: string][] = [
    ['', 'float" office:value="12.5', '12.50 €'],
    ['c1', 'float" office:value="-12.5', '-12.50 €'],
    ['c2', 'float" office:value="1234567', '1.234567 Mio.'],
    ['c3', 'float" office:value="2026007', '2026-007'],
    ['c4', 'percentage" office:value="0.195', '19.5 %'],
    ['c5', 'date" office:date-value="2026-01-04', '2026-01-04'],
    ['c6', 'date" office:date-value="2026-01-04T08:30:00', '2026-01-04T08:30:00'],
    ['c6', 'time" office:time-value="-PT00H18M00S', '-00:18:00'],
    ['c6', 'currency" office:currency="CHF" office:value="675', '675.00 CHF'],
    ['c6', 'float" office:value="1', 'WAHR £'],
    ['c7', 'currency" office:value="7000', '£7000'],
    ['', 'string" table:formula="of:=IF([.A2]=1;5;&quot;&quot;)', ''],
  ];
  // A note has a paragraph of its own before the cell's. Its $5 must not turn up as the cell's
  // text or currency.
  const comment = '<office:annotation><text:p>$5</text:p></office:annotation>';
  const table = cells.map(
    ([style, value]) =>
      `<table:table-cell ${style && `table:style-name="${style}"`} office:value-type="${value}">${value.includes('string') ? '' : `${comment}<text:p>WAHR £</text:p>`}</table:table-cell>`,
  );
  const markdown = changed(utils.aoa_to_sheet([['x']]), 'ods', [
    [
      'content.xml',
      /<office:body.*<\/office:body>/s,
      `<office:automatic-styles>${styles.join('')}</office:automatic-styles><office:body><office:spreadsheet><table:table table:name="S"><table:table-column table:number-columns-repeated="99" table:default-cell-style-name="c0"/><table:table-row table:visibility="filter">${table.join('')}</table:table-row></table:table></office:spreadsheet></office:body>`,
    ],
  ]);
  // The formula with an empty result drops out of the expected row, since a column without any
  // text gets no place in the table.
  expect(markdown).toContain(`| 1 (hidden) | ${cells.flatMap(([, , shown]) => shown || []).join(' | ')} |`);
});

test('a sum that a script left to the program which opens the workbook is no 0, and an empty result is none to see', () => {
  // Both cells have formulas. The 0 counts as not yet calculated once the workbook asks for a full
  // calculation on load, so the formula is shown; the empty string is a real result and leaves
  // column B out.
  const sheet = utils.aoa_to_sheet([
    [
      { t: 'n', v: 0, f: 'SUM(A2:A3)' },
      { t: 's', v: '', f: 'IF(A2=1,5,"")' },
    ],
    [3],
    [4],
  ]);
  expect(
    changed(sheet, 'xlsx', [['xl/workbook.xml', '</workbook>', '<calcPr fullCalcOnLoad="1"/></workbook>']]),
  ).toContain('| 1 | =SUM(A2:A3) |');
});

test('a workbook of an old program has its euros', () => {
  const bytes = write(utils.book_new(utils.aoa_to_sheet([['5 ? net']])), {
    type: 'buffer',
    bookType: 'biff5',
  });
  // This format keeps one byte for each character, and 0x80 is the euro sign in Windows-1252.
  // Swapping a single byte leaves all lengths and offsets valid.
  bytes[bytes.indexOf('? net')] = 0x80;
  expect(workbookToMarkdown(bytes)).toContain('| 5 € net |');
});

test('a workbook tells which cells have which colour, unless it has colours that would be misread', () => {
  const sheet = utils.aoa_to_sheet([
    ['red = sold out'],
    ['Chair', 9],
    ['Lamp', 5],
    ['Desk', 7],
    [1],
    [2],
    [3],
    [4],
    [5],
  ]);
  // Style 1 is the red fill and style 2 the red letters. The lookahead picks A1, A5, A7, A9 and
  // the block A2:B3, so that single cells, a block and a striped column are all covered.
  const styles = (more = ''): Parameters<typeof changed>[2] => [
    ['xl/styles.xml', '</fonts>', '<font><color rgb="FFC00000"/></font></fonts>'],
    [
      'xl/styles.xml',
      '</fills>',
      `<fill><patternFill patternType="solid"><fgColor rgb="FFFF0000"/></patternFill></fill>${more}</fills>`,
    ],
    [
      'xl/styles.xml',
      /<cellXfs.*<\/cellXfs>/,
      '<cellXfs><xf fontId="0" fillId="0"/><xf fontId="0" fillId="2"/><xf fontId="1" fillId="0"/></cellXfs>',
    ],
    ['xl/worksheets/sheet1.xml', /r="(?=A[1579]|[AB][23]")/g, 's="1" r="'],
    ['xl/worksheets/sheet1.xml', 'r="B4"', 's="2" r="B4"'],
  ];
  expect(changed(sheet, 'xlsx', styles())).toMatch(
    /- #FF0000: A1, A2:B3, A5:A9 \(every second row\)\n- letters in #C00000: B4$/,
  );
  const gradient = '<fill><gradientFill><stop/></gradientFill></fill>';
  // No # may occur apart from the sheet's heading, which rules out both a colour section and any
  // colour code.
  expect(changed(sheet, 'xlsx', styles(gradient))).toMatch(/^Left out here: colours\.[^#]*## Sheet1[^#]*$/);
  const rule = '<dxfs><dxf><fill><patternFill><bgColor rgb="FFFFC7CE"/></patternFill></fill></dxf></dxfs>';
  expect(changed(sheet, 'xlsx', [['xl/styles.xml', /<dxfs.*?>/, rule]])).toMatch(
    /^Left out here: colours that/,
  );
});

test('a workbook adds up hours past a day, and says how far a merged cell reaches', () => {
  // As days, 1.25 is 30 hours and 12,500 is 300,000 hours, while 46329.35 is a moment in 2026.
  // 0.0007725 of a day is 66.744 seconds.
  const sheet = utils.aoa_to_sheet([
    [{ t: 'n', v: 1.25, z: '[Red]h:mm' }, 'Holiday'],
    [{ t: 'n', v: 46329.35, z: 'hh:mm' }, 'Mon', 'Tue'],
    [{ t: 'n', v: 12_500, z: '[h]:mm' }],
    [{ t: 'n', v: 0.0007725, z: 'mm:ss.00' }],
  ]);
  // B1:C1 is reported because column C holds "Tue". C2:F2 stays within one row and covers no
  // further column with content, so it is left out.
  sheet['!merges'] = ['B1:C1', 'C2:F2'].map(utils.decode_range);
  expect(workbookToMarkdown(write(utils.book_new(sheet), { type: 'buffer' }))).toMatch(
    /\| 1 \| 30:00:00 \| Holiday \| {2}\|\n\| 2 \| 2026-11-03T08:24:00 \|.*\n\| 3 \| 300000:00:00 \|.*\n\| 4 \| 00:01:06.744 \|.*\n\nMerged cells: B1:C1$/,
  );
});
