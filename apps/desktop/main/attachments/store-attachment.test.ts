/*
 * Stores pictures, texts, PDFs and office files through `storeAttachmentToDisk` and checks what
 * ends up on disk: the stored bytes, the names, the flags and the readable text. One `app`, set up
 * before the tests, is shared, while `store` asks for a temporary workspace on each call.
 * `markdownOf` goes one step further and reads back the Markdown that was written beside an office
 * file. Workbooks are made with the spreadsheet library and sometimes patched inside their zip,
 * while Word and PowerPoint files are mostly XML written here by hand. Much of the expected
 * Markdown is compared literally, so a changed note, label or blank line in the conversion shows
 * up here.
 */
import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { CFB, utils, write } from '@e965/xlsx';
import type { FileAttachmentType } from '@ostral/core/files/file-attachment';
import { buildHelperScript } from '@ostral/testkit/helper-script';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { tempDir } from '@ostral/testkit/temp-dir';
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import type { RunningBuild } from '../runtime/runtime-paths';
import { storeAttachmentToDisk } from './store-attachment';

/**
 * Assigned once in `beforeAll` and only read after that. `store` takes it at call time, so it must
 * not be called while the tests are still being collected.
 */
let app: RunningBuild;
// The worker script is built into the same `resources` folder that `app.paths` then names. The two
// must stay in step, since HEIC photos and office files are handed to `runInAttachmentWorker`
// together with this `app`.
beforeAll(async () => {
  const resources = join(homedir(), 'resources');
  await buildHelperScript('attachment-worker', join(resources, 'scripts'));
  const host = createMemoryHost();
  app = { ...host.app, paths: { ...host.app.paths, resources } };
});

/**
 * Sends bytes the way the page does, as base64 with a matching size. `members` is spread last, so
 * a test can replace any field, even with a wrong size. No `path` is given, so the result has no
 * `originalPath` or `modifiedAt` unless a test adds one.
 */
function store(type: FileAttachmentType, name: string, bytes: Uint8Array, members = {}) {
  const base64 = Buffer.from(bytes).toString('base64');
  return storeAttachmentToDisk(app, tempDir(), 's1', {
    type,
    name,
    mimeType: 'application/octet-stream',
    size: bytes.length,
    base64,
    ...members,
  });
}

/**
 * Returns a sharp pipeline and not bytes: the caller picks the format and then calls `toBuffer()`.
 * One flat colour packs very small, so a big picture here is big in pixels, not in bytes, unless
 * compression is turned off.
 */
const canvas = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'teal' } });
/**
 * Word, PowerPoint and OpenDocument files are zip archives of XML parts, so a map from path to
 * text is enough to make one. Only the parts given are in it, which leaves out much that an office
 * program would write.
 */
const zip = (parts: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([path, xml]) => [path, strToU8(xml)])));

/**
 * Uses the type 'office', for which `isReadable` is false whatever the bytes are, so the file goes
 * to the worker for conversion.
 */
async function markdownOf(name: string, bytes: Uint8Array): Promise<string> {
  return readFileSync((await store('office', name, bytes)).markdownPath ?? '', 'utf8');
}

// Each row has a function that draws, so a picture is encoded only when its own test runs. The
// longer side is fitted to 1568: 4000×3000 gives 3000 × 1568 / 4000 = 1176, and 3000×2000 gives
// 1045. Orientation 6 means a quarter turn, so 2000×1500 pixels count as 1500×2000 and become
// 1176×1568. The heavy PNG is below that limit in width, but without compression holds 1500 × 1500
// × 3 = 6.75 million bytes.
test.each([
  [
    'a large photo is fitted',
    () => canvas(4000, 3000).jpeg(),
    'image/jpeg',
    { format: 'jpeg', width: 1568, height: 1176 },
    true,
  ],
  [
    'a photo taken upright stays upright',
    () => canvas(2000, 1500).withMetadata({ orientation: 6 }).jpeg(),
    'image/jpeg',
    { width: 1176, height: 1568 },
    true,
  ],
  [
    'a large PNG stays a PNG',
    () => canvas(3000, 2000).png(),
    'image/png',
    { format: 'png', width: 1568, height: 1045 },
    true,
  ],
  [
    'a heavy PNG becomes a JPEG',
    () => canvas(1500, 1500).png({ compressionLevel: 0 }),
    'image/png',
    { format: 'jpeg', width: 1500 },
    true,
  ],
  [
    'a small picture in a format that the agent cannot see becomes a PNG',
    () => canvas(100, 80).avif(),
    'image/avif',
    { format: 'png', width: 100 },
    true,
  ],
  ['a small picture is kept', () => canvas(100, 80).png(), 'image/png', { format: 'png', width: 100 }, false],
])('%s', async (_name, draw, mimeType, expected, wasResized) => {
  const stored = await store('image', 'photo', await draw().toBuffer(), { mimeType });
  // The flag follows from `originalSize`, which is set whenever the picture was encoded anew. That
  // is why the AVIF row expects true although its width stays at 100.
  expect(stored.wasResized).toBe(wasResized);
  // Reads the file back from disk, so format and size are those of the stored picture and not
  // merely what the result claims.
  expect(await sharp(stored.storedPath).metadata()).toMatchObject(expected);
});

