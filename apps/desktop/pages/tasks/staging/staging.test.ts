/*
 * Exercises staging from both ends: edits to a staged plan through the store, and applying,
 * undoing and asking the agent with the main process played by a fixture. The stores are
 * module-wide and shared by the tests, so a test that depends on the staging sets or clears it
 * first. Held answers let a test change workspace, cancel or hide while a request is still open.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { BulkOp } from '@ostral/core/tasks/bulk-suggestion';
import { expect, test } from 'vitest';
import { useDataStore } from '../../stores/data/data-state';
import { dataStore } from '../../stores/data/data-store';
import { heldAnswer, installMainProcess } from '../../stores/main-process.fixture';
import { useWorkspaceStore } from '../../stores/workspace/workspace-state';
import { taskActions } from '../actions/task-actions';
import { askAgent } from '../agent/ask-agent';
import { taskRecord } from '../tasks.fixture';
import { applyBulkOpGroup } from './apply-bulk-ops';
import { applyStagedGroup } from './apply-staged-group';
import { stageOps } from './staged-ops';
import { getStaging, taskStaging } from './task-staging-store';

const WORKSPACE = 'one';

/**
 * Shows the workspace as well, because the edits and `getStaging()` without an argument work on
 * the shown one.
 */
function stage(...ops: BulkOp[]): void {
  installMainProcess();
  taskStaging.show(WORKSPACE);
  taskStaging.startFromPlan(WORKSPACE, { title: 'Plan', subtitle: '', isMultiOp: false }, ops);
}

const move = (projectId: string, ...taskIds: string[]): BulkOp => ({
  kind: 'addToProject',
  projectId,
  taskIds,
});

test('a row is retargeted alone, into an op that already goes there if there is one', () => {
  stage(move('p', 'a', 'b', 'c'));
  taskStaging.setRowOpTarget('a', { kind: 'addToProject', projectId: 'q' });
  taskStaging.setRowOpTarget('b', { kind: 'addToProject', projectId: 'q' });
  taskStaging.setRowOpTarget('c', { kind: 'addToProject', projectId: 'r' });
  // c was the last task left in the first op, so that op turned from p to r in place; b had joined
  // a in the op made for q.
  expect(getStaging()).toMatchObject({ ops: [move('r', 'c'), move('q', 'a', 'b')], focusedOpIndex: 1 });
});

test('rows join the focused op, and taking the last one out ends the op and then the staging', () => {
  stage(move('p', 'a'));
  taskStaging.appendOps(WORKSPACE, [{ kind: 'archive', taskIds: ['b'] }]);
  // Appending moved the focus to the archive op, so c joins that one. Taking out a then ends the
  // first op, and the focus follows the archive op from 1 to 0.
  taskStaging.toggleTask('c');
  taskStaging.toggleTask('a');
  expect(getStaging()).toMatchObject({
    suggestion: { title: '2 changes staged' },
    ops: [{ kind: 'archive', taskIds: ['b', 'c'] }],
    focusedOpIndex: 0,
  });
  taskStaging.toggleTask('b');
  taskStaging.toggleTask('c');
  expect(getStaging()).toBeNull();
});

test('of an applied group, what failed comes back to be tried again', async () => {
  stage(move('p', 'moved', 'refused'));
  installMainProcess({
    'tasks.run': ({ id }) => (id === 'refused' ? fail('internal', 'No') : ok(taskRecord(String(id)))),
  });
  await applyStagedGroup(WORKSPACE, [0]);
  // Only the refused task is back: removing the group had ended the staging, so a new one begins
  // under the old title.
  expect(getStaging()).toMatchObject({ suggestion: { title: 'Plan' }, ops: [move('p', 'refused')] });
});

test('an undo puts back the status and session of the items that succeeded, and of no other', async () => {
  const main = installMainProcess({
    'tasks.run': ({ id }) => (id === 'refused' ? fail('internal', 'No') : ok(taskRecord(String(id)))),
  });
  const outcome = await applyBulkOpGroup(
    [
      { kind: 'delete', taskIds: ['refused', 'running', 'unknown'] },
      { kind: 'schedule', taskIds: ['running'], scheduledAt: 'some day' },
    ],
    [taskRecord('refused'), taskRecord('running', { status: 'in_progress', sessionId: 's' })],
  );
  // The two successes are the deletes of running and unknown; the refused delete and the schedule
  // with an unreadable date are the two failures.
  expect(outcome).toMatchObject({ succeeded: 2, failures: ['No', 'Missing parameters for bulk op'] });
  await outcome.revert?.();
  // Skips the three delete requests. The delete of unknown succeeded, but the given tasks hold no
  // record of it, so there is no earlier status to send back.
  expect(main.sent('tasks.run').slice(3)).toEqual([
    { action: 'restore', id: 'running', status: 'in_progress', sessionId: 's' },
  ]);
});

