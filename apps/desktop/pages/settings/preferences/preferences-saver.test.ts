/*
 * Drives the saver against a bridge stub whose disk can be full, to check that an edit survives a
 * failed save and is later written without undoing other changes.
 */
import { fail, ok } from '@ostral/contract/envelope';
import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { expect, test, vi } from 'vitest';
import { installBridge } from '../../bridge-client/bridge.fixture';
import { PreferencesSaver } from './preferences-saver';

test('only what the user has edited is written, once it can be, and stands over what was changed meanwhile', async () => {
  const main: { preferences: UserPreferences; isFull: boolean } = {
    preferences: { name: 'J', notes: 'Tea.' },
    isFull: true,
  };
  installBridge({
    async ipc(request) {
      // Reads are answered even while the disk is full; the refusal below applies to writes.
      if (request.type !== 'rpc' || request.method === 'config.readPreferences') return ok(main.preferences);
      if (main.isFull) return fail('internal', 'The disk is full');
      main.preferences = { ...main.preferences, ...Object(request.params) };
      return ok();
    },
  });
  const show = vi.fn();
  const saver = new PreferencesSaver(show);
  await saver.refresh();
  saver.schedule({ notes: 'Tea. No' });
  await saver.flush();
  main.preferences = { name: 'Joanna', notes: 'Tea. Metric units.' };
  await saver.refresh();
  // A second refresh has run by now, but with an edit still unsaved it must not redraw the form.
  expect(show).toHaveBeenCalledOnce();
  saver.schedule({ notes: 'Tea. No sugar.' });
  main.isFull = false;
  await saver.flush();
  // The name comes from the outside change, while the user's notes replace 'Tea. Metric units.'
  expect(show).toHaveBeenLastCalledWith({ name: 'Joanna', notes: 'Tea. No sugar.' });
});
