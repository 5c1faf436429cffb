/*
 * Builds small Word files in memory and compares the Markdown made of them with the expected text.
 * The helpers write the XML of runs, paragraphs and fields, and `read` packs it into a zip under
 * the paths that the converter looks in. Styles, links, notes and numbering go in as further parts
 * where a test needs them. The last test reads an old binary document from a fixture instead.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { docToMarkdown, docxToMarkdown } from './document';

const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
/**
 * The text is not escaped, so a caller can pass markup in it. The test of headers does so to close
 * the text element and put a drawn word in between.
 */
const run = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`;
const paragraph = (content: string, properties = '') => `<w:p><w:pPr>${properties}</w:pPr>${content}</w:p>`;
/**
 * A field is a flat row of runs: begin, code, separator, result, end. Code and result are runs
 * themselves, so a whole field can stand within the code of another.
 */
const field = (code: string, result: string) =>
  `<w:r><w:fldChar w:fldCharType="begin"/></w:r>${code}<w:r><w:fldChar w:fldCharType="separate"/></w:r>${result}<w:r><w:fldChar w:fldCharType="end"/></w:r>`;
const code = (text: string) => `<w:r><w:instrText>${text}</w:instrText></w:r>`;

/**
 * A part given under the path of the main document replaces it, since `parts` is spread last. The
 * test of prefixes relies on this and passes an empty body.
 */
function read(body: string, parts: Record<string, string> = {}): string {
  const files = {
    'word/document.xml': `<w:document ${WORD}><w:body>${body}</w:body></w:document>`,
    ...parts,
  };
  const packed = Object.entries(files).map(([path, xml]) => [path, strToU8(xml)]);
  return docxToMarkdown(Buffer.from(zipSync(Object.fromEntries(packed))));
}

/**
 * Each row is an id, a name, a look and the style it is based on. "GoneToo" has no look of its
 * own, so text in it is struck out only if the reader follows the base to "Gone".
 */
const styles = `<w:styles ${WORD}>${[
  ['Gone', 'Deleted clause', '<w:strike/>'],
  ['GoneToo', 'Deleted item', '', 'Gone'],
  ['Power', 'Exponent', '<w:vertAlign w:val="superscript"/>'],
  ['Link', 'Hyperlink', '<w:u w:val="single"/>'],
]
  .map(
    ([id, name, look, base]) =>
      `<w:style w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="${base}"/><w:rPr>${look}</w:rPr></w:style>`,
  )
  .join('')}</w:styles>`;

// Each row is a name, the content of one paragraph and its Markdown. Several rows hold a
// counterexample beside the case: the fill F8F8F8 and the letters in 212529 get no mark, while
// ffff00 and 0000FF do. In the first row, two bold runs must join to one bold part, with the space
// at its end moved outside the asterisks.
test.each([
  [
    'a text that is cut within a word',
    `${run('5', '<w:b/>')}<w:proofErr/>${run('.5% ', '<w:b/>')}${run('p.a.')}`,
    '**5.5%** p.a.',
  ],
  ['an element that nobody knows', `<w:new><x:other>${run('still said')}</x:other></w:new>`, 'still said'],
  [
    'what Google Docs highlights',
    run('now', '<w:shd w:val="clear" w:fill="ffff00"/>') + run(' or never', '<w:shd w:fill="F8F8F8"/>'),
    '<mark color="#ffff00">now</mark> or never',
  ],
  [
    'an answer in blue, but no link as such',
    `${run('Done? ', '<w:color w:val="212529"/>')}${run('Yes', '<w:color w:val="0000FF"/>')}<w:hyperlink r:id="a">${run('terms', '<w:color w:val="1155cc"/><w:u w:val="single"/>')}</w:hyperlink>`,
    'Done? <font color="#0000FF">Yes</font>[terms](https://example.org/)',
  ],
  [
    'an equation on one line',
    '<m:oMath><m:r><m:t>2</m:t></m:r><m:f><m:num><m:r><m:t>3</m:t></m:r></m:num><m:den><m:rad><m:deg/><m:e><m:r><m:t>2</m:t></m:r></m:e></m:rad></m:den></m:f><m:nary><m:naryPr><m:chr m:val="∑"/></m:naryPr><m:sub><m:r><m:t>i</m:t></m:r></m:sub><m:sup/><m:e><m:sSup><m:e><m:r><m:t>x</m:t></m:r></m:e><m:sup><m:r><m:t>2</m:t></m:r></m:sup></m:sSup></m:e></m:nary></m:oMath>',
    '2 3/(√2)∑_i x²',
  ],
  ['a look that a style gives', run('10') + run('8', '<w:rStyle w:val="Power"/>'), '10<sup>8</sup>'],
  [
    'a link',
    `<w:hyperlink r:id="a" w:anchor="fees">${run('terms', '<w:rStyle w:val="Link"/>')}</w:hyperlink>`,
    '[terms](https://example.org/#fees)',
  ],
  [
    'what only old programs get as text',
    `<mc:AlternateContent><mc:Choice><w:drawing/></mc:Choice><mc:Fallback>${run('Seal')}</mc:Fallback></mc:AlternateContent>`,
    'Seal',
  ],
  [
    'a link in a field',
    field(code('HYPERLINK "https://example.org/"'), run('terms')),
    '[terms](https://example.org/)',
  ],
  [
    'a field within the code of another',
    field(code('IF ') + field(code('MERGEFIELD Sex'), run('f')) + code(' = "f" "Ms"'), run('Ms')),
    'Ms',
  ],
  ['a field that never ends', `<w:r><w:fldChar w:fldCharType="begin"/></w:r>${run('Dear Ada')}`, 'Dear Ada'],
  [
    'signs of a font',
    `<w:r><w:sym w:font="Wingdings" w:char="F0FE"/></w:r>${run(' 5 ')}${run('m', '<w:rFonts w:ascii="Symbol"/>')}${run('g')}`,
    '☑ 5 μg',
  ],
  [
    'a soft hyphen',
    `${run('Donau')}<w:r><w:softHyphen/></w:r>${run('dampf\u00ad')}${run('schiff')}`,
    'Donaudampfschiff',
  ],
  [
    'an underlined title, and the lines below it',
    `${run('RENT', '<w:b/><w:u w:val="single"/>')}<w:r><w:rPr><w:u w:val="single"/></w:rPr><w:br/><w:br/></w:r>${run('Due now')}`,
    '<u>**RENT**</u>\n\nDue now',
  ],
  ['a gap to fill in', `${run('I ')}${run('      ', '<w:u w:val="single"/>')}${run(' here')}`, 'I ____ here'],
  [
    'a picture',
    '<w:r><w:drawing><wp:inline><wp:docPr descr="Sales fell"/></wp:inline></w:drawing></w:r>',
    '(picture: Sales fell)',
  ],
])('a document shows %s', (_, content, expected) => {
  // Every case gets the same styles and the one link "a", whether it uses them or not.
  const links = '<Relationships><Relationship Id="a" Target="https://example.org/"/></Relationships>';
  expect(read(paragraph(content), { 'word/styles.xml': styles, 'word/_rels/document.xml.rels': links })).toBe(
    expected,
  );
});

test('a document shows what its tabs are filled with', () => {
  // The first tab stop is a cleared one and must not count. The second has underscores as its
  // leader, so the tab comes out as a gap to fill in.
  const line =
    '<w:tabs><w:tab w:val="clear" w:pos="709"/><w:tab w:val="left" w:leader="underscore" w:pos="9000"/></w:tabs>';
  expect(read(paragraph(`${run('Name: ')}<w:r><w:tab/></w:r>`, line))).toBe('Name: ____');
});

test('a document has its notes, and tells who changed what, and which words a comment is about', () => {
  const reference = (kind: string, id: number) => `<w:r><w:${kind}Reference w:id="${id}"/></w:r>`;
  // A note's id is its place in the list, so "Gross" is 0 and "Net" is 1. Only the comments are
  // given an author here.
  const notes = (kind: string, texts: string[], author = '') =>
    `<w:${kind}s ${WORD}>${texts.map((text, id) => `<w:${kind} w:id="${id}" ${author}>${paragraph(run(text))}</w:${kind}>`).join('')}</w:${kind}s>`;
  // Footnote 1 is referred to before footnote 0. Labels follow the order of the references, not
  // the ids, so "Net" becomes [^1] and "Gross" [^2].
  const text = `${run('Fee')}${reference('footnote', 1)}${reference('footnote', 0)}${reference('endnote', 0)}`;
  // The comment's range holds only the deleted words, which must still be quoted in the comment.
  // The two insertions by Ada must come out as one.
  const deleted = `<w:commentRangeStart w:id="0"/><w:del w:author="Bob"><w:r><w:delText> 5%</w:delText></w:r></w:del><w:commentRangeEnd w:id="0"/>${reference('comment', 0)}<w:ins w:author="Ada">${run('6')}</w:ins><w:ins w:author="Ada">${run('%')}</w:ins>`;
  const markdown = read(paragraph(text + deleted), {
    'word/footnotes.xml': notes('footnote', ['Gross', 'Net']),
    'word/endnotes.xml': notes('endnote', ['Last']),
    'word/comments.xml': notes('comment', ['Why?'], 'w:initials="AL" w:author="Ada"'),
  });
  expect(markdown.split('\n\n')).toEqual([
    'Fee[^1][^2][^e1] <del by="Bob">5%</del>[comment 1]<ins by="Ada">6%</ins>',
    '## Footnotes',
    '[^1]: Net',
    '[^2]: Gross',
    '## Endnotes',
    '[^e1]: Last',
    '## Comments',
    '[comment 1] Ada on "5%": Why?',
  ]);
});

test('a document has the headers and footers that its pages show', () => {
  // Each type also serves as the id of its link and as the name of its file.
  const edges = ['first', 'default', 'even'].map(
    (type) => `<w:headerReference w:type="${type}" r:id="${type}"/>`,
  );
  const links = ['first', 'default', 'even', 'foot', 'number'].map(
    (id) => `<Relationship Id="${id}" Target="${id}.xml"/>`,
  );
  const edge = (kind: string, text: string) => `<w:${kind} ${WORD}>${paragraph(run(text))}</w:${kind}>`;
  // `more` goes into the properties of the section. The even header is missing from both results,
  // as there is no settings part to switch it on. The footers have no type, which counts as shown.
  // The one with the page number is dropped only if the reader gives no digit for the PAGE field,
  // because an edge needs a letter or a digit to be kept.
  const invoice = (more: string) =>
    read(
      `${paragraph(run('Dear Ada'))}<w:sectPr>${edges.join('')}<w:footerReference r:id="foot"/><w:footerReference r:id="number"/>${more}</w:sectPr>`,
      {
        'word/_rels/document.xml.rels': `<Relationships>${links.join('')}</Relationships>`,
        'word/first.xml': edge('hdr', 'Invoice 7'),
        'word/default.xml': edge('hdr', '</w:t><w:pict><v:textpath string="DRAFT"/></w:pict><w:t>'),
        'word/even.xml': edge('hdr', 'Company name'),
        'word/foot.xml': edge('ftr', 'IBAN'),
        'word/number.xml': `<w:ftr ${WORD}>${paragraph(`${run('- ')}${field(code('PAGE'), run('2'))}${run(' -')}`)}</w:ftr>`,
      },
    ).split('\n\n');
  expect(invoice('<w:titlePg/>')).toEqual([
    'Dear Ada',
    '## Headers',
    'Invoice 7',
    'DRAFT',
    '## Footers',
    'IBAN',
  ]);
  // Without `titlePg` the header for the first page is left in the file but not shown.
  expect(invoice('')).toEqual(['Dear Ada', '## Headers', 'DRAFT', '## Footers', 'IBAN']);
});

test('a document counts as its language does, and keeps ticks that are bullets', () => {
  // The format "none" gives no number, so "Note%1:" must become "Note:". The two bullets differ by
  // font: the Wingdings sign is kept as a cross, and the Symbol one becomes a plain list item.
  const lists: [format: string, text: string, font?: string][] = [
    ['russianLower', '%1)'],
    ['chineseCounting', '%1、'],
    ['none', 'Note%1:'],
    ['bullet', '\uf0fb', 'Wingdings'],
    ['bullet', '\uf0b7', 'Symbol'],
  ];
  // All lists start at 12, which shows whether the right signs are counted: the twelfth Russian
  // letter is м only when ё and й are skipped.
  const designs = lists.map(
    ([format, text, font], id) =>
      `<w:abstractNum w:abstractNumId="${id}"><w:lvl w:ilvl="0"><w:start w:val="12"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:rPr><w:rFonts w:ascii="${font}"/></w:rPr></w:lvl></w:abstractNum>`,
  );
  // A paragraph names a `num`, which in turn names the design. Both have the same id here.
  const numbers = lists.map((_, id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`);
  const items = lists.map((_, id) => paragraph(run('x'), `<w:numPr><w:numId w:val="${id}"/></w:numPr>`));
  const numbering = `<w:numbering ${WORD}>${[...designs, ...numbers].join('')}</w:numbering>`;
  expect(read(items.join(''), { 'word/numbering.xml': numbering })).toBe(
    'м) x\n\n十二、 x\n\nNote: x\n\n-   ✗ x\n-   x',
  );
});

