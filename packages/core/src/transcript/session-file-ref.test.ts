/*
 * Checks which strings parse as session file references, and how an accepted one is split.
 */
import { expect, test } from 'vitest';
import { parseSessionFileRef } from './session-file-ref';

test('accepts a nested, padded reference', () => {
  expect(parseSessionFileRef('  data/a/My File (1).csv\n')).toEqual({
    ok: true,
    ref: 'data/a/My File (1).csv',
    prefix: 'data',
    segments: ['a', 'My File (1).csv'],
  });
});

// "data" has no segment after its prefix, "data/" has an empty one, and "Data/x" fails because
// prefixes are case-sensitive.
test.each([
  '',
  'data',
  'data/',
  'data//x',
  'data/./x',
  'data/../x',
  '/data/x',
  '~/data/x',
  'data/..\\x',
  'data:x/y',
  'Data/x',
  'tmp/x',
])('rejects %j', (value) => {
  expect(parseSessionFileRef(value)).toEqual({ ok: false, error: 'invalid_ref' });
});
