/*
 * Pins down how memories are ordered, searched, turned into slugs and numbered when a slug is
 * taken.
 */
import { expect, test } from 'vitest';
import { filterMemoryItems, numberIfTaken, orderMemoryItems, slugifyMemoryName } from './memory-items';

const items = [
  { id: 'a', name: 'Alpha' },
  { id: 'b', name: 'Beta', description: 'About Mail' },
  { id: 'c', name: 'Gamma', content: '| Anna Haddad | anna@example.com |' },
  { id: 'index', name: 'Index' },
];

test('the priority item leads, and stale or repeated keys of the order are skipped', () => {
  // "c" is missing from the stored order, so it comes last.
  expect(orderMemoryItems(items, ['b', 'gone', 'index', 'a', 'b'], 'index').map(({ id }) => id)).toEqual([
    'index',
    'b',
    'a',
    'c',
  ]);
});

test('words are found wherever they stand in a memory, in any case', () => {
  // One word stands in the description and the other in the name; every word has to match
  // somewhere.
  expect(filterMemoryItems(items, ' mAIL beta')).toEqual([items[1]]);
  expect(filterMemoryItems(items, 'haddad gamma')).toEqual([items[2]]);
  expect(filterMemoryItems(items, 'mail gamma')).toEqual([]);
});

test.each([
  [' Work Projects ', 'work-projects'],
  ['my_notes  2024', 'my-notes-2024'],
  ['Q3 — Plans', 'q3-plans'],
  ['../Cafe\u0301 menu', 'café-menu'],
  ['仕事 ملاحظات', '仕事-ملاحظات'],
  [`${'長'.repeat(59)} い`, '長'.repeat(59)],
  ['__!!', ''],
])('%j becomes the slug %j', (name, slug) => {
  // In the long case the hyphen is the 60th character: it survives the cut and is then trimmed,
  // which leaves 59.
  expect(slugifyMemoryName(name)).toBe(slug);
});

test.each([
  [
    { slug: 'plans', name: 'plans' },
    { slug: 'plans-3', name: 'plans 3' },
  ],
  [
    { slug: 'plans', name: '(Plans)' },
    { slug: 'plans-3', name: '(Plans)' },
  ],
  [
    { slug: 'new', name: 'New' },
    { slug: 'new', name: 'New' },
  ],
])('beside two memories called Plans, %j becomes %j', (memory, expected) => {
  const existing = ['Plans', 'Plans-2'].map((slug) => ({ slug, name: 'Plans' }));
  // "Plans-2" blocks "plans-2" despite its capital, hence the 3. "(Plans)" differs from "Plans" as
  // a name, so only its slug is numbered.
  expect(numberIfTaken(memory, existing)).toEqual(expected);
});
