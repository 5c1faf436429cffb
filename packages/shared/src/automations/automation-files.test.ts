/*
 * Tests a workspace's automation files on disk: merging and compacting the run log, seeding the
 * starters, and loading damaged definitions. Each test gets its own temporary root. The bundled
 * assets are taken from the repository itself, so the seeding tests depend on the real starter
 * templates and must change along with them.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { tempDir } from '@ostral/testkit/temp-dir';
import { beforeEach, expect, test } from 'vitest';
import { setBundledAssetsRoot } from '../paths/bundled-assets';
import { writeFiles } from '../workspaces/workspace.fixture';
import { loadAutomations, saveAutomationConfig } from './automation-files';
import { compactAutomationRuns, loadAutomationRuns } from './run-history';
import { seedStarterAutomations } from './starter-automations';

const MARKER = '.starter-seeded-automations';
let root: string;

beforeEach(() => {
  root = tempDir();
  setBundledAssetsRoot(fileURLToPath(new URL('../../../..', import.meta.url)));
});

const read = (file: string) => readFileSync(join(root, file), 'utf8');

test('the lines of a run merge, and compaction keeps the newest runs of each automation and ends those that were under way', () => {
  // Both lines of run r become one: startedAt is the smaller of 100 and 120, scheduledFor comes
  // from the first line, and status and sessionId come from the second. The null line and the cut
  // one at the end must be skipped.
  const lines = [
    { id: 'old', automationId: 'a', status: 'skipped', startedAt: 1 },
    { id: 'other', automationId: 'b', status: 'completed', isUnderWay: true, startedAt: 2 },
    { id: 'r', automationId: 'a', status: 'started', startedAt: 100, scheduledFor: 60 },
    null,
    { id: 'r', automationId: 'a', status: 'completed', startedAt: 120, sessionId: 's' },
  ].map((line) => JSON.stringify(line));
  writeFiles(root, { 'automation-runs.jsonl': `${lines.join('\n')}\n{"id":"cut` });
  const merged = {
    id: 'r',
    automationId: 'a',
    status: 'completed',
    startedAt: 100,
    scheduledFor: 60,
    sessionId: 's',
  };
  expect(loadAutomationRuns(root, 'a')).toMatchObject([merged, { id: 'old' }]);

  compactAutomationRuns(root, 1);
  // With a limit of 1, automation a keeps r (100) and loses old (1). Run other is the only one of
  // b, and its isUnderWay flag makes it failed although its status said completed.
  expect(loadAutomationRuns(root)).toEqual([
    merged,
    expect.objectContaining({
      id: 'other',
      status: 'failed',
      error: expect.stringContaining('closed before'),
    }),
  ]);
  // Two records, plus the empty string after the last newline.
  expect(read('automation-runs.jsonl').split('\n')).toHaveLength(3);
});

test('a new workspace gets both starters, switched off, and deleted ones stay away', () => {
  seedStarterAutomations(root);
  expect(loadAutomations(root)).toMatchObject([
    { name: 'Memory Review', enabled: false, icon: 'brain' },
    { name: 'Morning Briefing', enabled: false },
  ]);

  // Saving an empty list stands for a user who deletes both starters.
  saveAutomationConfig(root, []);
  seedStarterAutomations(root);
  expect(loadAutomations(root)).toEqual([]);
  // The rename is noted although there was nothing to rename, so a later automation with the old
  // name is left alone.
  expect(read(MARKER)).toBe('["memory-review:renamed","memory-review","morning-briefing"]');
});

test('retired starters go, changed ones are renamed once, and a taken name is not repeated', () => {
  // The names match the starters except for case. Without createdAt and updatedAt both load as 0,
  // so these automations count as unchanged.
  const names = ['END OF DAY CHECK-IN', 'weekly memory review', 'morning briefing'];
  writeFiles(root, {
    [MARKER]: '["end-of-day-checkin","memory-review"]',
    'automations.json': JSON.stringify({
      automations: names.map((name) => ({ id: name, name, cron: '0 1 * * *' })),
    }),
  });
  seedStarterAutomations(root);
  expect(loadAutomations(root)).toMatchObject([
    { name: 'Memory Review', cron: '0 15 * * 5' },
    { name: 'morning briefing', cron: '0 1 * * *' },
  ]);

  const [, briefing] = loadAutomations(root);
  // Its two timestamps are still equal, so only the update noted in the marker protects it from
  // being renamed.
  const own = [{ ...briefing!, name: 'Weekly Memory Review' }];
  saveAutomationConfig(root, own);
  seedStarterAutomations(root);
  expect(loadAutomations(root)).toEqual(own);
});

test('a retired or changed starter that the user has made theirs stays as it is', () => {
  // An updatedAt of 2 against a createdAt of 1 marks these as changed by the user.
  const own = ['End of Day Check-in', 'Weekly Memory Review'].map((name) => ({
    ...{ id: name, name, prompt: 'Mine', cron: '0 1 * * *', enabled: true },
    ...{ createdAt: 1, updatedAt: 2 },
  }));
  writeFiles(root, {
    [MARKER]: '["end-of-day-checkin","memory-review","morning-briefing"]',
    'automations.json': JSON.stringify({ automations: own }),
  });
  seedStarterAutomations(root);
  expect(loadAutomations(root)).toEqual(own);
});

test('values of the wrong kind cost neither their automation nor the others, and are kept by the next save', () => {
  // The first entry is mended with defaults, while the third has no id and is dropped.
  const automations = [{ id: 'a', name: 5, model: 5, enabled: 'no' }, { id: 'b', name: 'B' }, { name: 'C' }];
  const text = JSON.stringify({ automations });
  writeFiles(root, { 'automations.json': text });
  const loaded = loadAutomations(root);
  expect(loaded).toMatchObject([
    { id: 'a', name: 'Untitled', enabled: false },
    { id: 'b', name: 'B' },
  ]);
  // The first save copies the damaged file before replacing it. The second finds the file just
  // written, which is whole, so there are two files and not three.
  saveAutomationConfig(root, loaded);
  saveAutomationConfig(root, loaded);
  expect(readdirSync(root).map(read)).toContain(text);
  expect(readdirSync(root)).toHaveLength(2);
});

test.each(['{ broken', '{"automations":"none"}'])('seeding leaves the broken file %s alone', (text) => {
  writeFiles(root, { 'automations.json': text });
  seedStarterAutomations(root);
  expect(read('automations.json')).toBe(text);
  // Without a marker, the next seeding starts afresh once the file is repaired.
  expect(existsSync(join(root, MARKER))).toBe(false);
});
