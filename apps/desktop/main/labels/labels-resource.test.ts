/*
 * Runs the labels handler against a workspace on disk and reads the outcome back with
 * `listLabels`. One handler with stubbed sessions, automations and broadcasts serves all the
 * tests, and each test sets up its workspace before using it.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { listLabels } from '@ostral/shared/config/labels';
import { setUpWorkspace, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { expect, test, vi } from 'vitest';
import { createLabelsHandler } from './labels-resource';

/**
 * `update` throws if it is reached, which an empty automation list rules out. The 3 comes back as
 * `strippedSessions` in the deletion test.
 */
const labels = createLabelsHandler({
  sessionManager: { clearDeletedLabel: async () => 3 },
  automationService: { list: () => [], update: () => expect.fail() },
  broadcastInvalidation: vi.fn(),
});
const base = { workspaceId: 'w1', __windowWebContentsId: 1 };
/**
 * The calls start in the order of `names` without waiting for one another. The expected ids rely
 * on that order, because the later of two equal slugs gets the suffix.
 */
const create = (...names: string[]) =>
  Promise.all(names.map((name) => labels.create({ ...base, input: { name } })));

test('every label gets a valid, free id and an icon of its own', async () => {
  const { root } = setUpWorkspace();
  await create(' Big Deal! ', 'Big Deal', '仕事', `${'a'.repeat(29)} b`, 'Heartbeat');
  expect(listLabels(root).map(({ id }) => id)).toEqual([
    'big-deal',
    'big-deal-2',
    'label',
    'a'.repeat(29),
    // The plain id marks the heartbeat's own sessions.
    'heartbeat-2',
  ]);
  // Five labels were created, so a size of 5 means that no icon was given twice.
  expect(new Set(listLabels(root).map(({ icon }) => icon)).size).toBe(5);
});

test('labels are renamed, reordered and deleted; a bad order changes nothing', async () => {
  const { root } = setUpWorkspace();
  await create('a', 'b', 'c');
  await labels.update({ ...base, type: 'update', labelId: 'a', input: { name: 'Z' } });
  await labels.update({ ...base, type: 'reorder', orderedIds: ['c', 'b', 'a'] });
  // Each order breaks another rule: one id too few, a duplicate, an unknown id. The last check of
  // the test still finds `c` before `a`.
  for (const orderedIds of [
    ['a', 'b'],
    ['a', 'a', 'b'],
    ['a', 'b', 'x'],
  ]) {
    expect(await labels.update({ ...base, type: 'reorder', orderedIds })).toMatchObject({
      error: { category: 'internal' },
    });
  }
  expect(await create('x'.repeat(81))).toMatchObject([
    { error: { message: 'The name can have at most 80 characters.' } },
  ]);
  expect(await labels.delete({ ...base, labelId: 'b' })).toEqual({ ok: true, data: { strippedSessions: 3 } });
  expect(listLabels(root)).toMatchObject([{ id: 'c' }, { id: 'a', name: 'Z' }]);
});

test('a label file with a typo is kept when the next label is created', async () => {
  const { root } = setUpWorkspace();
  // Breaks off in the middle of the JSON. Creating a label must then leave two files: a new
  // configuration and a copy of the broken one.
  writeFiles(root, { 'labels/config.json': '{"labels": [' });
  await create('a');
  expect(readdirSync(join(root, 'labels'))).toEqual([
    'config.json',
    expect.stringContaining('config.json.corrupt-'),
  ]);
});