test('an undo takes back what the plan did where it still stands, and keeps what was changed since', async () => {
  const tasks = ['rent', 'call'].map((id) => taskRecord(id, { scheduledAt: '2027-01-01T09:00:00Z' }));
  useDataStore.setState({ tasks });
  const main = installMainProcess({
    'tasks.create': ({ title }) => ok(taskRecord(String(title), { title: String(title) })),
    'tasks.run': ({ action: _action, id, ...patch }) => {
      // Answers with the stored task plus the patch, so changes add up from one request to the
      // next.
      const task = useDataStore.getState().tasks.find((other) => other.id === id);
      return ok({ ...taskRecord(String(id)), ...task, ...patch });
    },
  });
  const plan: BulkOp[] = [
    { kind: 'schedule', taskIds: ['rent', 'call'], scheduledAt: '2027-01-04T09:00:00Z' },
    move('p', 'rent'),
    { kind: 'create', newTasks: [{ title: 'buy' }, { title: 'pack' }] },
  ];
  const { revert } = await applyBulkOpGroup(stageOps(plan), tasks);
  await taskActions.setSchedule('rent', Date.parse('2027-01-06T09:00:00Z'));
  await taskActions.rename('buy', 'Buy milk');
  // Three changes still stand: the creation of pack, the project of rent and the schedule of call.
  // Two were overtaken: the schedule of rent, now 6 January, and buy, which has a new name. The
  // requests below run against the order of the plan, creations first.
  expect(await revert?.()).toMatchObject({ succeeded: 3, failures: [], kept: 2 });
  expect(main.sent('tasks.run').slice(-3)).toEqual([
    { action: 'dismiss', id: 'pack' },
    { action: 'update', id: 'rent', projectId: null },
    { action: 'update', id: 'call', scheduledAt: '2027-01-01T09:00:00Z', scheduledAtSource: null },
  ]);
});

test('the tasks of a plan go into its workspace, also once the user has gone on to another', async () => {
  const creation = heldAnswer();
  const main = installMainProcess({ 'tasks.create': creation.answer });
  useWorkspaceStore.setState({ workspaceId: WORKSPACE });
  const applied = applyBulkOpGroup(
    stageOps([{ kind: 'create', newTasks: [{ title: 'a' }, { title: 'b' }] }]),
    [],
  );
  useWorkspaceStore.setState({ workspaceId: 'two' });
  dataStore.onWorkspaceChange('two');
  // Both answers arrive after the switch; the requests must still name the first workspace, and
  // its tasks must not show up in the list of the second.
  for (const title of ['a', 'b']) await creation.release(ok(taskRecord(title)));
  expect(await applied).toMatchObject({ succeeded: 2 });
  expect(main.sent('tasks.create')).toMatchObject(Array(2).fill({ workspaceId: WORKSPACE }));
  expect(useDataStore.getState().tasks).toEqual([]);
});

test('the answer to a cancelled request is dropped, and an empty answer ends in the pill', async () => {
  const suggest = heldAnswer();
  installMainProcess({ 'tasks.agentSuggest': suggest.answer });
  const scope = { workspaceId: WORKSPACE, key: 'home', tasks: [] };
  taskStaging.show(WORKSPACE);
  // Drops what an earlier test may have left in this workspace.
  taskStaging.clearStaging();
  void askAgent(scope, 'first');
  taskStaging.clearStaging();
  void askAgent(scope, 'second');
  // The first release answers the first, cancelled request, so the second one is still thinking.
  await suggest.release(ok({ suggestions: [{ title: 'Late', detail: '', ops: [move('p', 'a')] }] }));
  expect(getStaging()?.status).toBe('thinking');
  await suggest.release(ok({ suggestions: [] }));
  expect(getStaging()).toMatchObject({ status: 'error', errorMessage: 'No matches — try a different ask.' });
});

test('a plan that comes while the user looks elsewhere waits for them', async () => {
  const suggest = heldAnswer();
  installMainProcess({ 'tasks.agentSuggest': suggest.answer });
  taskStaging.show(WORKSPACE);
  taskStaging.clearStaging();
  void askAgent({ workspaceId: WORKSPACE, key: 'home', tasks: [] }, 'Plan my week');
  taskStaging.hide();
  await suggest.release(ok({ suggestions: [{ title: 'Week', detail: '', ops: [move('p', 'a')] }] }));
  // Hidden, not lost: the plan is stored under its workspace, and showing that brings it up,
  // titled by the user's request and not by the suggestion.
  expect(getStaging()).toBeNull();
  taskStaging.show(WORKSPACE);
  expect(getStaging()).toMatchObject({ suggestion: { title: 'Plan my week' }, ops: [move('p', 'a')] });
});
