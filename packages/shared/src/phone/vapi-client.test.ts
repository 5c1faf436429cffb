import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, test } from 'vitest';
import { z } from 'zod';
import { requestVapi } from './vapi-client';

test('a call whose connection breaks may have been placed, unlike one that reached nobody', async () => {
  const server = await startLoopbackServer((request) => request.socket.destroy());
  const place = () =>
    requestVapi(
      { apiKey: 'key', apiUrl: server.url },
      { operation: 'call', path: '/call', body: {}, reply: z.unknown() },
    );
  const broken = await place();
  await server.close();
  expect([broken, await place()]).toMatchObject([{ code: 'timeout' }, { code: 'network' }]);
});