test('a HEIC photo is recognised by its bytes and stored as JPEG', async () => {
  // No MIME type is passed, so the one that arrives is the helper's general
  // 'application/octet-stream', which says nothing about the format.
  const stored = await store(
    'image',
    'IMG_1.HEIC',
    readFileSync(join(import.meta.dirname, 'red-64x48.fixture.heic')),
  );
  // `name` stays as the user knows it, while `ref` ends in the name of the stored file, which has
  // the id in front and the ending of the new format.
  expect(stored).toMatchObject({
    name: 'IMG_1.HEIC',
    mimeType: 'image/jpeg',
    ref: `attachments/${stored.id}_IMG_1.jpg`,
  });
  // The width is still that of the fixture, so the photo was converted without being scaled.
  expect(await sharp(stored.storedPath).metadata()).toMatchObject({ format: 'jpeg', width: 64 });
});

// Only the stored name changes its ending. The picture is small and already a JPEG, yet
// 'Seal.jfif' is written as 'Seal.jpeg', while `name` in the result remains 'Seal.jfif'.
test('a small photo gets an ending by which the agent takes it for a picture', async () => {
  const photo = await canvas(100, 80).jpeg().toBuffer();
  const stored = await store('image', 'Seal.jfif', photo, { mimeType: 'image/jpeg' });
  expect(stored).toMatchObject({ name: 'Seal.jfif', ref: `attachments/${stored.id}_Seal.jpeg` });
});

// The rows follow the order of the checks in `preparePayload`. The content is 3 bytes long, and
// sizes may differ by up to 100, so 104 is the smallest size that is refused for a mismatch: 104 -
// 3 = 101. The last row passes these checks and fails only when the picture is decoded.
test.each([
  [{ size: 0 }, 'Cannot attach empty file'],
  [{ size: 104 }, 'Attachment corrupted: size mismatch (expected 104, got 3)'],
  [{ base64: '' }, 'Attachment has no content'],
  [{}, 'Could not decode image'],
])('refuses %j', async (members, reason) => {
  // `toThrow` with a string looks for a part of the message, so the real one may go on after the
  // reason, as it does for missing content.
  await expect(store('image', 'a.png', strToU8('abc'), members)).rejects.toThrow(
    `Failed to store attachment: ${reason}`,
  );
});

const fixture = (name: string) => readFileSync(join(import.meta.dirname, name));
/**
 * The letters ö and ß make the encodings differ. In Latin-1 each is a single byte that is not
 * valid UTF-8 at that place, so `isReadable` turns the file down and a converted text is needed.
 */
const csv = 'Größe;Preis\n5;1,50\n';
/**
 * A PDF with one page, no page content and a single note on it. It has no cross-reference table
 * either, so a reader has to find the objects by going through the file.
 */
const reviewedPdf = `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R>> endobj
2 0 obj <</Type /Pages /Kids [3 0 R] /Count 1>> endobj
3 0 obj <</Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] /Annots [4 0 R]>> endobj
4 0 obj <</Type /Annot /Subtype /Text /Rect [9 9 20 20] /T (Bea) /Contents (15 min)>> endobj
trailer <</Root 1 0 R>>`;
/**
 * Plain ASCII lines such as `3;4.5`. Length plays no part in `isReadable`, so the long file is
 * expected to be left without a second version.
 */
const manyRows = Array.from({ length: 20_000 }, (_, row) => `${row};${row * 1.5}`).join('\n');

// An empty expectation means that the file was stored with no readable version and no complaint.
// `conversionFailed` is set only if the text is unreadable and the file counts as a document,
// which is any type but 'text', or one of the endings in `UNCONVERTED_DOCUMENTS`. So 'offer.msg'
// and 'letter.odt' have the flag although they arrive as 'text', and 'song.mp3' and
// 'windows-1251.csv' do not. For a PDF, even an error in the worker gives an empty result.
test.each<
  [string, FileAttachmentType, Uint8Array, { text?: string; unreadable?: string; conversionFailed?: true }]
>([
  ['utf-8.csv', 'text', Buffer.from(csv), {}],
  ['long.csv', 'text', Buffer.from(manyRows), {}],
  ['latin-1.csv', 'text', Buffer.from(csv, 'latin1'), { text: csv }],
  [
    'windows-1251.csv',
    'text',
    // "Сумма;Дата"
    Buffer.from('\xd1\xf3\xec\xec\xe0;\xc4\xe0\xf2\xe0\n', 'latin1'),
    { unreadable: 'failed' },
  ],
  ['utf-16.csv', 'text', Buffer.from(`\ufeff${csv}`, 'utf16le'), { text: csv }],
  ["a bank's list.xls", 'office', Buffer.from(csv, 'latin1'), { text: csv }],
  [
    'offer.msg',
    'text',
    write(utils.book_new(utils.aoa_to_sheet([[1]])), { type: 'buffer', bookType: 'biff8' }),
    { unreadable: 'failed', conversionFailed: true },
  ],
  [
    'letter.odt',
    'text',
    zip({ mimetype: 'application/vnd.oasis.opendocument.text' }),
    { unreadable: 'failed', conversionFailed: true },
  ],
  [
    'song.mp3',
    'text',
    Buffer.from('ID3\x03\0\0\0\0\0\x0fTIT2\xff\xfb\x90', 'latin1'),
    { unreadable: 'failed' },
  ],
  [
    'locked.docx',
    'office',
    fixture('locked.fixture.docx'),
    { unreadable: 'password', conversionFailed: true },
  ],
  ['locked.pdf', 'pdf', fixture('locked.fixture.pdf'), { unreadable: 'password', conversionFailed: true }],
  ['not-for-print.pdf', 'pdf', fixture('not-for-print.fixture.pdf'), {}],
  [
    'reviewed.pdf',
    'pdf',
    Buffer.from(reviewedPdf),
    {
      text: 'Only the notes on the pages are here. Read the PDF itself, too.\n\n- Page 1, Text: Bea: 15 min',
    },
  ],
])('%s keeps its bytes, with a readable text or the reason for none', async (name, type, bytes, expected) => {
  const { storedPath, markdownPath, unreadable, conversionFailed } = await store(type, name, bytes);
  // The original must be stored byte for byte, whether or not a readable version could be made.
  expect(readFileSync(storedPath).equals(bytes)).toBe(true);
  // Without a `markdownPath` nothing is read and `text` is undefined. `toEqual` takes undefined
  // members for absent ones, which lets a row name only what it expects.
  const text = markdownPath && readFileSync(markdownPath, 'utf8');
  expect({ text, unreadable, conversionFailed }).toEqual(expected);
});

