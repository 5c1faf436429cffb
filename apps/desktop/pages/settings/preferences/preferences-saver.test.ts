import { fail, ok } from '@ostral/contract/envelope';
import type { UserPreferences } from '@ostral/core/config/user-preferences';
import { expect, test, vi } from 'vitest';
import { installBridge } from '../../bridge-client/bridge.fixture';
import { PreferencesSaver } from './preferences-saver';

test.each([
  ['Tea.', 'Tea. No', 'Tea. Metric units.', 'Tea. Metric units. No sugar.'],
  ['', 'No', 'Metric units.', 'No sugar.\nMetric units.'],
])('to the notes %j the user and the agent add at once', async (before, typed, stored, both) => {
  const main: { preferences: UserPreferences; write?: () => unknown } = { preferences: { notes: before } };
  installBridge({
    async ipc(request) {
      if (request.type !== 'rpc' || request.method === 'config.readPreferences') return ok(main.preferences);
      if (!main.write) return fail('internal', 'The disk is full');
      main.preferences = Object(request.params);
      main.write();
      return ok();
    },
  });
  const show = vi.fn();
  const saver = new PreferencesSaver(show);
  await saver.refresh();
  saver.schedule({ notes: typed });
  main.preferences = { notes: stored };
  await saver.flush();
  // The user goes on in what the form shows while it is saved.
  main.write = vi
    .fn()
    .mockImplementationOnce(() => saver.schedule({ notes: typed.replace('No', 'No sugar.') }));
  await saver.flush();
  expect(show).toHaveBeenCalledOnce();
  await saver.flush();
  expect(show).toHaveBeenLastCalledWith({ notes: both });
});

test('what could not be saved leaves a field alone that has been changed since', async () => {
  const main: { preferences: UserPreferences; isFull: boolean } = {
    preferences: { name: 'J' },
    isFull: true,
  };
  installBridge({
    async ipc(request) {
      if (request.type !== 'rpc' || request.method === 'config.readPreferences') return ok(main.preferences);
      if (main.isFull) return fail('internal', 'The disk is full');
      main.preferences = { ...main.preferences, ...Object(request.params) };
      return ok();
    },
  });
  const saver = new PreferencesSaver(vi.fn());
  await saver.refresh();
  saver.schedule({ name: 'Jo', language: 'English', location: { city: 'Oslo' } });
  await saver.flush();
  main.preferences = { name: 'Joanna', location: { city: 'Rome' } };
  saver.schedule({ location: { city: 'Bergen' } });
  main.isFull = false;
  await saver.flush();
  expect(main.preferences).toEqual({ name: 'Joanna', language: 'English', location: { city: 'Bergen' } });
});
