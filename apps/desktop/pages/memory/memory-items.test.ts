import { expect, test } from 'vitest';
import { filterMemoryItems, orderMemoryItems, slugifyMemoryName } from './memory-items';

const items = [
  { id: 'a', name: 'Alpha' },
  { id: 'b', name: 'Beta', description: 'About Mail' },
  { id: 'c', name: 'Gamma' },
  { id: 'index', name: 'Index' },
];

test('the priority item leads, and stale or repeated keys of the order are skipped', () => {
  expect(orderMemoryItems(items, ['b', 'gone', 'index', 'a', 'b'], 'index').map(({ id }) => id)).toEqual([
    'index',
    'b',
    'a',
    'c',
  ]);
});

test('a query also matches descriptions, in any case', () => {
  expect(filterMemoryItems(items, 'mAIL')).toEqual([items[1]]);
});

test.each([
  [' Work Projects ', 'work-projects'],
  ['my_notes  2024', 'my-notes-2024'],
  ['Q3 — Plans', 'q3-plans'],
  ['../Café menu', 'caf-menu'],
  ['__!!', ''],
])('%j becomes the slug %j', (name, slug) => {
  expect(slugifyMemoryName(name)).toBe(slug);
});
