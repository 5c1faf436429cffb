/*
 * Pins down how quoted mail is cut off, how addresses are read out of headers and who is copied on
 * a reply to all. Each case calls the exported functions with literal text, so no state passes
 * between them.
 */
import { expect, test } from 'vitest';
import { stripQuotedReply } from './quoted-reply';
import { headerAddresses, mergeReplyAllCc, resolveReplyAllCc } from './reply-all';

// In the first body each non-blank line behind the wrapped "wrote:" starts with ">", so nothing
// stands for the quote. The other two have bare lines there and get "…".
test.each([
  ['Yes\n\n  On 3 May 2026 at 9:00, Ada\n<ada@x.io> wrote:\n> old\n\n> older\n', 'Yes'],
  ['Yes\n_____\nFrom: Ada\nTo: Bob\nSent: 3 May 2026\nold', 'Yes\n…'],
  ['Yes\n--- original message ---\nold', 'Yes\n…'],
])('cuts the quote off %j', (body, own) => {
  expect(stripQuotedReply(body)).toBe(own);
});

// The third body has 202 characters between the year and "wrote:", two more than the marker
// allows. The first has no line feed before "On", which a marker needs.
test.each([
  'On 3 May 2026 Ada wrote:\n> old',
  'Yes\nOn Monday Ada wrote:\nmore',
  `Yes\nOn 3 May 2026 ${'x'.repeat(200)} wrote:\nmore`,
  'Yes, but:\nOn 3 May 2026 Ada wrote:\n> May I sign?\nNo!\n> Thanks',
  'Put this below:\n__________\nDirector\nand call me first',
  'Yes\nFrom: Ada\nSent: today',
])('keeps all of %j', (body) => {
  expect(stripQuotedReply(body)).toBe(body);
});

test('finds addresses however they are wrapped', () => {
  expect(headerAddresses('[A](MAILTO:a@x.io); <b@x.io>\nDoe, Cy <c@x.io>')).toEqual([
    'a@x.io',
    'b@x.io',
    'c@x.io',
  ]);
  const named =
    '"<eve@x.io>" <a@x.io>, "Doe \\"D\\", eve@x.io" <b@x.io>, <eve@x.io> <c@x.io>, "d e"@x.io, "F, eve@x.io," F <f@x.io>, g@x.io (eve@x.io, G)';
  expect(headerAddresses(named)).toEqual(['a@x.io', 'b@x.io', 'c@x.io', '"d e"@x.io', 'f@x.io', 'g@x.io']);
  // A quote that never closes is no quoted name, so the address behind it still counts.
  expect(headerAddresses('a@x.io, " <eve@x.io>')).toEqual(['a@x.io', 'eve@x.io']);
});

test('a reply to all copies everyone else once', () => {
  const headers = { from: 'Ada <ada@x.io>', to: 'me@x.io, Bob@x.io', cc: 'BOB@X.IO, cy@x.io, ada@x.io' };
  expect(resolveReplyAllCc(headers, ['ME@x.io'])).toEqual(['Bob@x.io', 'cy@x.io']);
  // For a self reply the To addresses count as addressed already, which leaves only Cy from the
  // CC.
  expect(resolveReplyAllCc(headers, [], true)).toEqual(['cy@x.io']);
  // As a blind copy, which the others do not know of.
  expect(resolveReplyAllCc(headers, ['di@x.io'])).toEqual([]);
  const family = '"Doe, Cy" <CY@x.io>, "Doe, Di" <di@x.io>';
  expect(mergeReplyAllCc(`${family}; Me <me@x.io>`, headers, ['me@x.io'])).toBe(`${family}, Bob@x.io`);
  expect(mergeReplyAllCc(undefined, { to: 'me@x.io' }, ['me@x.io'])).toBeUndefined();
});