test('a workbook shows dates, formulas and errors, and leaves out a million empty rows', async () => {
  // The first row comes from the library, the other cells are put in by hand to control type,
  // format and formula. '!ref' has to be widened with them, because the writer leaves out cells
  // beyond that range. B2 has a formula and no value, so the formula itself is shown, while C2 has
  // both and shows its value, 0.05 as 5%.
  const sheet = utils.aoa_to_sheet([['Day', 'Sum', 'Rate']]);
  Object.assign(sheet, {
    A2: { t: 'n', v: 46112, z: 'd.m.yy' },
    B2: { t: 'n', f: 'SUM(B3:B9)' },
    C2: { t: 'n', v: 0.05, z: '0%', f: '1/20' },
    A3: { t: 'n', v: 46112.5, z: 'd.m.yy h:mm' },
    B3: { t: 'e', v: 7 },
    C3: { t: 'n', v: 1.5, z: '[h]:mm' },
    '!ref': 'A1:C3',
  });
  // Takes the sheet's XML out of the archive and keeps the other parts for packing it again. The
  // default only satisfies the type checker in case the part is absent.
  const { 'xl/worksheets/sheet1.xml': xml = new Uint8Array(), ...parts } = unzipSync(
    write(utils.book_new(sheet, 'Q1'), { type: 'buffer', bookType: 'xlsx' }),
  );
  // The last cell that a sheet can have. It brings its own closing tag because it takes the place
  // of the one in the sheet, and for the same reason it must come after `scripted`.
  const stray = '<row r="1048576"><c r="XFD1048576"><v>1</v></c></row></sheetData>';
  // A formula whose value element is empty. It must be shown as `=A2+1` and not as a blank cell.
  const scripted = '<row r="4"><c r="A4"><f>A2+1</f><v></v></c></row>';
  // The stated range is widened to the whole sheet as well, so a reader that walks through it cell
  // by cell would visit more than a million rows of 16,384 columns.
  const withStray = strToU8(
    strFromU8(xml)
      .replace('</sheetData>', scripted + stray)
      .replace('A1:C3', 'A1:XFD1048576'),
  );
  const markdown = await markdownOf('Q1.xlsx', zipSync({ ...parts, 'xl/worksheets/sheet1.xml': withStray }));
  const [note, ...lines] = markdown?.split('\n') ?? [];
  expect(note).toContain('keep its formulas');
  // Empty rows and columns are dropped, but the labels stay true: XFD follows C, and row 1048576
  // follows row 4. Serial 46112 is 31 March 2026, the half in 46112.5 is noon, and 1.5 days under
  // `[h]:mm` are 36 hours.
  expect(lines.join('\n')).toBe(
    [
      '',
      '## Q1',
      '',
      '|  | A | B | C | XFD |',
      '| --- | --- | --- | --- | --- |',
      '| 1 | Day | Sum | Rate |  |',
      '| 2 | 2026-03-31 | =SUM(B3:B9) | 5% |  |',
      '| 3 | 2026-03-31T12:00:00 | #DIV/0! | 36:00:00 |  |',
      '| 4 | =A2+1 |  |  |  |',
      '| 1048576 |  |  |  | 1 |',
    ].join('\n'),
  );
});

test.each(['xlsx', 'xlsm', 'xlsb', 'xls', 'ods'] as const)(
  'a .%s workbook gets one table for each sheet with content',
  async (bookType) => {
    // Row 2 is empty and must vanish without renumbering rows 3 and 4. The bar would end a table
    // cell and a line break would end the row, so they become `\|` and `<br>`, and the blank end
    // of the last text is cut.
    const book = utils.book_new(
      utils.aoa_to_sheet([['Name', 'Amount'], [], ['B|C', 2], ['two\nlines\n  ']]),
      'Q1',
    );
    // This sheet comes last on purpose for the check below: if it got a heading or a table, that
    // would push 'Q1' out of the last two blocks.
    utils.book_append_sheet(book, utils.aoa_to_sheet([]), 'Empty');
    // The ending is passed in capitals, so the choice of a reader must not depend on its case.
    const markdown = await markdownOf(
      `Budget.${bookType.toUpperCase()}`,
      write(book, { type: 'buffer', bookType }),
    );
    expect(markdown.split('\n\n').slice(-2)).toEqual([
      '## Q1',
      '|  | A | B |\n| --- | --- | --- |\n| 1 | Name | Amount |\n| 3 | B\\|C | 2 |\n| 4 | two<br>lines |  |',
    ]);
    // For 'xls' and 'xlsb' a note about struck-out text stands in front, and for the other formats
    // the text must not begin with it. This is why the tables above are taken from the end.
    expect(markdown.startsWith('Struck-out text')).toBe(['xls', 'xlsb'].includes(bookType));
  },
);

