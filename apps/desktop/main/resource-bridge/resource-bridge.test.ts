import type { ServerResponse } from 'node:http';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startDesktopResourceBridge } from './resource-bridge';

const SERVER = `require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method } = JSON.parse(line);
  if (method === 'exit') process.exit();
  console.log(JSON.stringify({ jsonrpc: '2.0', method: 'notifications/message' }));
  console.log(JSON.stringify({ jsonrpc: '2.0', id, result: process.pid }));
})`;

const data = (resource: string, frame: object) => `data: ${JSON.stringify({ resource, frame })}\n`;
const eventually = <T>(read: () => T) => expect.poll(read);

test('frames reach one server across reconnects, a new one after it ends, and only its responses come back', async () => {
  const streams: ServerResponse[] = [];
  const pids: number[] = [];
  const logged: string[] = [];
  let refusals = 1;
  const backend = await startLoopbackServer(async (request, response) => {
    if (request.url === '/desktop-bridge/w/response') {
      pids.push(JSON.parse(String(await readBody(request))).frame.result);
      response.end();
    } else if (refusals-- > 0) response.writeHead(503).end();
    else streams.push(response);
  });
  const bridge = startDesktopResourceBridge({
    backendBaseUrl: `${backend.url}/`,
    workspaceId: 'w',
    fetchImpl: fetch,
    resources: { chrome: { command: process.execPath, args: ['-e', SERVER] } },
    log: (line) => logged.push(line),
    reconnectDelayMs: 1,
  });
  onTestFinished(backend.close);
  onTestFinished(bridge.stop);

  await eventually(() => streams).toHaveLength(1);
  streams[0]?.write(data('files', { id: 0 }) + data('imessage', { id: 0 }) + data('chrome', { id: 1 }));
  streams[0]?.end('\n');
  await eventually(() => streams).toHaveLength(2);
  streams[1]?.write(`${data('chrome', { id: 2 }) + data('chrome', { method: 'exit' })}\n`);
  await eventually(() => logged.join()).toContain('chrome MCP exited');
  streams[1]?.write(`${data('chrome', { id: 3 })}\n`);

  await eventually(() => pids).toHaveLength(3);
  expect(new Set(pids).size).toBe(2);
  expect(logged.filter((line) => line.includes('no spawn config'))).toHaveLength(1);
});

test('a backend without a bridge is asked once', async () => {
  const logged: string[] = [];
  const fetchImpl = vi.fn(async () => new Response(null, { status: 404 }));
  startDesktopResourceBridge({
    backendBaseUrl: 'http://backend',
    workspaceId: 'w',
    fetchImpl,
    resources: {},
    log: (line) => logged.push(line),
    reconnectDelayMs: 0,
  });
  await eventually(() => logged.at(-1)).toContain('not asking again');
  await new Promise(setImmediate);
  expect(fetchImpl).toHaveBeenCalledOnce();
});
