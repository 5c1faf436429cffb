/*
 * Pins down how parseCsv treats quotes, line breaks, blank rows, unnamed columns and the choice of
 * separator.
 */
import { expect, test } from 'vitest';
import { parseCsv } from './parse-csv';

test('reads quotes, line breaks, short rows and a byte-order mark', () => {
  expect(parseCsv('\uFEFFname,,note\r\nAda,x,"a, ""b""\nc"\r\n,,\n\nBob\n')).toEqual({
    headers: ['name', '', 'note'],
    rows: [
      { name: 'Ada', note: 'a, "b"\nc' },
      { name: 'Bob', note: '' },
    ],
  });
});

test('cells are separated by what stands first between them, outside of quotes', () => {
  expect(parseCsv('name;city\nAda;"Bonn; Berlin, Kiel"').rows).toEqual([
    { name: 'Ada', city: 'Bonn; Berlin, Kiel' },
  ]);
  // The quoted semicolon does not count, so the comma after it is the separator, and c;d stays one
  // cell.
  expect(parseCsv('"a;b",c;d\n1,2;3').rows).toEqual([{ 'a;b': '1', 'c;d': '2;3' }]);
});
