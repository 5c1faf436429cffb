/*
 * Checks the order and the fallback of filterNamedItems: "mark" starts a word in the name "Weekly
 * marks" (2), but only the slug "marketing-surveys" (3 / 10 = 0.3), so the name match comes first.
 */
import { expect, test } from 'vitest';
import { filterNamedItems } from './menu-matching';

const WORKFLOWS = [
  { name: 'Answer mail', slug: 'reply-to-customers' },
  { name: 'Review surveys', slug: 'marketing-surveys' },
  { name: 'Weekly marks', slug: 'weekly-marks' },
];

test.each([
  ['reply-to', ['Answer mail']],
  ['customers', ['Answer mail']],
  ['Answer mail', ['Answer mail']],
  ['mark', ['Weekly marks', 'Review surveys']],
  ['invoice', []],
])('%j finds workflows by their names, then by their commands', (typed, found) => {
  const matches = filterNamedItems(
    WORKFLOWS,
    ({ name }) => name,
    typed,
    ({ slug }) => slug,
  );
  expect(matches.map(({ name }) => name)).toEqual(found);
});
