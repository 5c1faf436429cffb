import { ok } from '@ostral/contract/envelope';
import { expect, test } from 'vitest';
import { useLocation } from '../routes/navigation';
import { heldAnswer, installMainProcess } from '../stores/main-process.fixture';
import { deleteAutomation, showAutomation } from './automation-actions';

test('the list takes the place of a deleted automation, but not of the one that the user has opened since', async () => {
  const deletion = heldAnswer();
  installMainProcess({ 'automations.delete': deletion.answer });
  for (const [opened, route] of [
    ['a', '/automations'],
    ['b', '/automations/b'],
  ] as const) {
    const deleted = deleteAutomation('w', 'a');
    showAutomation(opened);
    await deletion.release(ok(null));
    await deleted;
    expect(useLocation.getState().route).toBe(route);
  }
});
