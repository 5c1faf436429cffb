/*
 * Checks that account numbers survive the way into a display slug and back, and that names and
 * tool prefixes resolve for further accounts as for the first.
 */
import { expect, test } from 'vitest';
import { parseDisplaySlug, toDisplaySlug } from './display-slug';
import { displayNameForSlug, stripIntegrationPrefix } from './integration-names';

test('further accounts are numbered from two and keep the name of their app', () => {
  expect(parseDisplaySlug(toDisplaySlug('a-b', 11))).toEqual({ slug: 'a-b', accountIndex: 11 });
  expect(['gmail', '-2', 'gmail-0'].map(parseDisplaySlug)).toEqual([null, null, null]);
  // "toString" must not find the method that every plain object inherits.
  expect(['gmail-3', 'acme-2', 'toString'].map(displayNameForSlug)).toEqual(['Gmail', 'acme-2', 'toString']);
});

// The last action has no separator after the prefix, so it stays whole.
test.each([
  ['gmail', 'GMAIL_SEND_EMAIL', 'SEND_EMAIL'],
  ['google-calendar-2', 'gcal_create_event', 'create_event'],
  ['notion', 'notion', 'notion'],
])('on %s, %s reads as %s', (server, action, expected) => {
  expect(stripIntegrationPrefix(server, action)).toBe(expected);
});
