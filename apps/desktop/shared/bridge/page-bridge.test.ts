/*
 * Runs the bridge and its RPC members against a mock transport that gives one fixed envelope to
 * any request. The tests check what goes out on the channel, how a failed envelope reaches the
 * caller, and which calls the compiler must refuse.
 */
import { expect, test, vi } from 'vitest';
import { fail, type IpcResponse, ok } from '../envelope';
import { rpc, rpcFire } from './member-kinds';
import { createPageBridge, readOstralEnv } from './page-bridge';

function transportAnswering(response: IpcResponse) {
  const versions = { node: '1', chrome: '2', shell: '3' };
  return { versions, request: vi.fn(async () => response), send: vi.fn(), subscribe: vi.fn() };
}

test('an RPC member builds its request and answers the data', async () => {
  const transport = transportAnswering(ok('data'));
  const bridge = createPageBridge(transport);

  expect(await bridge.teamMemoryRead('plans')).toBe('data');
  await bridge.teamMemoryList();

  // Both calls use the one channel `ipc`; the method travels inside the request.
  expect(transport.request.mock.calls).toEqual([
    ['ipc', [{ type: 'rpc', method: 'teamMemory.read', params: { slug: 'plans' } }]],
    ['ipc', [{ type: 'rpc', method: 'teamMemory.list', params: {} }]],
  ]);
});

test('a failed envelope fails an RPC, is the answer of logout, and is dropped when fired', async () => {
  const failure = fail('internal', 'Disk full');
  const transport = transportAnswering(failure);

  await expect(createPageBridge(transport).teamMemoryList()).rejects.toThrow('Disk full');
  // Logout resolves with the failed envelope, so its caller has to look at `ok` itself.
  await expect(createPageBridge(transport).logout()).resolves.toEqual(failure);
  await expect(rpcFire('auth.logout').bind(transport)()).resolves.toBeUndefined();
  // An empty message must still give an error that names the method.
  await expect(createPageBridge(transportAnswering(fail('internal', ''))).teamMemoryList()).rejects.toThrow(
    'RPC teamMemory.list failed',
  );
});

test('a member for an unknown method or with wrong parameters does not compile', () => {
  // @ts-expect-error no such method
  rpc('teamMemory.shred');
  // @ts-expect-error no such parameter
  rpc('teamMemory.read', 'path');
  // @ts-expect-error a slug is text
  rpc('teamMemory.read', 'slug').bind(transportAnswering(ok()))(7);
});

// Only the exact text `1` counts, so `true` leaves telemetry on.
test.each([
  ['1', true],
  ['true', false],
  [undefined, false],
])('OSTRAL_DISABLE_TELEMETRY=%s disables telemetry: %s', (value, telemetryDisabled) => {
  expect(readOstralEnv({ OSTRAL_DISABLE_TELEMETRY: value })).toEqual({ telemetryDisabled });
});
