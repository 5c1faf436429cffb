/*
 * Pins down the order in which decodeText tries encodings, on bytes that are mostly spelled out by
 * number. The first table covers guesses from the user's language, the second what a file declares
 * of itself, and the third UTF-8 that is damaged at its end. Each call passes a language, so that
 * the locale of the machine has no say.
 */
import { expect, test } from 'vitest';
import { decodeText } from './decode-text';

// The same bytes can give different results: those of "Сумма;" are Cyrillic for "ru" but undefined
// for "de", because high bytes in a row are not taken for Latin and German has no other page. 0x9f
// within "Müller" points to a Mac, while 0x8a at the start of "Šibenik" stays windows-1252.
test.each([
  ['pl', 'Łódź; 7 000 zł', [0xa3, 0xf3, 0x64, 0x9f, ...Buffer.from('; 7 000 z'), 0xb3]],
  ['de', 'Größe; 5 €', [...Buffer.from('Gr'), 0xf6, 0xdf, ...Buffer.from('e; 5 '), 0x80]],
  ['de', 'Müller; Größe; 5 €', [...Buffer.from('M\x9fller; Gr\x9a\xa7e; 5 \xdb', 'latin1')]],
  ['fr', 'Réf. de l’été', [...Buffer.from('R\x8ef. de l\xd5\x8et\x8e', 'latin1')]],
  ['fr', 'l’été à Šibenik', [...Buffer.from('l\x92\xe9t\xe9 \xe0 \x8aibenik', 'latin1')]],
  ['ru', 'Größe; 5 €', [...Buffer.from('Gr'), 0xf6, 0xdf, ...Buffer.from('e; 5 '), 0x80]],
  ['ru', 'Сумма;', [0xd1, 0xf3, 0xec, 0xec, 0xe0, 0x3b]],
  ['th-Thai', 'ราคา', [0xc3, 0xd2, 0xa4, 0xd2]],
  [
    'ja-Jpan',
    'メモ;カタカナ;A社',
    [0x83, 0x81, 0x83, 0x82, 0x3b, 0x83, 0x4a, 0x83, 0x5e, 0x83, 0x4a, 0x83, 0x69, 0x3b, 0x41, 0x8e, 0xd0],
  ],
  ['ko-Kore', '용어집', [0xbf, 0xeb, 0xbe, 0xee, 0xc1, 0xfd]],
  ['zh-Hans', '术语表', [0xca, 0xf5, 0xd3, 0xef, 0xb1, 0xed]],
  ['zh-Hant', '一是', [0xa4, 0x40, 0xac, 0x4f]],
  ...['ja-Jpan', 'ko-Kore', 'zh-Hans', 'zh-Hant'].map((language): [string, string, number[]] => [
    language,
    'Größe für 5',
    [...Buffer.from('Gr'), 0xf6, 0xdf, ...Buffer.from('e f'), 0xfc, ...Buffer.from('r 5')],
  ]),
  ['de', undefined, [0xd1, 0xf3, 0xec, 0xec, 0xe0, 0x3b]],
])(
  'a text without Unicode is read as programs write it for users with the language %s',
  (language, text, bytes) => {
    expect(decodeText(Uint8Array.from(bytes), language)).toBe(text);
  },
);

// The last two declarations are passed over, "utf-8" because strict reading has failed by then and
// "mine" because no decoder has that name. Both texts fall back to windows-1252.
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

test.each([
  ['de', '“Größe”; Preis'],
  ['ja-Jpan', '用語集、日本語のメモ'],
])('a text in Unicode keeps all but the one letter that was cut through (%s)', (language, text) => {
  // The two added bytes begin a three-byte letter. In the German text that leaves four good signs
  // beyond ASCII out of five, just above the three quarters required.
  const bytes = Uint8Array.from([...Buffer.from(text), 0xe7, 0x94]);
  expect(decodeText(bytes, language)).toBe(`${text}\uFFFD`);
});
