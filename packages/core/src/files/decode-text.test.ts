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
