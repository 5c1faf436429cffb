/*
 * Pins down how route text is brought to its canonical form, which parts of it are decoded, and
 * which source wins when a saved window is reopened. The cases go through the public functions, so
 * cleaning, matching and serializing are tested together.
 */
import { expect, test } from 'vitest';
import { resolvePersistedWindowRoute } from './persisted-route';
import { matchWindowRoute, normalizeWindowRoute } from './window-route';

test.each([
  ['  ', '/home'],
  ['#', '/home'],
  ['/SESSIONS', '/home'],
  ['https://example.com/sessions', '/home'],
  [' #sessions/ ', '/sessions'],
  ['/home?view=board&view=dashboard&x=1', '/home?view=dashboard'],
  ['/home?view=board', '/home'],
  ['/onboarding', '/onboarding/persona'],
  ['/onboarding/done', '/home'],
  ['/sessions/a%20b/?tab=1', '/sessions/a%20b'],
  ['/sessions/a/b', '/home'],
  ['/memory?filename=a&teamMemory=b', '/memory?teamMemory=b'],
  ['/memory?filename=notes file.md', '/memory?filename=notes+file.md'],
  ['/memory?filename=', '/memory'],
  ['/settings/labels?section=connections', '/settings/labels?section=connections'],
  ['/settings/mobile-companion?section=other', '/settings/mobile-companion'],
  ['/settings/other', '/home'],
])('%j normalises to %s, and stays so', (route, canonical) => {
  expect(normalizeWindowRoute(route)).toBe(canonical);
  // The second pass guards stability: a stored route is normalised again when it is read, and must
  // not drift.
  expect(normalizeWindowRoute(canonical)).toBe(canonical);
});

test('decodes the query but not the path', () => {
  expect(matchWindowRoute('/memory?filename=a+b')).toEqual({
    kind: 'memory',
    selection: { filename: 'a b' },
  });
  expect(matchWindowRoute('/skills/a%20b')).toEqual({ kind: 'skill', skillSlug: 'a%20b' });
});

// An empty string still counts as a saved route, so the last case ignores its URL. The third URL
// is relative and cannot be parsed without a base.
test.each([
  [undefined, 'file:///index.html?route=%2Fsessions%2Fabc#/skills/x', '/sessions/abc'],
  [undefined, 'file:///index.html#/skills/x', '/skills/x'],
  [undefined, 'index.html#/skills/x', '/home'],
  ['', 'file:///index.html#/skills/x', '/home'],
])('a window saved with %j and %j opens at %s', (route, url, expected) => {
  expect(resolvePersistedWindowRoute(route, url)).toBe(expected);
});