test('a workbook keeps the lines through struck cells', async () => {
  const book = utils.book_new(utils.aoa_to_sheet([['Item'], ['Courier']]), 'Rates');
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Item'], ['Counsel'], ['Hotel']]), 'Bill');
  const parts = unzipSync(write(book, { type: 'buffer', bookType: 'xlsx' }));
  // Replaces the first match inside one part of the unpacked workbook. A pattern that does not
  // match changes nothing and raises no error, so a slip shows only in the final comparison.
  const change = (path: string, from: RegExp, to: string) => {
    parts[path] = strToU8(strFromU8(parts[path] ?? new Uint8Array()).replace(from, to));
  };
  change('xl/styles.xml', /<\/fonts>/, '<font><strike/></font></fonts>');
  // Fonts are counted from 0. The struck font added above is number 1 as long as the library
  // writes exactly one font of its own.
  change('xl/styles.xml', /<\/cellXfs>/, '<xf fontId="1"/></cellXfs>');
  // Counts the cell formats after the new one was added, so this must run after both changes.
  // Splitting at `<cellXfs` keeps the entries of `cellStyleXfs`, which stand earlier in the file,
  // out of the count.
  const looks = strFromU8(parts['xl/styles.xml'] ?? new Uint8Array())
    .split('<cellXfs')[1]
    ?.match(/<xf /g);
  // Points A3 of the second sheet, 'Hotel', at the last cell format, whose index is the count less
  // one. The first sheet stays unstyled, which shows that a style is not carried over to another
  // sheet.
  change('xl/worksheets/sheet2.xml', /r="A3"/, `r="A3" s="${(looks?.length ?? 0) - 1}"`);
  expect(await markdownOf('Bill.xlsx', zipSync(parts))).toBe(
    '## Rates\n\n|  | A |\n| --- | --- |\n| 1 | Item |\n| 2 | Courier |\n\n## Bill\n\n|  | A |\n| --- | --- |\n| 1 | Item |\n| 2 | Counsel |\n| 3 | ~~Hotel~~ |',
  );
});

test('a workbook shows which part of a text is raised or struck out', async () => {
  // `bookSST` makes the library put texts into a shared table. 'TEXT' is a placeholder there,
  // which is exchanged below for a text made of several runs.
  const parts = unzipSync(
    write(utils.book_new(utils.aoa_to_sheet([['TEXT']])), { type: 'buffer', bookSST: true }),
  );
  const run = (text: string, look = '') => `<r><rPr>${look}</rPr><t xml:space="preserve">${text}</t></r>`;
  // The space before 'no' belongs to the struck run. It has to survive, which `xml:space` asks
  // for, and it ends up inside the tildes.
  const text = `${run('Q&amp;A 10')}${run('8', '<vertAlign val="superscript"/>')}${run(' no', '<strike/>')}`;
  const strings = strFromU8(parts['xl/sharedStrings.xml'] ?? new Uint8Array());
  parts['xl/sharedStrings.xml'] = strToU8(strings.replace(/<t>TEXT<\/t>/, text));
  expect(await markdownOf('Light.xlsx', zipSync(parts))).toContain('| Q&A 10<sup>8</sup>~~ no~~ |');
});

test('a workbook has the text in its boxes, and says that its pictures are left out', async () => {
  const parts = unzipSync(write(utils.book_new(utils.aoa_to_sheet([['Fee']])), { type: 'buffer' }));
  const box = (text: string) =>
    `<xdr:sp><xdr:txBody><a:p><a:r><a:t>${text}</a:t></a:r></a:p></xdr:txBody></xdr:sp>`;
  // No sheet has a relationship to this drawing, and its text is still expected. The box inside
  // `mc:Fallback` is the stand-by for programs that lack a feature, so 'A slicer' must not appear
  // in the result.
  parts['xl/drawings/drawing1.xml'] = strToU8(
    `<xdr:wsDr>${box('Net of tax')}<mc:Fallback>${box('A slicer')}</mc:Fallback><xdr:pic/></xdr:wsDr>`,
  );
  expect((await markdownOf('Fees.xlsx', zipSync(parts))).split('\n\n')).toEqual([
    expect.stringMatching(/^Left out here: pictures\./),
    '## Sheet1',
    '|  | A |\n| --- | --- |\n| 1 | Fee |',
    '## Text boxes',
    'Net of tax',
  ]);
  // As scripts write it.
  parts['xl/drawings/drawing1.xml'] = strToU8('<wsDr><pic><nvPicPr/></pic></wsDr>');
  // The same elements without a prefix must count as pictures too, so the search cannot rest on
  // `xdr:`.
  expect(await markdownOf('Stock.xlsx', zipSync(parts))).toMatch(/^Left out here: pictures\./);
});

