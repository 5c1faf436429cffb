/*
 * Runs the proxy against a small fake server script and checks the answers that reach the agent,
 * along with the files left in a temporary folder. A launch on a fresh folder opens page 2, so the
 * session's own pages count from there, and page n has the tab id `tab-n`. Tests about a later
 * proxy pass the same folder again, which keeps the stored tabs while the fake server begins anew
 * with page 1 alone. Tab events are written to their file by hand, as no real browser is there to
 * report them.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { tabEventsFileIn } from '@ostral/shared/chrome/lease-files';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test } from 'vitest';
import { type Message, toLine, toolCall } from './json-rpc';
import { readProxyOptions } from './options';
import { ChromeProxy } from './proxy';
import { TAB_CLOSED } from './rewrite';

/** Stands in for the failures that the real server cannot be made to show. Page 1 is another session's. */
const SERVER = `
let open = [1];
let selected = 1;
require('readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method, params } = JSON.parse(line);
  const { pageId, url } = params?.arguments ?? {};
  if (params?.name === 'wait_for') process.exit(1);
  if (params?.name === 'new_page') open.push(selected = open.length + 1);
  if (params?.name === 'select_page') selected = pageId;
  if (params?.name === 'close_page') selected = (open = open.filter((id) => id !== pageId))[0];
  if (params?.name === 'click') setTimeout(() => (open = [1, 2, 3]), 300);
  const isClosed = params?.name === 'drag';
  if (isClosed) open = [];
  const hasFailed = url === 'http://slow/' || open.length === 0;
  const result = method === 'tools/list'
    ? { tools: [{ name: 'take_heapsnapshot' }, { name: 'get_tab_id' }, { name: 'click', inputSchema: { properties: { pageId: {} }, required: ['pageId'] } }] }
    : {
        isError: isClosed,
        received: params?.arguments,
        content: [{ type: 'text', text: '## Pages\\n' + open.map((id) => id + ': u' + id).join('\\n') + '\\n## Other\\n1: kept' }],
        structuredContent: params?.name === 'get_tab_id'
          ? { tabId: 'tab-' + pageId }
          : hasFailed ? {} : { pages: open.map((id) => ({ id, url: 'u' + id, selected: id === selected })) },
      };
  if (id) console.log(JSON.stringify({ id, result }));
})`;

/**
 * Passing an earlier folder keeps its tabs.json and tab events, but the script, the browser
 * address and the lock are written afresh.
 */
function startProxy(folder = tempDir()) {
  const [server, ready, lock] = [join(folder, 'server.cjs'), join(folder, 'ready'), join(folder, 'lock')];
  writeFileSync(server, SERVER);
  writeFileSync(ready, 'ws://first-run');
  // The pid is alive but the time is long past, so a launch gets through only if age alone makes a
  // lock stale.
  writeFileSync(lock, JSON.stringify({ pid: process.pid, acquiredAt: 1 }));
  const options = readProxyOptions([
    server,
    `--browserUrlFile=${ready}`,
    `--bootstrapLockFile=${lock}`,
    `--tabsFile=${join(folder, 'tabs.json')}`,
    `--cacheFile=${fileURLToPath(new URL('../../chrome-tools-cache.json', import.meta.url))}`,
    `--userDataDir=${folder}`,
  ]);
  // Answered entries stay in the map, so its size yields a fresh id for each request. Ids begin at
  // 1 because the fake server does not answer a falsy id.
  const waiting = new Map<number, (answer: Message) => void>();
  const proxy = new ChromeProxy(
    options,
    (line) => waiting.get(JSON.parse(line).id)?.(JSON.parse(line)),
    console.error,
  );
  // Without this the fake server would outlive its test.
  onTestFinished(() => proxy.stop('SIGTERM'));
  const ask = (request: Message) =>
    new Promise<Message>((resolve) => {
      const id = waiting.size + 1;
      waiting.set(id, resolve);
      proxy.receive(toLine({ id, ...request }));
    });
  return { ask, lock, folder };
}

test('the tool list hides what is refused, both from the cache and from the running server', async () => {
  const { ask, lock } = startProxy();
  const { result } = await ask({ method: 'tools/list' });
  // The number counts the cached tools left after the refused and hidden ones are taken out, so it
  // changes with the cache file or with either of those sets.
  expect(result).toHaveProperty('tools.length', 21);
  // As its calls are rewritten.
  expect(JSON.stringify(result)).toMatch(/in the background\. Default is true/);
  // The lock is still there because a cached answer starts no launch. The tool call after it does,
  // and the lock is gone once the session's tab is open.
  expect(existsSync(lock)).toBe(true);
  await ask(toolCall('list_pages', {}));
  expect(existsSync(lock)).toBe(false);
  // Of the fake server's three tools only click is left. Its pageId is stripped, and `required`
  // goes with it because the list would be empty.
  expect((await ask({ method: 'tools/list' })).result).toEqual({
    tools: [{ name: 'click', inputSchema: { properties: {} } }],
  });
});

