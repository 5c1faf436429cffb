import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { CFB, utils, write } from '@e965/xlsx';
import type { FileAttachmentType } from '@ostral/core/files/file-attachment';
import { tempDir } from '@ostral/testkit/temp-dir';
import { strToU8, zipSync } from 'fflate';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { storeAttachmentToDisk } from './store-attachment';

function store(type: FileAttachmentType, name: string, bytes: Uint8Array, members = {}) {
  const base64 = Buffer.from(bytes).toString('base64');
  return storeAttachmentToDisk(tempDir(), 's1', {
    type,
    name,
    mimeType: 'application/octet-stream',
    size: bytes.length,
    base64,
    ...members,
  });
}

const canvas = (width: number, height: number) =>
  sharp({ create: { width, height, channels: 3, background: 'teal' } });
const zip = (parts: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(parts).map(([path, xml]) => [path, strToU8(xml)])));

async function markdownOf(name: string, bytes: Uint8Array): Promise<string> {
  return readFileSync((await store('office', name, bytes)).markdownPath ?? '', 'utf8');
}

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
  ['a small picture is kept', () => canvas(100, 80).png(), 'image/png', { format: 'png', width: 100 }, false],
])('%s', async (_name, draw, mimeType, expected, wasResized) => {
  const stored = await store('image', 'photo', await draw().toBuffer(), { mimeType });
  expect(stored.wasResized).toBe(wasResized);
  expect(await sharp(stored.storedPath).metadata()).toMatchObject(expected);
});

test('a HEIC photo is recognised by its bytes and stored as JPEG', async () => {
  const stored = await store(
    'image',
    'IMG_1.HEIC',
    readFileSync(join(import.meta.dirname, 'red-64x48.fixture.heic')),
  );
  expect(stored).toMatchObject({
    name: 'IMG_1.HEIC',
    mimeType: 'image/jpeg',
    ref: `attachments/${stored.id}_IMG_1.jpg`,
  });
  expect(await sharp(stored.storedPath).metadata()).toMatchObject({ format: 'jpeg', width: 64 });
});

test.each([
  [{ size: 0 }, 'Cannot attach empty file'],
  [{ size: 104 }, 'Attachment corrupted: size mismatch (expected 104, got 3)'],
  [{ base64: '' }, 'Attachment has no content'],
  [{}, 'Could not decode image'],
])('refuses %j', async (members, reason) => {
  await expect(store('image', 'a.png', strToU8('abc'), members)).rejects.toThrow(
    `Failed to store attachment: ${reason}`,
  );
});

test.each(['xlsx', 'xls'] as const)(
  'a .%s workbook gets one table for each sheet with content',
  async (bookType) => {
    const book = utils.book_new(
      utils.aoa_to_sheet([['Name', 'Amount'], [], ['B|C', 2], ['two\nlines']]),
      'Q1',
    );
    utils.book_append_sheet(book, utils.aoa_to_sheet([]), 'Empty');
    expect(
      await markdownOf(`Budget.${bookType.toUpperCase()}`, write(book, { type: 'buffer', bookType })),
    ).toBe('## Q1\n\n| Name | Amount |\n| --- | --- |\n| B\\|C | 2 |\n| two lines |  |');
  },
);

test('a document keeps its text and tables; a corrupt one is stored and flagged', async () => {
  const paragraph = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`;
  const row = (...cells: string[]) =>
    `<w:tr>${cells.map((cell) => `<w:tc>${paragraph(cell)}</w:tc>`).join('')}</w:tr>`;
  const body = `${paragraph('Dear Ada')}<w:tbl>${row('Item', 'Cost')}${row('', '4')}</w:tbl>`;
  const docx = zip({
    'word/document.xml': `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body>${body}</w:body></w:document>`,
  });
  expect(await markdownOf('Letter.docx', docx)).toBe('Dear Ada\n\n| Item | Cost |\n| --- | --- |\n|  | 4 |');
  expect(await store('office', 'Broken.docx', strToU8('not a zip'))).toMatchObject({
    conversionFailed: true,
  });
});

test('slides come in the order of the show', async () => {
  const slide = (text: string) => `<p:sld><a:p/><a:p><a:pPr/><a:r><a:t>${text}</a:t></a:r></a:p></p:sld>`;
  const pptx = zip({
    'ppt/presentation.xml': '<p:sldIdLst><p:sldId id="1" r:id="b"/><p:sldId id="2" r:id="a"/></p:sldIdLst>',
    'ppt/_rels/presentation.xml.rels':
      '<Relationships><Relationship Id="a" Target="slides/slide1.xml"/><Relationship Id="b" Target="/ppt/slides/slide2.xml"/></Relationships>',
    'ppt/slides/slide1.xml': slide('Q&amp;A &#x2713;'),
    'ppt/slides/slide2.xml': slide('Welcome'),
  });
  expect(await markdownOf('Deck.pptx', pptx)).toBe('## Slide 1\n\nWelcome\n\n## Slide 2\n\nQ&A ✓');
});

test('an old presentation yields its text without that of its template', async () => {
  const record = (version: number, type: number, body: Buffer) =>
    Buffer.concat([Buffer.from([version, 0, type & 0xff, type >> 8, body.length, 0, 0, 0]), body]);
  const master = record(0xf, 0x03f8, record(0, 0x0fa8, Buffer.from('Click to edit')));
  const slide = record(0xf, 0x03ee, record(0, 0x0fa0, Buffer.from('Grüße', 'utf16le')));
  const file = CFB.utils.cfb_new();
  CFB.utils.cfb_add(file, 'PowerPoint Document', Buffer.concat([master, slide]));
  expect(await markdownOf('Deck.ppt', CFB.write(file, { type: 'buffer' }))).toBe('Grüße');
});
