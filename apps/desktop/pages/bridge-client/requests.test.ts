/*
 * Checks the path of a request through the proxy to a fake bridge, and the messages that failures
 * turn into. A test that needs a bridge installs only the members it uses, and they are gone when
 * it ends.
 */
import { fail, ok } from '@ostral/contract/envelope';
import { NO_SPEECH_DETECTED_ERROR } from '@ostral/core/dictation/no-speech';
import { expect, test, vi } from 'vitest';
import { installBridge } from './bridge.fixture';
import { BridgeCallError, getUserErrorMessage, IpcCallError } from './errors';
import { ipcClient } from './ipc-client';
import { resource, rpc } from './requests';
import { toTranscriptionErrorMessage } from './transcription-error';

test('answers the data of an envelope, and rejects a failed one', async () => {
  // The answers are used up in order, so the `rpc` call has to come before the `resource` call.
  const ipc = vi.fn().mockResolvedValueOnce(ok([])).mockResolvedValueOnce(fail('conflict', 'Busy'));
  installBridge({ ipc });
  expect(await rpc('theme.getPresets')).toEqual([]);
  await expect(resource('theme', 'list')).rejects.toThrow(IpcCallError);
  // Both requests carry an empty `params`, although the callers passed none. `toEqual` ignores a
  // `traceparent` that is undefined.
  expect(ipc.mock.calls.flat()).toEqual([
    { type: 'rpc', method: 'theme.getPresets', params: {} },
    { type: 'resource', resource: 'theme', op: 'list', params: {} },
  ]);
});

test('wraps what a member throws, and the user is told the cause', async () => {
  // No bridge is installed yet, so the read itself throws, before any call.
  expect(() => ipcClient.getHomeDir).toThrow('unavailable');
  installBridge({ getHomeDir: () => Promise.reject(new BridgeCallError('inner', new Error('No home'))) });
  const error = await ipcClient.getHomeDir().catch((thrown: unknown) => thrown);
  expect(error).toMatchObject({ name: 'BridgeCallError', method: 'getHomeDir' });
  // The message is found two causes down, past the `getHomeDir` and `inner` wrappers.
  expect(getUserErrorMessage(error)).toBe('No home');
});

test.each([
  [new Error("Error invoking remote method 'ipc': Quota used up"), 'Quota used up'],
  [new Error("Error invoking remote method 'ipc':"), "Error invoking remote method 'ipc':"],
  ['The AUDIO was corrupted', NO_SPEECH_DETECTED_ERROR],
  [new BridgeCallError('ipc', undefined), 'Transcription failed. Please try again.'],
  [null, 'Unknown transcription error'],
])('a transcription that fails with %s says %j', (error, message) => {
  expect(toTranscriptionErrorMessage(error)).toBe(message);
});
