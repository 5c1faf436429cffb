/*
 * Sends raw requests through a router built from a small table of handlers and compares the
 * envelopes that come back. Each test builds its own router, spy and start-up gate with `setUp`,
 * so a stage settled in one test stays open in the others. The gate has a single stage, and of the
 * two resource operations `run` waits for it while `list` does not.
 */
import { fail, type IpcRecovery, ok } from '@ostral/contract/envelope';
import { expect, test, vi } from 'vitest';
import { z } from 'zod';
import { RETRY, Refusal } from './refusal';
import { createRouter } from './router';
import { requireReadiness } from './routes';
import { StartupReadiness } from './startup-readiness';

/**
 * Hands its parameters back as data, which shows what the router passed on.
 */
const echo = async (params: unknown) => ok(params);

function setUp() {
  const startupReadiness = new StartupReadiness(['sessionRuntime']);
  const run = vi.fn(echo);
  const route = createRouter({
    rpcs: {
      'notes.echo': echo,
      'notes.parse': async (params) => ok(z.object({ newText: z.string().max(3) }).parse(params)),
      'notes.throw': () => Promise.reject(new Error('Disk full')),
      'notes.throwText': () => Promise.reject('odd'),
      'notes.refuse': () => Promise.reject(new Refusal('conflict', 'Someone else is writing', RETRY)),
    },
    resources: { notes: requireReadiness({ list: echo, run }, ['sessionRuntime'], ['run']) },
    startupReadiness,
    deviceId: 'dvc_test',
  });
  return { route, run, startupReadiness };
}

// `constructor` and `toString` exist on every plain object, so their rows fail if a lookup reads
// inherited properties. A row without a fourth entry expects an envelope without a recovery.
test.each([
  [null, 'input_invalid', 'Unknown request type'],
  [{ type: 'rpc', method: 'constructor' }, 'input_invalid', 'Unknown RPC method: constructor'],
  [{ type: 'resource', resource: 'nope', op: 'list' }, 'input_invalid', 'Unknown resource: nope'],
  [
    { type: 'resource', resource: 'notes', op: 'toString' },
    'input_invalid',
    "Operation 'toString' not supported for resource 'notes'",
  ],
  [
    { type: 'rpc', method: 'notes.parse', params: {} },
    'input_invalid',
    'The new text is missing or not valid.',
  ],
  [
    { type: 'rpc', method: 'notes.parse', params: { newText: 'four' } },
    'input_invalid',
    'The new text can have at most 3 characters.',
  ],
  [{ type: 'rpc', method: 'notes.throw' }, 'internal', 'Disk full'],
  [{ type: 'rpc', method: 'notes.throwText' }, 'internal', 'Unknown error'],
  [{ type: 'rpc', method: 'notes.refuse' }, 'conflict', 'Someone else is writing', RETRY],
] as const)(
  'answers %j with a failure envelope',
  async (request, category, message, recovery?: IpcRecovery) => {
    expect(await setUp().route(1, request)).toEqual(fail(category, message, recovery));
  },
);

test('tells a resource the real sender, whatever the page claims, and an RPC nothing', async () => {
  const { route } = setUp();
  const params = { __windowWebContentsId: 99 };
  expect(await route(7, { type: 'resource', resource: 'notes', op: 'list', params })).toEqual(
    ok({ __windowWebContentsId: 7 }),
  );
  // No parameters were sent, so a sender id added to an RPC would show up here as data.
  expect(await route(7, { type: 'rpc', method: 'notes.echo' })).toEqual(ok());
});

test('holds only gated operations until start-up is ready', async () => {
  const { route, run, startupReadiness } = setUp();
  // Not awaited here: the answer stays pending until the stage is marked, and waiting for it now
  // would hang the test.
  const held = route(1, { type: 'resource', resource: 'notes', op: 'run' });
  await route(1, { type: 'resource', resource: 'notes', op: 'list' });
  expect(run).not.toHaveBeenCalled();
  startupReadiness.markReady('sessionRuntime');
  expect((await held).ok).toBe(true);
});

test("answers a gated operation with start-up's first error", async () => {
  const { route, startupReadiness } = setUp();
  startupReadiness.markFailed('sessionRuntime', new Error('Engine missing'));
  // Comes too late to matter: a promise that has been rejected cannot be resolved afterwards.
  startupReadiness.markReady('sessionRuntime');
  expect(await route(1, { type: 'resource', resource: 'notes', op: 'run' })).toEqual(
    fail('internal', 'Engine missing'),
  );
});
