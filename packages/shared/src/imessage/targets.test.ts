/*
 * Checks that differently written handles count as the same person, both in TypeScript and in the
 * SQL counterpart, and which handle a written address resolves to.
 */
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { isSameHandle, isSameHandleSql, resolveIMessageTarget } from './targets';

/**
 * It needs no tables: each case brings its stored handle as a subquery of one row.
 */
const database = new DatabaseSync(':memory:');

test.each([
  ['0176 12345678', '+4917612345678', true],
  ['+49 (0)176 12345678', '+4917612345678', true],
  ['0049 176 12345678', '+4917612345678', true],
  ['06 12 34 56 78', '+33612345678', true],
  ['(415) 555-1212', '+14155551212', true],
  ['1-415-555-1212', '+14155551212', true],
  ['BO@example.com ', 'bo@example.com', true],
  ['+1 512 3456789', '+4915123456789', false],
  ['0176 12345678', '17612345678@example.com', false],
  ['555-1212', '+14155551212', false],
  ['0176 12345679', '+4917612345678', false],
  ["a@b' OR '1", '+4917612345678', false],
])('%s is %s: %s', (written, stored, same) => {
  // The written handle becomes part of the SQL text, so the case with a quote in it also shows
  // that the statement stays intact. SQLite answers 1 or 0, hence Number(same) below.
  const found = database.prepare(`SELECT ${isSameHandleSql('id', written)} AS same FROM (SELECT ? AS id)`);
  expect([isSameHandle(written, stored), isSameHandle(stored, written), found.get(stored)?.same]).toEqual([
    same,
    same,
    Number(same),
  ]);
});

// Spaces and brackets around an area code stay; a "(0)" after the country code, invisible
// direction marks and "tel:" go.
test.each([
  ['+44 (0)20 7946 0958', '+44 20 7946 0958'],
  ['\u202a+49 176 12345678\u202c', '+49 176 12345678'],
  ['tel:+14155551212', '+14155551212'],
  ['(0176) 12345678', '(0176) 12345678'],
])('a text to %s goes to %s', (written, handle) => {
  expect(resolveIMessageTarget(written)).toEqual({ kind: 'handle', handle });
});