test('a workbook shows the currencies and units that only formats write', async () => {
  // Each row is a value, its format and the text expected. Units, signs and leading zeros come
  // from the format, but digits that it would round away are kept: 0.004 under `0%` is 0.4%, and
  // 1.0845 under `0.00` stays whole. Noise of floating point goes, so 0.1 + 0.2 gives 0.3. In `_€`
  // the sign only reserves a width and is not shown. Separators of thousands are dropped, while
  // commas that scale count: 1,500,000 under `0.0,,` is 1.5. Serial 46054 is 1 February 2026 and
  // is shown as a month, but 46055 needs its day.
  const formats: [number, string, string][] = [
    [-1234.567, '_-* #,##0.00\\ "€"_-;[Red]_-* #,##0.00\\ "€"_-', '-1234.567 €'],
    [52.125, '[$KWD]\\ #,##0.000', 'KWD 52.125'],
    [24300, '[$¥-411]#,##0', '¥24300'],
    [12, '0 "words"', '12 words'],
    [17, '"INV-"0000', 'INV-0017'],
    [8, '#,##0.00\\ _€_-', '8.00'],
    [1_500_000, '0.0,,"M €"', '1.5M €'],
    [0.07, '0%', '7%'],
    [0.004, '0%', '0.4%'],
    [0.1 + 0.2, '0', '0.3'],
    [99.5, '#,##0.--\\ [$€-407]', '99.5 €'],
    [5.255, '#,##0.00## "€"', '5.255 €'],
    [12.5, 'General" kg"', '12.5 kg'],
    [14.5, '£#,##0.00', '£14.50'],
    [1500, 'CHF #,##0.00', 'CHF 1500.00'],
    [1500, '0.00 USD', '1500.00 USD'],
    [1_500_000, '₹#,##,##0.00', '₹1500000.00'],
    [14.5, '_-* #,##0.00\\ [$£-809]_-;_-* "-"??\\ _€_-', '14.50 £'],
    [0.19, '0.0\\ %', '19.0 %'],
    [1234567890, '00"/"000\\/00000', '12/345/67890'],
    [31122026, '00\\.00\\.0000', '31.12.2026'],
    [123456789, '0#" "##" "##" "##" "##', '01 23 45 67 89'],
    [12345, '00-00', '123-45'],
    [1067, '[$-407]0\u00a0"m²"', '1067 m²'],
    [-1500, '[>=1000]0.0,"k €";0" €"', '-1500 €'],
    [1.0845, '"1 € = "0.00" $"', '1 € = 1.0845 $'],
    [-12, '0.0E+00', '-12'],
    [1_234_567, '#,##0,', '1234.567'],
    [3.1, '0.00', '3.10'],
    [0, '_($* #,##0_);_($* (#,##0);_($* "-"??_)', '$0'],
    [-5, '"$"#,##0_);("$"#,##0)', '-$5'],
    [5551234567, '(###) ###-####', '(555) 123-4567'],
    [0.195, '▲0%"*";▼0%"*"', '▲19.5%*'],
    [7, '"a;b" 0', 'a;b 7'],
    [5, '#,##0 Stk.', '5 Stk.'],
    [2, 'ddd', 'Mon'],
    [46054, 'mmmm yyyy', '2026-02'],
    [46055, 'mmmm yyyy', '2026-02-02'],
    [1.25, 'd "d" h "h"', '1 d 6 h'],
  ];
  const sheet = utils.aoa_to_sheet([['Sum'], ...formats.map(([v, z]) => [{ t: 'n', v, z }])]);
  const markdown = await markdownOf('Fees.xlsx', write(utils.book_new(sheet), { type: 'buffer' }));
  // Five lines come before the first value: the heading, a blank line, the two lines of the
  // table's head and row 1 with 'Sum'. The values therefore start in row 2, hence `row + 2`.
  expect(markdown.split('\n').slice(5)).toEqual(
    formats.map(([, , shown], row) => `| ${row + 2} | ${shown} |`),
  );
});

test('a workbook shows codes with their zeros, comments, and what is hidden', async () => {
  const sheet = utils.aoa_to_sheet([['Postcode', 'Phone', 'Sum'], [], [1067, 30123456, 5]]);
  Object.assign(sheet.A3, { z: '00000', c: [{ a: 'Ada', t: 'Is this\nDresden?' }] });
  Object.assign(sheet.B3, { z: '000\\-00 0000' });
  // Both lists go by position from 0, so the third entry hides row 3 and the second hides column
  // B. Hidden content is still given, with a mark at its label.
  Object.assign(sheet, { '!rows': [{}, {}, { hidden: true }], '!cols': [{}, { hidden: true }] });
  const book = utils.book_new(sheet, 'Q1');
  utils.book_append_sheet(book, utils.aoa_to_sheet([['Old']]), 'Q0');
  // Entries match the sheets by position, so the second one hides 'Q0'. It has to be set after
  // that sheet was appended.
  book.Workbook = { Sheets: [{}, { Hidden: 1 }] };
  const markdown = await markdownOf('Q1.xlsx', write(book, { type: 'buffer', bookType: 'xlsx' }));
  // The first block is a note in front of the tables, which this test leaves out of the
  // comparison.
  expect(markdown?.split('\n\n').slice(1)).toEqual([
    '## Q1',
    '|  | A | B (hidden) | C |\n| --- | --- | --- | --- |\n| 1 | Postcode | Phone | Sum |\n| 3 (hidden) | 01067 | 030-12 3456 | 5 |',
    '### Comments',
    '- A3, Ada: Is this Dresden?',
    '## Q0',
    '(hidden)',
    '|  | A |\n| --- | --- |\n| 1 | Old |',
  ]);
});

