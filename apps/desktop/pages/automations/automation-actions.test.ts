/*
 * Checks where the route ends up when the user does or does not move during a slow delete or
 * create. `heldAnswer` keeps the request open, so that a navigation can take place before the
 * answer is released.
 */
import { ok } from '@ostral/contract/envelope';
import type { CreateAutomationInput } from '@ostral/core/automations/automation-input';
import { expect, test } from 'vitest';
import { useLocation } from '../routes/navigation';
import { heldAnswer, installMainProcess } from '../stores/main-process.fixture';
import { deleteAutomation, saveAutomationFromEditor, showAutomation } from './automation-actions';

test('the list takes the place of a deleted automation, but not of the one that the user has opened since', async () => {
  const deletion = heldAnswer();
  installMainProcess({ 'automations.delete': deletion.answer });
  // In the first pass the deleted automation 'a' is still open, so the list replaces it; in the
  // second, 'b' was opened meanwhile and stays.
  for (const [opened, route] of [
    ['a', '/automations'],
    ['b', '/automations/b'],
  ] as const) {
    // Not awaited yet: the request has to be pending when the next line navigates.
    const deleted = deleteAutomation('w', 'a');
    showAutomation(opened);
    await deletion.release(ok(null));
    await deleted;
    expect(useLocation.getState().route).toBe(route);
  }
});

test('a new automation shows itself, but not to a user who has gone on by then', async () => {
  const creation = heldAnswer();
  installMainProcess({ 'automations.create': creation.answer });
  // The first pass goes nowhere, so the route ends at the created id, which is 'new' in the answer
  // below.
  for (const [visited, route] of [
    [undefined, '/automations/new'],
    ['b', '/automations/b'],
  ] as const) {
    const saved = saveAutomationFromEditor('w', undefined, {} as CreateAutomationInput);
    if (visited) showAutomation(visited);
    await creation.release(ok({ id: 'new' }));
    await saved;
    expect(useLocation.getState().route).toBe(route);
  }
});
