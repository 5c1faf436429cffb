import { expect, test } from 'vitest';
import { decodeText } from './decode-text';

test.each([
  ['pl', 'Łódź; 7 000 zł', [0xa3, 0xf3, 0x64, 0x9f, ...Buffer.from('; 7 000 z'), 0xb3]],
  ['de', 'Größe; 5 €', [...Buffer.from('Gr'), 0xf6, 0xdf, ...Buffer.from('e; 5 '), 0x80]],
  ['ru', 'Größe; 5 €', [...Buffer.from('Gr'), 0xf6, 0xdf, ...Buffer.from('e; 5 '), 0x80]],
  ['ru', 'Сумма;', [0xd1, 0xf3, 0xec, 0xec, 0xe0, 0x3b]],
  ['de', undefined, [0xd1, 0xf3, 0xec, 0xec, 0xe0, 0x3b]],
])(
  'a text without Unicode is read as programs write it for users with the language %s',
  (language, text, bytes) => {
    expect(decodeText(Uint8Array.from(bytes), language)).toBe(text);
  },
);

test.each([
  [
    '<meta http-equiv=Content-Type content="text/html; charset=windows-1255">',
    [0xf9, 0xec, 0xe5, 0xed],
    'שלום',
  ],
  ["<?xml version='1.0' encoding='Shift_JIS'?>", [0x93, 0xfa, 0x96, 0x7b], '日本'],
  ['<meta charset="utf-8">', [0x47, 0x72, 0xf6, 0xdf, 0x65], 'Größe'],
  ['<meta charset="mine">', [0x47, 0x72, 0xf6, 0xdf, 0x65], 'Größe'],
])('a file that begins with %s is read so, where that can be', (head, bytes, text) => {
  expect(decodeText(Uint8Array.from([...Buffer.from(head), ...bytes]), 'fr')).toBe(head + text);
});