test('a document shows what a style strikes out, cells in their columns and colours, and tables within them', () => {
  const row = (properties: string, ...cells: string[]) =>
    `<w:tr><w:trPr>${properties}</w:trPr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join('')}</w:tr>`;
  const text = (words: string) => paragraph(run(words));
  const red = '<w:tcPr><w:shd w:fill="FF0000"/></w:tcPr>';
  // Both cells of this row are red, so the colour is told once for the row. In the row above it
  // only "Fee" is red, and the colour is told for that cell.
  const stripe = row('', red + text('A') + text('B'), red + text('5') + text('7'));
  const inner = `<w:tbl>${row('', text('Net'), text('Tax'))}</w:tbl>`;
  // The last row skips one grid column, so its only cell belongs under "Fee" and the first column
  // stays empty. The table within that cell is printed after the outer one, with "(table 1)" in
  // its place.
  const table = `<w:tbl>${row('', text('Item'), red + text('Fee'))}${stripe}${row('<w:gridBefore w:val="1"/>', inner)}</w:tbl>`;
  expect(
    read(paragraph(run('Old clause'), '<w:pStyle w:val="GoneToo"/>') + table, { 'word/styles.xml': styles }),
  ).toBe(
    '~~Old clause~~\n\n| Item | Fee (cell: #FF0000) |\n| --- | --- |\n| A<br>B (row: #FF0000) | 5<br>7 |\n|  | (table 1) |\n\n(table 1)\n\n| Net | Tax |\n| --- | --- |',
  );
});

test('a document may have prefixes of its own, but not break off', () => {
  const document = `<w:document ${WORD}>${paragraph(run('Dear Ada', '<w:strike/>'))}</w:document>`;
  // Renames the prefix in the tags, the attributes and the namespace declaration alike, so the XML
  // stays valid.
  const renamed = document.replaceAll(/\bw(?=[:=])/g, 'ns0');
  expect(read('', { 'word/document.xml': renamed })).toBe('~~Dear Ada~~');
  // The cut takes the closing tags of the document and the paragraph, and the last character of
  // the run's. The words are all still there, but the reader must throw rather than pass off a
  // part as the whole.
  expect(() => read('', { 'word/document.xml': document.slice(0, -20) })).toThrow('breaks off');
});

test('an old document has the text in its boxes, and no word for a hyphen', async () => {
  const file = readFileSync(join(import.meta.dirname, 'seal.fixture.doc'));
  // The first block is the note that only the text was read. "Donaudampfschiff" has hyphens that
  // show only at a line's end, for which the library writes "undefined" between the letters. The
  // converter has to take that out.
  expect((await docToMarkdown(file)).split('\n\n').slice(1)).toEqual([
    'Donaudampfschiff',
    '## Text boxes',
    'No. 7',
  ]);
});
