/*
 * Runs the workspace folder code against real files in a temporary home: settings round trips,
 * repair, plugin renaming and the merging of duplicates. Each test starts from setUpWorkspace,
 * which leaves one workspace, w1, in the folder sales, then edits files on disk and calls the
 * function under test. Expected values are read back from disk, since most of these functions
 * matter for what they leave there.
 */
import { readFileSync, rmSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { listLabels, saveLabelConfig } from '../config/labels';
import { readJsonFileSync } from '../files/read-json';
import { buildDeduplicatedDiskIndex } from './disk-index';
import { setUpWorkspace, writeFiles } from './workspace.fixture';
import { loadWorkspaceConfig, saveWorkspaceConfig } from './workspace-config';
import {
  createWorkspaceAtPath,
  discoverWorkspacesInDefaultLocation,
  generateUniqueWorkspacePath,
  loadWorkspace,
} from './workspace-folders';

test('settings keep unknown keys and store the working folder in portable form', () => {
  const { root, home } = setUpWorkspace();
  const config = {
    ...loadWorkspaceConfig(root)!,
    extra: 1,
    defaults: { workingDirectory: join(home, 'docs') },
  };
  // The absolute path under home goes in, ~/docs is what lies on disk, and loading expands it
  // again, so callers never see the portable form.
  saveWorkspaceConfig(root, config);
  expect(readJsonFileSync(join(root, 'config.json'))).toMatchObject({
    defaults: { workingDirectory: '~/docs' },
  });
  expect(loadWorkspaceConfig(root)).toMatchObject({ extra: 1, defaults: config.defaults });
});

test('repairing a folder that lost its settings keeps its labels', () => {
  const { root } = setUpWorkspace();
  const labels = [{ id: 'work', name: 'Work', icon: 'star' }];
  saveLabelConfig(root, { version: 2, labels });
  // With config.json gone the id is lost too, so createWorkspaceAtPath makes a new one. The labels
  // survive because it writes an empty label file only where none exists.
  rmSync(join(root, 'config.json'));
  expect(createWorkspaceAtPath(root, 'Sales').id).toMatch(/^ws_[0-9a-f]{8}$/);
  expect(listLabels(root)).toEqual(labels);
});

// Only a name with the legacy prefix is replaced, by one derived from the workspace name Sales.
// The second row stays although it does not match Sales. The author field shows that the other
// members are carried over.
test.each([
  ['quelm-workspace-x', 'ostral-sales'],
  ['ostral-former-name', 'ostral-former-name'],
])('opening turns the plugin name %s into %s', (before, after) => {
  const { root } = setUpWorkspace();
  writeFiles(root, { '.claude-plugin/plugin.json': JSON.stringify({ name: before, author: 'me' }) });
  loadWorkspace(root);
  expect(readJsonFileSync(join(root, '.claude-plugin/plugin.json'))).toEqual({ name: after, author: 'me' });
});

test('folders with one id merge into the fullest, and the other is kept out of discovery', () => {
  const { root: loser } = setUpWorkspace();
  // The folder sales is taken, so this yields the next free name beside it. Passing w1 as the id
  // below makes both folders claim the same workspace.
  const winner = generateUniqueWorkspacePath('Sales', dirname(loser));
  createWorkspaceAtPath(winner, 'Sales', {}, 'w1');
  const automations = (...records: object[]) => JSON.stringify({ version: 1, automations: records });
  writeFiles(loser, {
    'sessions/only/notes.md': 'only here',
    'sessions/both/session.ostral.json': '{"lastUsedAt":1,"lastMessageAt":9}',
    'connectors/crm/config.json': '{"updatedAt":1}',
    'skills/prep/SKILL.md': 'edited',
    'automations.json': automations(
      { id: 'a', updatedAt: 2 },
      { id: 'b', updatedAt: 1, prompt: 'same age' },
      { id: 'c' },
    ),
    'automation-runs.jsonl': '{"id":"r1","again":true}\nbroken\n{"id":"r2"}\n',
  });
  // Three sessions and one connector give this folder a content score of 4, against 3 for the
  // other with its two sessions and one connector.
  writeFiles(winner, {
    'sessions/x/notes.md': '',
    'sessions/y/notes.md': '',
    'sessions/both/session.ostral.json': '{"lastUsedAt":1,"lastMessageAt":5}',
    'connectors/crm/config.json': '{"createdAt":2}',
    'skills/prep/SKILL.md': 'original',
    'automations.json': automations(
      { id: 'a', updatedAt: 1 },
      { id: 'b', updatedAt: 1 },
      { name: 'Without an id' },
    ),
    'automation-runs.jsonl': '{"id":"r1"}',
  });

  // This call does the merging as well as the indexing, so the reads below must come after it.
  expect(buildDeduplicatedDiskIndex(discoverWorkspacesInDefaultLocation(), [])).toEqual(
    new Map([['w1', winner]]),
  );

  const read = (path: string) => readFileSync(join(winner, path), 'utf8');
  expect(read('sessions/only/notes.md')).toBe('only here');
  // lastUsedAt is equal, so lastMessageAt decides: 9 beats 5 and the loser's session replaces the
  // winner's.
  expect(read('sessions/both/session.ostral.json')).toBe('{"lastUsedAt":1,"lastMessageAt":9}');
  expect(read('connectors/crm/config.json')).toBe('{"createdAt":2}');
  expect(read('skills/prep/SKILL.md')).toBe('original');
  // The newer a comes from the loser, b is a tie and keeps the winner's record without the prompt,
  // c is added, and the record without an id is dropped.
  expect(JSON.parse(read('automations.json')).automations).toEqual([
    { id: 'a', updatedAt: 2 },
    { id: 'b', updatedAt: 1 },
    { id: 'c' },
  ]);
  // The repeated r1 keeps the winner's line, the broken line is left out, and r2 starts on its own
  // line although the winner's file had no final newline.
  expect(read('automation-runs.jsonl')).toBe('{"id":"r1"}\n{"id":"r2"}\n');
  expect(read('../.merged/sales/skills/prep/SKILL.md')).toBe('edited');
  // The .merged folder lies among the workspaces but has no config.json directly in it, so
  // discovery passes over it.
  expect(discoverWorkspacesInDefaultLocation()).toEqual([winner]);
});
