import { fail, ok } from '@ostral/contract/envelope';
import type { TodoTask } from '@ostral/core/tasks/task';
import { expect, test } from 'vitest';
import { useDataStore } from '../../stores/data/data-state';
import { reconcileTasks, stableKeyOf } from '../../stores/data/task-cache';
import { heldAnswer, installMainProcess } from '../../stores/main-process.fixture';
import { taskRecord } from '../tasks.fixture';
import { requestNewTask, requestTaskCommand } from './task-requests';

const cached = () => useDataStore.getState().tasks;
const titles = () => cached().map(({ title }) => title);
/**
 * The clone gives new objects on each read, so a check of identity passes only if `reconcileTasks`
 * keeps the old ones.
 */
const fetchList = (...tasks: TodoTask[]) =>
  useDataStore.setState({ tasks: reconcileTasks(structuredClone(tasks)) });

test('a new task shows once, in one row, whether the list or the answer comes first', async () => {
  const creation = heldAnswer();
  installMainProcess({ 'tasks.create': creation.answer });
  const [old, created] = [taskRecord('old'), taskRecord('new')];
  fetchList(old);
  void requestNewTask({ title: 'new' });
  // Taken while the placeholder shows, to prove at the end that the row keeps its key when the
  // real task replaces it.
  const keys = cached().map(stableKeyOf);

  fetchList(created, old);
  expect(titles()).toEqual(['new', 'old']);
  await creation.release(ok(created));
  // This list lacks the created task, as one read before the creation would, and the task must
  // stay.
  fetchList(old);
  expect(cached()).toEqual([created, old]);
  fetchList(created, old);
  expect(cached().map(stableKeyOf)).toEqual(keys);
});

test('a refused task goes again', async () => {
  installMainProcess({ 'tasks.create': () => fail('internal', 'No') });
  await requestNewTask({ title: 'new' });
  expect(titles()).toEqual([]);
});

test('a list read before a change does not take it back, and unchanged tasks keep their identity', async () => {
  const [a, b] = [taskRecord('a'), taskRecord('b')];
  installMainProcess({
    'tasks.run': () => ok({ ...a, status: 'done', updatedAt: '2027-01-02T00:00:00.000Z' }),
  });
  fetchList(a, b);
  await requestTaskCommand({ action: 'complete', id: 'a' });
  const shown = cached();
  expect(shown[0]?.status).toBe('done');
  fetchList(a, b);
  // `toBe` asks for the very same array, so a read that changes nothing must not replace it.
  expect(cached()).toBe(shown);
});
