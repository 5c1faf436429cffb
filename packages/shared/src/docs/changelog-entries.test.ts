/*
 * Checks how release notes are parsed, ordered and cut to the newest ten, using file sets built in
 * memory.
 */
import { expect, test } from 'vitest';
import { newestEntries } from './changelog-entries';

/**
 * Windows line endings, both quote styles, a colon inside the title and a version ending in zero
 * all have to survive parsing.
 */
const note = (date: string) =>
  `---\r\ndate: "${date}"\r\ntitle: 'New: Charts!'\r\nversion: 1.10\r\n---\r\n\r\nNotes\r\n`;

test('dated notes come first, then legacy ones by version number', () => {
  const files = new Map([
    ['0.2.9.md', '# Nine'],
    ['2025-01-01-0.2.10.md', '## Features'],
    ['a.md', note('2026-01-02')],
    ['b.md', note('2026-03-04')],
  ]);
  expect(newestEntries(files)).toMatchObject([
    { date: '2026-03-04', title: 'New: Charts!', version: '1.10', slug: 'new-charts', content: 'Notes' },
    { date: '2026-01-02' },
    { date: '', title: 'Release Notes', version: '0.2.10', slug: 'v0.2.10' },
    { title: 'Nine' },
  ]);
});

test('only the ten newest are kept', () => {
  const files = new Map(Array.from({ length: 12 }, (_, minor) => [`1.${minor}.0.md`, '']));
  // Of 1.0.0 to 1.11.0, the ten highest end at 1.2.0.
  expect(newestEntries(files).at(-1)?.version).toBe('1.2.0');
});
