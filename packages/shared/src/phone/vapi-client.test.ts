/*
 * Runs `requestVapi` against a server on this machine, to check how broken connections are told
 * apart and that the key stays out of messages.
 */
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, test } from 'vitest';
import { z } from 'zod';
import { requestVapi } from './vapi-client';

test('a call whose connection breaks may have been placed, unlike one that reached nobody', async () => {
  // The request arrives before the socket is destroyed, so the client cannot know whether it was
  // acted on.
  const server = await startLoopbackServer((request) => request.socket.destroy());
  const place = () =>
    requestVapi(
      { apiKey: 'key', apiUrl: server.url },
      { operation: 'call', path: '/call', body: {}, reply: z.unknown() },
    );
  const broken = await place();
  // Nothing listens at the address any more, so the same request now fails before anyone receives
  // it.
  await server.close();
  expect([broken, await place()]).toMatchObject([{ code: 'timeout' }, { code: 'network' }]);
});

test('a refusal that quotes the key is passed on without it', async () => {
  // The server echoes the whole header, "Bearer secret", of which only the key must be replaced.
  const server = await startLoopbackServer(({ headers }, response) =>
    response.writeHead(400).end(JSON.stringify({ message: `No credit for ${headers.authorization}` })),
  );
  const refusal = await requestVapi(
    { apiKey: 'secret', apiUrl: server.url },
    { operation: 'status', path: '/call/1', reply: z.unknown() },
  );
  await server.close();
  expect(refusal).toMatchObject({ message: 'Vapi returned 400: No credit for Bearer [key]' });
});