test('clauses and headings of a document, here one of Word Online, have the numbers by which people name them', async () => {
  const word = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
  const relationships = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
  // Describes one level of a list. `%1` in the text stands for the number of the first level, `%2`
  // for that of the second. `more` goes in before the text, for a linked style or for `w:isLgl`.
  const level = (depth: number, format: string, text: string, more = '') =>
    `<w:lvl w:ilvl="${depth}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${text}"/></w:lvl>`;
  const paragraph = (text: string, properties: string) =>
    `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
  // A paragraph that names its list and level itself. `more` adds further properties, such as the
  // mark of a deleted paragraph or the record of its earlier properties.
  const listed = (text: string, depth: number, list = 1, more = '') =>
    paragraph(text, `<w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${list}"/></w:numPr>${more}`);
  // Carries no number of its own. The style 'Clause' is based on 'Base', which names list 1, and
  // the first level of that list is linked to 'Clause', so the number has to be found through the
  // styles.
  const heading = (text: string) => paragraph(text, '<w:pStyle w:val="Clause"/>');
  // The parts are called document2, styles2 and numbering2, so they are found only by following
  // the relationships. In `custom" w:format="001, ...` the quotation marks inside the value close
  // one attribute and open the next, which adds `w:format` without another parameter.
  const contract = zip({
    '_rels/.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="d" Type="${relationships}/officeDocument" Target="word/document2.xml"/></Relationships>`,
    'word/document2.xml': `<w:document ${word}><w:body>${[
      heading('Term'),
      listed('One year.', 1),
      listed('Dropped.', 1, 1, '<w:rPr><w:del w:id="1"></w:del></w:rPr>').replace(
        /<w:r>.*<\/w:r>/,
        '<w:del w:author="Ada"><w:r><w:delText>Dropped.</w:delText></w:r></w:del>',
      ),
      listed('Unless:', 1, 1, '<w:pPrChange w:id="2"><w:pPr><w:numPr/></w:pPr></w:pPrChange>'),
      listed('ended;', 2),
      listed('renewed.', 2),
      heading('Notices'),
      listed('By post.', 1),
      listed('Annexes', 0, 2),
      listed('A bullet', 0, 3),
      listed('Anew', 0, 4),
    ].join('')}</w:body></w:document>`,
    'word/_rels/document2.xml.rels': `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${['styles', 'numbering'].map((name) => `<Relationship Id="${name}" Type="${relationships}/${name}" Target="${name}2.xml"/>`).join('')}</Relationships>`,
    'word/styles2.xml': `<w:styles ${word}><w:style w:type="paragraph" w:styleId="Base"><w:name w:val="Base"/><w:pPr><w:numPr><w:numId w:val="1"/></w:numPr></w:pPr></w:style><w:style w:type="paragraph" w:styleId="Clause"><w:name w:val="heading 1"/><w:basedOn w:val="Base"/></w:style></w:styles>`,
    'word/numbering2.xml': `<w:numbering ${word}><w:abstractNum w:abstractNumId="7">${[
      level(0, 'upperRoman', '%1.', '<w:pStyle w:val="Clause"/>'),
      level(1, 'decimalZero', '%1.%2', '<w:isLgl/>'),
      level(2, 'lowerLetter', '(%3)'),
    ].join(
      '',
    )}</w:abstractNum><w:abstractNum w:abstractNumId="8">${level(0, 'custom" w:format="001, 002, 003, ...', 'Annex %1:')}</w:abstractNum><w:abstractNum w:abstractNumId="9">${level(0, 'bullet', '•')}</w:abstractNum>${[7, 8, 9].map((design, index) => `<w:num w:numId="${index + 1}"><w:abstractNumId w:val="${design}"/></w:num>`).join('')}<w:num w:numId="4"><w:abstractNumId w:val="7"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="9"/></w:lvlOverride></w:num></w:numbering>`,
  });
  expect((await markdownOf('Contract.docx', contract)).split('\n\n')).toEqual([
    '# I. Term',
    '1.01 One year.',
    '1.02 <del by="Ada">Dropped.</del>',
    '1.03 Unless:',
    '(a) ended;',
    '(b) renewed.',
    '# II. Notices',
    '2.01 By post.',
    'Annex 001: Annexes',
    '-   A bullet',
    'IX. Anew',
  ]);
});

test('a document shows what is raised, lowered, underlined, highlighted and hidden', async () => {
  const run = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`;
  const lines = [
    `${run('10')}${run('8', '<w:vertAlign w:val="superscript"/>')}${run(' H')}${run('2', '<w:vertAlign w:val="subscript"/>')}`,
    `${run('She ')}${run('runs', '<w:u w:val="single"/>')}${run(' A B')}${run('C', '<w:highlight w:val="yellow"/>')}${run('D', '<w:vanish/>')}`,
  ];
  // There is just the document part and no relationships, so it must be found at its usual path.
  const worksheet = zip({
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${lines.map((line) => `<w:p>${line}</w:p>`).join('')}</w:body></w:document>`,
  });
  // Hidden text is kept and labelled, not dropped. Spaces inside runs, as in ' H' and ' A B', must
  // come through unchanged.
  expect(await markdownOf('Worksheet.docx', worksheet)).toBe(
    '10<sup>8</sup> H<sub>2</sub>\n\nShe <u>runs</u> A B<mark color="yellow">C</mark>(hidden: D)',
  );
});

