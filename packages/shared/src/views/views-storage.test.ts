/*
 * Tests how the list of views comes about on first use and how a damaged file is treated, each in
 * a temporary folder.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { getDefaultViews } from '@ostral/core/sessions/session-list-view';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { readJsonFileSync } from '../files/read-json';
import { writeRecords } from '../sessions/entries.fixture';
import { listViews, saveViews } from './views-storage';

test('seeds the defaults, or moves the smart labels over', () => {
  expect(listViews(tempDir())).toEqual(getDefaultViews());
  const root = tempDir();
  const labelsPath = join(root, 'labels', 'config.json');
  // The last two entries have no id and are dropped; the first changes its prefix from `smart-` to
  // `view-`.
  writeRecords(labelsPath, { labels: [], smartLabels: [{ id: 'smart-urgent' }, {}, 3] });
  expect(listViews(root)).toEqual([{ id: 'view-urgent' }]);
  expect(readJsonFileSync(labelsPath)).toEqual({ labels: [] });
});

test('a broken file lists the defaults and is kept aside by the next save', () => {
  const root = tempDir();
  writeFileSync(join(root, 'views.json'), '{');
  expect(listViews(root)).toEqual(getDefaultViews());
  saveViews(root, []);
  expect(listViews(root)).toEqual([]);
  // The two entries are the new `views.json` and the broken one under another name.
  expect(readdirSync(root)).toHaveLength(2);
});