// The session owns page 2, so a bare click gains pageId 2 while page 1 is refused. The text "2" is
// refused as well, since ids are compared by type. A null filePath is still refused because the
// rule looks for the name and not the value. In the listing, page 1 vanishes from the Pages
// section only, so the line "1: kept" under another heading must stay.
test.each([
  ['click', {}, { result: { received: { pageId: 2 } } }],
  ['new_page', {}, { result: { received: { background: true } } }],
  ['new_page', { background: false }, { result: { received: { background: false } } }],
  [
    'list_pages',
    {},
    {
      result: {
        content: [{ text: '## Pages\n2: u2 [selected]\n## Other\n1: kept' }],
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

// wait_for makes the fake server exit without an answer, so the proxy itself has to settle the
// call. The click then finds an ended server and goes through a second launch.
test('a call in flight when the server dies is answered, and the next one starts a new server', async () => {
  const { ask } = startProxy();
  expect(await ask(toolCall('wait_for', {}))).toMatchObject({ error: { code: -32000 } });
  expect(await ask(toolCall('click', {}))).toHaveProperty('result');
});

test('the next proxy goes on in the same tabs, unless the browser is another', async () => {
  const { ask, folder } = startProxy();
  await ask(toolCall('new_page', {}));
  await ask(toolCall('select_page', { pageId: 2 }));
  const stored = JSON.parse(readFileSync(join(folder, 'tabs.json'), 'utf8'));
  // new_page had moved the session to page 3, so `tab-2` as the chat's tab shows that select_page
  // was stored too.
  expect(stored).toMatchObject({ tabIds: ['tab-2', 'tab-3'], chatTabId: 'tab-2' });

  const store = (tabs: object) =>
    writeFileSync(join(folder, 'tabs.json'), JSON.stringify({ ...stored, ...tabs }));
  // The new fake server has page 1 only. Storing `tab-1` as owned makes that page the session's,
  // while `tab-gone` stands for a tab closed in the meantime.
  store({ tabIds: ['tab-1', 'tab-gone'], chatTabId: 'tab-gone' });
  // The event comes from a tab that no longer has a number, hence "Page (closed)" in the news.
  const event = { tabId: 'tab-gone', openedTabId: 'tab-1', notice: 'Opened anew' };
  writeFileSync(tabEventsFileIn(folder), `${JSON.stringify(event)}\n`);
  expect(await startProxy(folder).ask(toolCall('list_pages', {}))).toMatchObject({
    result: {
      structuredContent: {
        pages: [{ id: 1, selected: true }],
        news: [expect.any(String), 'Page (closed): Opened anew'],
      },
    },
  });
  // The stored address differs from the one in the ready file, so `tab-1` must not be taken over
  // although a tab of that id exists. The session gets page 2 instead.
  store({ tabIds: ['tab-1'], browserUrl: 'ws://earlier-run' });
  const afresh = startProxy(folder);
  expect(await afresh.ask(toolCall('list_pages', {}))).toMatchObject({
    result: {
      structuredContent: { pages: [{ id: 2 }], news: [expect.stringContaining('had been closed')] },
    },
  });
  // The news about the closed tabs is given once.
  expect(await afresh.ask(toolCall('list_pages', {}))).not.toHaveProperty('result.structuredContent.news');
});

// For this url the fake server opens page 3 but leaves the page list out of its answer. The next
// listing must still show page 3 as owned and selected.
test("a new page that failed is still the session's own", async () => {
  const { ask } = startProxy();
  await ask(toolCall('new_page', { url: 'http://slow/' }));
  expect(await ask(toolCall('list_pages', {}))).toMatchObject({
    result: { structuredContent: { pages: [{ id: 2 }, { id: 3, selected: true }] } },
  });
});

test('agents of one chat keep their own pages, and go to no other when theirs is closed', async () => {
  const { ask, folder } = startProxy();
  // Without a name the call comes from the chat's own agent, and the argument is left out
  // altogether.
  const call = (tool: string, args: Message, ostralAgent?: string) =>
    ask(toolCall(tool, { ...args, ...(ostralAgent && { ostralAgent }) }));
  // Starts the session, so page 2 belongs to the chat's own agent before the others come.
  await call('hover', {});
  // The first looks at the open page before it goes elsewhere.
  const newsOf = async () => JSON.stringify(await call('take_snapshot', {}, 'first'));
  // The first agent has no page yet and borrows page 2. It is told so on its first look and not
  // again.
  expect(await newsOf()).toContain('belongs to the agent that started you');
  expect(await newsOf()).not.toContain('belongs to');
  // Navigating on a borrowed page is turned into new_page, which leaves page 2 where it was and
  // gives the agent page 3.
  const went = await call('navigate_page', { url: 'http://a/' }, 'first');
  expect(went).toHaveProperty('result.structuredContent.pages', [
    { id: 2, url: 'u2', selected: false },
    { id: 3, url: 'u3', selected: true },
  ]);
  await call('navigate_page', { url: 'http://b/' }, 'second');
  // The exact match also shows that the agent's name was taken out before the call reached the
  // server.
  for (const [pageId, agent] of [[2], [3, 'first'], [4, 'second']] as const)
    expect(await call('press_key', {}, agent)).toHaveProperty('result.received', { pageId });

  expect(JSON.parse(readFileSync(join(folder, 'tabs.json'), 'utf8'))).toMatchObject({
    selectedTabId: 'tab-4',
    chatTabId: 'tab-2',
    tabOfAgent: { '': 'tab-2', first: 'tab-3', second: 'tab-4' },
  });

  // Pages are owned by the chat as a whole, so its own agent may close page 3. The fake server
  // then selects page 1, another session's, yet the first agent is refused and the chat's agent
  // stays on page 2.
  await call('close_page', { pageId: 3 });
  expect(await call('hover', {}, 'first')).toHaveProperty('error.message', TAB_CLOSED);
  expect(await call('press_key', {})).toHaveProperty('result.received', { pageId: 2 });
});

// drag empties the fake browser and answers with an error, while list_pages succeeds without a
// list. Both must carry the advice. The click is refused because no owned page is left to act on.
test('an agent whose tabs the user has closed is told how to go on', async () => {
  const { ask } = startProxy();
  for (const tool of ['drag', 'list_pages'])
    expect(JSON.stringify(await ask(toolCall(tool, {})))).toContain('Call new_page to go on');
  expect(await ask(toolCall('click', {}))).toHaveProperty('error.message', TAB_CLOSED);
});

test('a click says which tab it opened and where a file went, once and only for its own tabs', async () => {
  const { ask, folder } = startProxy();
  await ask(toolCall('list_pages', {}));
  // The order matters: `tab-3` becomes the session's through the second event, so the download in
  // the third is reported. `tab-1` is another session's and its download stays unsaid.
  const events = [
    { tabId: 'tab-1', downloadedFile: '/theirs' },
    { tabId: 'tab-2', openedTabId: 'tab-3' },
    { tabId: 'tab-3', downloadedFile: '/ours' },
    { tabId: 'tab-2', notice: 'Stopped' },
  ];
  writeFileSync(tabEventsFileIn(folder), `${events.map((event) => JSON.stringify(event)).join('\n')}\n`);
  const texts = JSON.stringify(await ask(toolCall('click', {})));
  expect(texts).toContain('Page 2: A new tab was opened, page 3: u3');
  expect(texts).toContain('Page 3: A file was downloaded to /ours');
  expect(texts).toContain('Page 2: Stopped');
  expect(texts).not.toContain('/theirs');
  // A result shows that page 3 is now owned, and the single content block that no news was
  // repeated.
  expect(await ask(toolCall('click', { pageId: 3 }))).toHaveProperty('result.content.length', 1);
});

test('every agent of a chat is told everything once, with the number of the page', async () => {
  const { ask, folder } = startProxy();
  const hear = async (ostralAgent?: string) =>
    JSON.stringify(await ask(toolCall('take_snapshot', ostralAgent ? { ostralAgent } : {})));
  // The agents get pages 3 and 4, next to the chat's page 2.
  for (const ostralAgent of ['first', 'second']) await ask(toolCall('new_page', { ostralAgent }));
  // `tab-gone` has no page number, so its download is reported under page 4, which opened it.
  const events = [
    { tabId: 'tab-4', openedTabId: 'tab-gone' },
    { tabId: 'tab-gone', downloadedFile: '/bill' },
  ];
  writeFileSync(tabEventsFileIn(folder), `${events.map((event) => JSON.stringify(event)).join('\n')}\n`);
  // Each agent hears the news separately: one agent's hearing it must not use it up for the
  // others. Undefined is the chat's own agent.
  for (const agent of ['first', 'second', undefined]) {
    expect(await hear(agent)).toContain('Page 4: A file was downloaded to /bill');
    expect(await hear(agent)).not.toContain('/bill');
  }
});