test('a document keeps the text in fields and changes of direction, and the words under Japanese readings', async () => {
  const text = (value: string) => `<w:r><w:t>${value}</w:t></w:r>`;
  // In the XML the reading stands before the word it belongs to, but the text must give the word
  // first and the reading in brackets. The other two lines wrap runs in elements that a reader
  // looking only at direct children of the paragraph would miss.
  const body = [
    `<w:r><w:ruby><w:rubyPr/><w:rt>${text('べん')}</w:rt><w:rubyBase>${text('弁')}</w:rubyBase></w:ruby></w:r>`,
    `<w:dir w:val="rtl">${text('שסתום')}</w:dir><w:bdo w:val="rtl">${text('صمام')}</w:bdo>`,
    `${text('Figure')}<w:fldSimple w:instr=" SEQ Figure ">${text('7')}</w:fldSimple>`,
  ];
  const manual = zip({
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body.map((line) => `<w:p>${line}</w:p>`).join('')}</w:body></w:document>`,
  });
  expect(await markdownOf('Manual.docx', manual)).toBe('弁(べん)\n\nשסתוםصمام\n\nFigure7');
});

test('a document has the text in its shapes once, and what was chosen in its forms', async () => {
  const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  const text = (content: string) => `<w:txbxContent>${content}</w:txbxContent>`;
  const drawing = (content: string) =>
    `<w:drawing><wp:anchor><wp:align>center</wp:align><a:graphic><a:graphicData><wps:wsp><wps:txbx>${text(content)}</wps:txbx></wps:wsp></a:graphicData></a:graphic></wp:anchor></w:drawing>`;
  // Word writes a shape twice, in a new form and in an old one for other programs. Only one of
  // them may be read, or each text would appear double.
  const forms = (current: string, old: string) =>
    `<mc:AlternateContent><mc:Choice Requires="wps">${current}</mc:Choice><mc:Fallback>${old}</mc:Fallback></mc:AlternateContent>`;
  const pictured = forms(drawing(paragraph('No. 7')), '<w:drawing><pic:pic/></w:drawing>');
  // The seal contains a shape of its own, so the choice between the two forms has to work when
  // nested. 'No. 7' stands only in the new form, as the old one has just a picture.
  const seal = `${paragraph('Registry of Görlitz')}<w:p><w:r>${pictured}</w:r></w:p>`;
  // `w:result` counts from 0, so 1 selects the second entry, 'married'.
  const list =
    '<w:ddList><w:result w:val="1"/><w:listEntry w:val="single"/><w:listEntry w:val="married"/></w:ddList>';
  // The second line has an old shape without a newer twin, so old shapes cannot simply be skipped.
  // The word 'center' in `wp:align` is a setting and must not turn up as text.
  const body = [
    `<w:t>Seal:</w:t>${forms(drawing(seal), `<w:pict><v:oval><v:textbox>${text(seal)}</v:textbox></v:oval></w:pict>`)}`,
    `<w:t>Old seal:</w:t><w:pict><v:oval><v:textbox>${text(paragraph('Zgorzelec'))}</v:textbox></v:oval></w:pict>`,
    `<w:t xml:space="preserve">Status: </w:t><w:fldChar w:fldCharType="begin"><w:ffData>${list}</w:ffData></w:fldChar>`,
  ];
  const certificate = zip({
    'word/document.xml': `<w:document ${Object.entries({
      w: 'http://schemas.openxmlformats.org/wordprocessingml/2006/main',
      mc: 'http://schemas.openxmlformats.org/markup-compatibility/2006',
      wp: 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing',
      a: 'http://schemas.openxmlformats.org/drawingml/2006/main',
      pic: 'http://schemas.openxmlformats.org/drawingml/2006/picture',
      wps: 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape',
      v: 'urn:schemas-microsoft-com:vml',
    })
      .map(([prefix, name]) => `xmlns:${prefix}="${name}"`)
      .join(
        ' ',
      )}><w:body>${body.map((run) => `<w:p><w:r>${run}</w:r></w:p>`).join('')}</w:body></w:document>`,
  });
  // The first block is a note and is left out here. The rest shows each text once, in the order of
  // the document.
  expect((await markdownOf('Certificate.docx', certificate)).split('\n\n').slice(1)).toEqual([
    'Seal:',
    'Registry of Görlitz',
    'No. 7',
    'Old seal:',
    'Zgorzelec',
    'Status: married',
  ]);
});

test('a document keeps the lines through struck text, and the marks in its boxes', async () => {
  const run = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`;
  // Both boxes show the same character, so `[x]` or `[ ]` can come only from `w14:checked`.
  const box = (mark: string) =>
    `<w:sdt><w:sdtPr><w14:checkbox><w14:checked w14:val="${mark}"/></w14:checkbox></w:sdtPr><w:sdtContent>${run('☐')}</w:sdtContent></w:sdt>`;
  // `w:strike` with the value 0 switches the line off, while `w:dstrike` counts on its own, so '5'
  // is still struck. 'Gone' and 'Note' get their looks from the styles part. The space between the
  // runs 'months' and 'years' is mere XML layout and must not become text.
  const lines = [
    `${run('Cap: £')}${run('9m', '<w:strike/>')}${run('2m', '<w:strike w:val="0"/>')}`,
    `${run('Term: ')}${run('5', '<w:strike w:val="0"/><w:dstrike/>')}${run(' 3 ')}${run('months', '<w:rStyle w:val="Gone"/>')} ${run('years', '<w:rStyle w:val="New"/>')}${run('?', '<w:rStyle w:val="Note"/>')}`,
    `${box('1')}${run(' agreed')}`,
    `${box('0')}${run(' refused')}`,
  ];
  const redline = zip({
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:w14="http://schemas.microsoft.com/office/word/2010/wordml"><w:body>${lines.map((line) => `<w:p>${line}</w:p>`).join('')}</w:body></w:document>`,
    'word/styles.xml':
      '<w:styles><w:style w:styleId="Gone"><w:rPr><w:strike/></w:rPr></w:style><w:style w:styleId="New"/><w:style w:styleId="Note"><w:rPr><w:vanish/></w:rPr></w:style></w:styles>',
  });
  expect((await markdownOf('Redline.docx', redline)).split('\n\n')).toEqual([
    'Cap: £~~9m~~2m',
    'Term: ~~5~~ 3 ~~months~~years(hidden: ?)',
    '[x] agreed',
    '[ ] refused',
  ]);
});

test('a document keeps its text and tables; a corrupt one is stored and flagged', async () => {
  const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  const row = (...cells: string[]) =>
    `<w:tr>${cells.map((cell) => `<w:tc>${paragraph(cell)}</w:tc>`).join('')}</w:tr>`;
  // The empty first cell has to remain as a blank one, or the 4 would slip under 'Item'.
  const body = `${paragraph('Dear Ada')}<w:tbl>${row('Item', 'Cost')}${row('', '4')}</w:tbl>`;
  const docx = zip({
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  });
  expect(await markdownOf('Letter.docx', docx)).toBe('Dear Ada\n\n| Item | Cost |\n| --- | --- |\n|  | 4 |');
  // A zip has its directory at the end, so the first 99 bytes cannot be opened. Storing must still
  // succeed, with only the flag to tell of the failure.
  expect(await store('office', 'Broken.docx', docx.subarray(0, 99))).toMatchObject({
    conversionFailed: true,
  });
});

test('the cells beside and below a merged one keep their columns', async () => {
  const cell = (text: string, merged = '') =>
    `<w:tc><w:tcPr>${merged}</w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`;
  // All cells of the first column are as wide as two.
  const wide = '<w:gridSpan w:val="2"/>';
  // `restart` begins a merge downwards and a bare `w:vMerge` continues it. 'Sales' spans the
  // columns of 2025 and 2026, so it is followed by '(as left)', and continued cells read '(as
  // above)'. The first column spans two grid columns in every row and therefore comes out as one.
  const rows = [
    [cell('Region', `${wide}<w:vMerge w:val="restart"/>`), cell('Sales', wide), cell('Note')],
    [cell('', `${wide}<w:vMerge/>`), cell('2025'), cell('2026'), cell('', '<w:vMerge w:val="restart"/>')],
    [cell('North', wide), cell('1'), cell('2'), cell('', '<w:vMerge/>')],
  ];
  const docx = zip({
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:tbl>${rows.map((row) => `<w:tr>${row.join('')}</w:tr>`).join('')}</w:tbl></w:body></w:document>`,
  });
  expect((await markdownOf('Sales.docx', docx)).split('\n')).toEqual([
    '| Region | Sales | (as left) | Note |',
    '| --- | --- | --- | --- |',
    '| (as above) | 2025 | 2026 |  |',
    '| North | 1 | 2 | (as above) |',
  ]);
});

test('slides come in the order of the show, with their notes and comments', async () => {
  // The text goes in as raw XML, which lets the first slide below close its run and open further
  // ones. The empty paragraph in front must leave no trace.
  const slide = (text: string) => `<p:sld><a:p/><a:p><a:pPr/><a:r><a:t>${text}</a:t></a:r></a:p></p:sld>`;
  // The list of slides decides the order, so slide2.xml comes first. Its target starts at the root
  // of the package, the other is relative, and both forms must resolve. Of the notes only the body
  // counts, so the slide number 2 is left out. `noStrike` must not be taken for a line through the
  // text.
  const pptx = zip({
    'ppt/presentation.xml': '<p:sldIdLst><p:sldId id="1" r:id="b"/><p:sldId id="2" r:id="a"/></p:sldIdLst>',
    'ppt/_rels/presentation.xml.rels':
      '<Relationships><Relationship Id="a" Target="slides/slide1.xml"/><Relationship Id="b" Target="/ppt/slides/slide2.xml"/></Relationships>',
    'ppt/slides/slide1.xml': slide(
      'Q&amp;A &#x2713;</a:t></a:r><a:r><a:rPr baseline="30000" strike="noStrike"/><a:t>8</a:t></a:r><a:r><a:rPr strike="sngStrike"/><a:t>no',
    )
      .replace('<p:sld>', '<p:sld xmlns:p="p" show="0">')
      .replace('</p:sld>', '<p:pic/></p:sld>'),
    'ppt/slides/slide2.xml': slide('Welcome'),
    'ppt/slides/_rels/slide2.xml.rels':
      '<Relationships><Relationship Id="n" Target="../notesSlides/notesSlide1.xml"/><Relationship Id="c" Target="../comments/comment1.xml"/></Relationships>',
    'ppt/comments/comment1.xml': '<p:cmLst><p:cm><p:text>Too &lt;loud&gt;</p:text></p:cm></p:cmLst>',
    'ppt/notesSlides/notesSlide1.xml':
      '<p:sp><p:ph type="sldNum"/><a:p><a:t>2</a:t></a:p></p:sp><p:sp><p:ph type="body" idx="1"/><a:p><a:t>Smile</a:t></a:p></p:sp>',
  });
  expect(await markdownOf('Deck.pptx', pptx)).toBe(
    'Left out here: pictures. Where they matter, read the file itself.\n\n## Slide 1\n\nWelcome\n\n### Notes\n\nSmile\n\n### Comments\n\nToo <loud>\n\n## Slide 2\n\n(hidden slide, left out of the show)\n\nQ&A ✓<sup>8</sup>~~no~~',
  );
});

test('an old presentation yields its text without that of its template', async () => {
  // Writes a header of eight bytes and then the body. The type is stored low byte first, and only
  // the lowest byte of the length is filled, so a body must stay below 256 bytes.
  const record = (version: number, type: number, body: Buffer) =>
    Buffer.concat([Buffer.from([version, 0, type & 0xff, type >> 8, body.length, 0, 0, 0]), body]);
  // Records nest: the text is the body of an outer record, and only that outer type tells the
  // template from the slide. The template's text has one byte for each character, that of the
  // slide is UTF-16, so both ways of storing text occur.
  const master = record(0xf, 0x03f8, record(0, 0x0fa8, Buffer.from('Click to edit')));
  const slide = record(0xf, 0x03ee, record(0, 0x0fa0, Buffer.from('Grüße', 'utf16le')));
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, 'PowerPoint Document', Buffer.concat([master, slide]));
  // 'Click to edit' from the template must be missing, which the exact list of two blocks makes
  // sure of.
  expect((await markdownOf('Deck.ppt', CFB.write(file, { type: 'buffer' }))).split('\n\n')).toEqual([
    expect.stringContaining('Only the text is here'),
    'Grüße',
  ]);
});
