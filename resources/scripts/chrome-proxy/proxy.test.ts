import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { type Message, toLine, toolCall } from './json-rpc';
import { readProxyOptions } from './options';
import { ChromeProxy } from './proxy';

/** Stands in for the failures that the real server cannot be made to show. Page 1 is another session's. */
const SERVER = `require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method, params } = JSON.parse(line);
  if (params?.name === 'wait_for') process.exit(1);
  const result = method === 'tools/list'
    ? { tools: [{ name: 'take_heapsnapshot' }, { name: 'click', inputSchema: { properties: { pageId: {} }, required: ['pageId'] } }] }
    : {
        isError: params?.name === 'select_page',
        received: params?.arguments,
        content: params?.arguments?.format === 'jpeg'
          ? [{ type: 'image', data: 'AAAA', mimeType: 'image/jpeg' }]
          : [{ type: 'text', text: '## Pages\\n1: theirs\\n2: mine\\n## Other\\n1: kept' }],
        structuredContent: { pages: [{ id: 1 }, { id: 2, selected: true }] },
      };
  if (id) console.log(JSON.stringify({ id, result }));
})`;

function startProxy() {
  const folder = tempDir();
  const [server, ready, lock] = [join(folder, 'server.cjs'), join(folder, 'ready'), join(folder, 'lock')];
  writeFileSync(server, SERVER);
  writeFileSync(ready, 'ws://first-run');
  writeFileSync(lock, JSON.stringify({ pid: process.pid, acquiredAt: 1 }));
  const options = readProxyOptions([
    server,
    `--browserUrlFile=${ready}`,
    `--bootstrapLockFile=${lock}`,
    '--focusRequestFile=unused',
    `--cacheFile=${fileURLToPath(new URL('../../chrome-tools-cache.json', import.meta.url))}`,
    '--userDataDir=unused',
  ]);
  const waiting = new Map<number, (answer: Message) => void>();
  const proxy = new ChromeProxy(
    options,
    (line) => waiting.get(JSON.parse(line).id)?.(JSON.parse(line)),
    console.error,
  );
  onTestFinished(() => proxy.stop('SIGTERM'));
  const ask = (request: Message) =>
    new Promise<Message>((resolve) => {
      const id = waiting.size + 1;
      waiting.set(id, resolve);
      proxy.receive(toLine({ id, ...request }));
    });
  return { proxy, ask, lock };
}

test('the tool list hides what is refused, both from the cache and from the running server', async () => {
  const { ask, lock } = startProxy();
  expect(await ask({ method: 'tools/list' })).toHaveProperty('result.tools.length', 21);
  expect(existsSync(lock)).toBe(true);
  await ask(toolCall('list_pages', {}));
  expect(existsSync(lock)).toBe(false);
  expect((await ask({ method: 'tools/list' })).result).toEqual({
    tools: [{ name: 'click', inputSchema: { properties: {} } }],
  });
});

test.each([
  ['click', {}, { result: { received: { pageId: 2 } } }],
  ['new_page', {}, { result: { received: { background: true } } }],
  ['new_page', { background: false }, { result: { received: { background: false } } }],
  [
    'list_pages',
    {},
    {
      result: {
        content: [{ text: '## Pages\n2: mine\n## Other\n1: kept' }],
        structuredContent: { pages: [{ id: 2 }] },
      },
    },
  ],
  ['click', { pageId: 1 }, { error: { message: expect.stringContaining('cannot be addressed') } }],
  ['close_page', { pageId: '2' }, { error: { message: expect.stringContaining('cannot be closed') } }],
  [
    'evaluate_script',
    { filePath: null },
    { error: { message: expect.stringContaining('"evaluate_script.filePath"') } },
  ],
  ['take_heapsnapshot', {}, { error: { code: -32602 } }],
])('%s with %j', async (tool, args, answer) => {
  expect(await startProxy().ask(toolCall(tool, args))).toMatchObject(answer);
});

test('a call in flight when the server dies is answered, and the next one starts a new server', async () => {
  const { ask } = startProxy();
  expect(await ask(toolCall('wait_for', {}))).toMatchObject({ error: { code: -32000 } });
  expect(await ask(toolCall('click', {}))).toHaveProperty('result');
});

test('a tab that could not be brought to the front is not reported as shown', async () => {
  const { proxy, ask } = startProxy();
  expect(await proxy.handleHostRequest('a', 'focus_current_page')).toEqual({
    ok: false,
    error: 'Chrome tab is not ready.',
  });
  await ask(toolCall('list_pages', {}));
  expect(await proxy.handleHostRequest('b', 'focus_current_page')).toMatchObject({ ok: false });
});

test('a page whose PNG the server does not send is captured as a JPEG', async () => {
  const { proxy, ask } = startProxy();
  await ask(toolCall('list_pages', {}));
  expect(await proxy.handleHostRequest('a', 'capture_current_page_screenshot')).toMatchObject({
    ok: true,
    screenshot: { mimeType: 'image/jpeg' },
  });
});
