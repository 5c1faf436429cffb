import { ok } from '@ostral/contract/envelope';
import { expect, test } from 'vitest';
import { installBridge } from '../../bridge-client/bridge.fixture';
import { PreferencesSaver } from './preferences-saver';

test('what was typed waits for no answer, and an answer from before it is dropped', async () => {
  const answering = Promise.withResolvers<void>();
  const written: unknown[] = [];
  installBridge({
    async ipc(request) {
      if (request.type === 'rpc' && request.method === 'config.writePreferences')
        written.push(request.params);
      await answering.promise;
      return ok({ notes: 'Tea' });
    },
  });
  const saver = new PreferencesSaver();
  const earlier = saver.read();
  const saving = [{ notes: 'Tea.' }, { location: { city: 'Oslo' } }].map((changes) => {
    saver.schedule(changes);
    return saver.flush();
  });
  expect(written.at(-1)).toEqual({ notes: 'Tea.', location: { city: 'Oslo' } });
  answering.resolve();
  expect(await earlier).toBeUndefined();
  await Promise.all(saving);
  expect(await saver.read()).toBeDefined();
});
