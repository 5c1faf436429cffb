/*
 * Sends values through the codec and back, expecting them unchanged.
 */
import { expect, test } from 'vitest';
import { decodeWire, encodeWire } from './wire-codec';

// With blocks of 12,288 bytes, 60,001 bytes take five, the last one partly filled.
test.each<[string, unknown]>([
  ['plain data', { text: 'a\0é😀', list: [1, null, true], nested: {} }],
  ['absent values', [undefined, { cleared: undefined }]],
  ['numbers that JSON lacks', [Number.NaN, Number.NEGATIVE_INFINITY]],
  ['bytes of several blocks', Uint8Array.from({ length: 60_001 }, (_, index) => index % 251)],
  ['a view into a larger buffer', new Uint8Array([1, 2, 3, 4]).subarray(1, 3)],
  ['a buffer and a date', [new Uint8Array([7]).buffer, new Date(5)]],
  ["a record that imitates the codec's tags", { $wire: 'bytes', value: 'AAAA' }],
  ['a key named __proto__', JSON.parse('{"__proto__":{"polluted":true}}')],
])('carries %s', (_name, value) => {
  // The strict comparison also tells a key holding undefined from a missing key.
  expect(decodeWire(encodeWire(value))).toStrictEqual(value);
});
