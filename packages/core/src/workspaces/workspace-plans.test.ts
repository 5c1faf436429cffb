/*
 * Pins the decisions about workspaces: slugs, following the backend's list, choosing a successor,
 * restoring windows and moving to another folder. The plans are pure functions, so short made-up
 * lists are enough input.
 */
import { expect, test } from 'vitest';
import {
  computeWorkspacePathRecoveryPlan,
  computeWorkspaceSyncPlan,
  pickWorkspaceSuccessor,
  resolveWindowPlan,
} from './workspace-plans';
import { generateSlug } from './workspace-slug';

/**
 * One workspace for each character, so "AB" gives ids A and B, and an empty text gives no
 * workspaces.
 */
const list = (ids: string) => [...ids].map((id) => ({ id }));

test.each([
  ['My Team!', 'my-team'],
  ['?!', 'workspace'],
  ['a'.repeat(60), 'a'.repeat(50)],
])('the slug of %j is %j', (name, slug) => {
  expect(generateSlug(name)).toBe(slug);
});

// The local list is A and B with A as default. When the backend knows only C and B, A goes and the
// default passes to B, the first one kept.
test.each([
  { backend: '', keep: 'AB', add: '', defaultWorkspaceId: 'A' },
  { backend: 'CB', keep: 'B', add: 'C', defaultWorkspaceId: 'B' },
  { backend: 'C', keep: '', add: 'C', defaultWorkspaceId: 'C' },
])('A and B follow the backend list $backend', ({ backend, keep, add, defaultWorkspaceId }) => {
  expect(computeWorkspaceSyncPlan(list('AB'), list(backend), 'A')).toEqual({
    keep: list(keep),
    add: list(add),
    defaultWorkspaceId,
  });
});

test.each([
  ['ABC', 'A', 'B'],
  ['ABC', 'C', 'B'],
  ['ABC', 'X', 'A'],
  ['A', 'A', null],
])('in %s the successor of %s is %s', (ids, removed, successor) => {
  expect(pickWorkspaceSuccessor(list(ids), removed)).toBe(successor);
});

test('only windows of existing workspaces are restored, else one window opens', () => {
  const saved = [{ workspaceId: 'X' }, { workspaceId: 'B', route: '/skills', bounds: {} }];
  // The saved `bounds` must not come through. `toEqual` overlooks the `focused` key, which is
  // there but undefined.
  expect(resolveWindowPlan(saved, list('AB')).windows).toEqual([{ workspaceId: 'B', route: '/skills' }]);
  expect(resolveWindowPlan([], list('AB'), 'B').windows).toEqual([{ workspaceId: 'B' }]);
  expect(resolveWindowPlan([], list('AB'), 'X').windows).toEqual([{ workspaceId: 'A' }]);
  expect(resolveWindowPlan(saved, [])).toEqual({ windows: [], needsDefaultWorkspace: true });
});

test('a workspace moves only to a folder that holds more', () => {
  // The length of the path stands in for the content score: "bb" only ties with "aa" and loses,
  // while "bbb" wins by 3 to 2.
  const plan = (found: string) =>
    computeWorkspacePathRecoveryPlan(
      [{ id: 'A', rootPath: 'aa' }],
      new Map([['A', found]]),
      (path) => path.length,
    );
  expect(plan('bb')).toEqual([]);
  expect(plan('bbb')).toEqual([{ workspaceId: 'A', oldPath: 'aa', newPath: 'bbb' }]);
});
