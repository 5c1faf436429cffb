/*
 * Pins down the text parsers behind the viewers with small inputs: tables and their delimiters,
 * grep output, terminal colours and diffs. Most cases are look-alikes that a simpler parser would
 * misread.
 */
import { expect, test } from 'vitest';
import { pairDiffLines } from '../rich-content/diff/side-by-side';
import { diffOfChange } from './diff/file-change';
import { detectDelimiter, parseCsvRows } from './parse-csv';
import { parseAnsiSpans } from './terminal/ansi';
import { looksLikeGrepLines } from './terminal/grep-lines';

// The first line becomes the header, so `rows` starts at the second. A quote inside an unquoted
// field is plain text, a blank line is skipped and a short row is filled up with empty cells.
test.each([
  ['a,b\r\n"x,\n""y""",z\r\n', [['x,\n"y"', 'z']], false],
  [
    'a,b\n5" nail,1\n\nshort',
    [
      ['5" nail', '1'],
      ['short', ''],
    ],
    false,
  ],
  ['a\n1\n2\n', [['1'], ['2']], false],
  ['a\n1\n2\n3', [['1'], ['2']], true],
])('reads the table %j', (text, rows, truncated) => {
  // The 2 caps the data rows: three of them give two and `truncated`, while exactly two do not.
  expect(parseCsvRows(text, ',', 2)).toMatchObject({ rows, truncated });
});

// Decimal commas and a comma in a heading must not outvote the semicolon, and a semicolon within
// quotes does not count. Prose without columns falls back to the comma.
test.each([
  ['Name;Price\nA;1,50\nB;2,50', ';'],
  ['Name, first;Price\nA;1\nB;2', ';'],
  ['Name;Price;Note\nA;1,50\nB;2\nC;3;x', ';'],
  ['a,b\n"x;y",2', ','],
  ['one column\nof text; and more', ','],
  // A bank's: without headings, or below a few lines about the account.
  ['Rent;-850,00\nPower;-85,10', ';'],
  ['Account 7\nBalance;1,50;EUR\n\nPayee;Amount;Balance\nRent;-850,00;86,60\nPower;-85,10;1,50', ';'],
])('%j is divided at %j', (text, delimiter) => {
  expect(detectDelimiter(text)).toBe(delimiter);
});

test('a line that only names the delimiter is no row', () => {
  const text = 'sep=|\r\nName|Price\r\nA;1|2';
  expect(parseCsvRows(text, detectDelimiter(text), 5)).toMatchObject({
    header: ['Name', 'Price'],
    rows: [['A;1', '2']],
  });
});

test('files that are named by date are no lines of a file', () => {
  // `2024-05-01.md` begins with a number and a hyphen, just as the context line `11-before` does.
  const outputs = ['11-before\n12:match', 'Found 1 file\n2024-05-01.md', '2024-05-01.md:1:match'];
  expect(outputs.map(looksLikeGrepLines)).toEqual([true, false, false]);
});

test('terminal colours last until they are reset', () => {
  // An empty `\x1b[m` resets everything. In `38;5;41` the 41 is a palette index and must not be
  // taken for a red background.
  expect(parseAnsiSpans('\x1b[1;31merror\x1b[42m!\x1b[m \x1b[38;5;41mdone')).toEqual([
    { text: 'error', bold: true, fg: '#ef4444' },
    { text: '!', bold: true, fg: '#ef4444', bg: '#22c55e' },
    { text: ' ' },
    { text: 'done' },
  ]);
});

test('an edit that only adds a line break is a change', () => {
  const edit = { id: 'c', filePath: 'a', toolType: 'Edit', original: 'a', modified: 'a\n' } as const;
  expect(diffOfChange(edit)?.hunks[0]?.lines.map(({ kind }) => kind)).toEqual(['context', 'addition']);
});

// Behind its diff sign `-- b` becomes `--- b`, which looks like a file header but must stay a
// removed line. One removal against two additions leaves the left side of `C` empty.
test('a split diff sets replaced lines beside their replacements', () => {
  const diff = diffOfChange({
    id: 'c',
    filePath: 'a',
    toolType: 'Edit',
    original: 'a\n-- b\nz',
    modified: 'a\n++ B\nC\nz\nend',
  });
  const rows = pairDiffLines(diff?.hunks[0]?.lines ?? []).map(
    ({ before, after }) => `${before?.text ?? ''}|${after?.text ?? ''}`,
  );
  expect(rows).toEqual(['a|a', '-- b|++ B', '|C', 'z|z', '|end']);
});
