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
