/*
 * Runs a chat turn and then an outside request while a recording proxy is named in the
 * environment. What the proxy has seen tells which traffic was sent through it and which went
 * direct.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSessionManager, transcriptOf } from '../sessions/session-manager.fixture';
import { followUserProxy } from './user-proxy';

test('the proxy sees what leaves the machine, and nothing of a chat with the local backend', async () => {
  const seen: Array<string | undefined> = [];
  const proxy = createServer((request, response) => {
    seen.push(request.url);
    response.end();
  });
  // A request to an https address asks the proxy for a tunnel with CONNECT, where the URL is just
  // host and port. The 502 refuses the tunnel, so nothing travels on to the outside.
  proxy.on('connect', (request, socket) => {
    seen.push(request.url);
    socket.on('error', () => undefined).end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  onTestFinished(() => void proxy.close());
  const { port } = proxy.address() as AddressInfo;
  for (const name of ['HTTP_PROXY', 'HTTPS_PROXY']) vi.stubEnv(name, `127.0.0.1:${port}`);
  // On Windows the two are one.
  vi.stubEnv('no_proxy', '');
  vi.stubEnv('NO_PROXY', 'intranet.example');
  // Reads the variables when called, so it has to follow the stubs.
  onTestFinished(followUserProxy());

  const app = await startSessionManager();
  const session = await app.create();
  await app.turn(session, 'Hello');
  expect(transcriptOf(session)).toEqual(['user: Hello', 'assistant: Done.']);
  // The engine looks for news of its own outside.
  expect(seen.filter((address) => !address?.endsWith(':443'))).toEqual([]);

  // The fetch fails because of the refused tunnel; the recorded address below proves that it got
  // as far as the proxy.
  await expect(fetch('https://provider.example/v1')).rejects.toThrow();
  expect(seen).toContain('provider.example:443');
  expect(process.env.NO_PROXY).toMatch(/^intranet\.example,localhost,127\.0\.0\.1/);
});
