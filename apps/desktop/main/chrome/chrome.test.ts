import { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { PassThrough } from 'node:stream';
import { freshHome } from '@ostral/testkit/fresh-home';
import { keptMode } from '@ostral/testkit/kept-mode';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { listBrowserProfiles, openBrowserProfile } from './browser-profile-inventory';
import { type ChromeSystem, localSystem } from './chrome-executable';
import { ChromeManager } from './chrome-manager';
import { ChromeMcpBroker } from './chrome-mcp-broker';
import { parseOstralChromeProcesses } from './chrome-processes';
import { bootstrapOstralProfile } from './chrome-profile';
import { DevtoolsRelay } from './devtools-relay';

const withoutChrome: ChromeSystem = { ...localSystem, platform: 'linux', canRun: () => false };
let home: string;

function put(path: string, content = ''): void {
  mkdirSync(dirname(join(home, path)), { recursive: true });
  writeFileSync(join(home, path), content);
}

beforeEach(() => {
  home = freshHome();
  vi.stubEnv('OSTRAL_CONFIG_DIR', join(home, '.ostral'));
});

test("the user's sign-ins are copied before the first launch and never after it", async () => {
  await bootstrapOstralProfile(join(home, 'early'), withoutChrome);
  put('.config/google-chrome/Local State', '{"profile":{"last_used":"Work"}}');
  for (const file of ['Cookies', 'History', 'IndexedDB/a']) put(`.config/google-chrome/Work/${file}`);
  for (const profile of ['early', 'late']) await bootstrapOstralProfile(join(home, profile), withoutChrome);

  const paths = [
    'early/Default/Cookies',
    'late/Default/Cookies',
    'late/Default/History',
    'late/Default/IndexedDB/a',
  ];
  expect(paths.map((path) => existsSync(join(home, path)))).toEqual([false, true, false, true]);
});

test('only the browser process of exactly this profile is picked', () => {
  const table = `
    10 chrome --remote-debugging-pipe --user-data-dir=/p
    11 chrome --type=renderer --remote-debugging-pipe --user-data-dir=/p
    12 chrome --remote-debugging-pipe --user-data-dir=/p2 --no-first-run
    13 chrome --user-data-dir=/p`;
  expect(parseOstralChromeProcesses(table, '/p')).toEqual([10]);
});

test('several programs drive one browser through its pipe, and only with the secret address', async () => {
  const [toBrowser, fromBrowser] = [new PassThrough(), new PassThrough()];
  let sessions = 0;
  // Answers each call with an event of a new child session, and then with what it was asked.
  toBrowser.setEncoding('utf8').on('data', (text: string) => {
    for (const line of text.split('\0').filter(Boolean)) {
      const { id, method, sessionId } = JSON.parse(line);
      const child = `child-${sessionId}`;
      const answers =
        method === 'Target.attachToBrowserTarget'
          ? [{ id, result: { sessionId: `root-${++sessions}` } }]
          : [
              { method: 'Target.attachedToTarget', params: { sessionId: child }, sessionId },
              { method: 'Page.loaded', sessionId: child },
              { id, result: { method }, sessionId },
            ];
      const bytes = answers.map((answer) => `${JSON.stringify(answer)}\0`).join('');
      fromBrowser.write(bytes.slice(0, 9));
      fromBrowser.write(bytes.slice(9));
    }
  });
  const relay = await DevtoolsRelay.start(toBrowser, fromBrowser);
  onTestFinished(() => relay.close());

  for (const root of ['root-1', 'root-2']) {
    const received: unknown[] = [];
    const socket = new WebSocket(relay.webSocketUrl);
    socket.on('message', (data) => received.push(JSON.parse(data.toString())));
    socket.on('open', () => socket.send('{"id":7,"method":"Page.enable"}'));
    await expect.poll(() => received).toHaveLength(3);
    expect(received).toEqual([
      { method: 'Target.attachedToTarget', params: { sessionId: `child-${root}` } },
      { method: 'Page.loaded', sessionId: `child-${root}` },
      { id: 7, result: { method: 'Page.enable' } },
    ]);
  }
  const stranger = new WebSocket(new URL('/devtools/browser/guess', relay.webSocketUrl));
  await expect(once(stranger, 'open')).rejects.toThrow('400');
});

test('a missing Chrome is named', async () => {
  await expect(new ChromeManager(withoutChrome).acquireChrome()).rejects.toThrow(
    'Chrome not found. Please install Google Chrome to use the browser.',
  );
});

test.each([
  ['darwin', 'open -na Google Chrome --args --user-data-dir='],
  ['win32', 'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe --user-data-dir='],
] as const)('a Playwright profile is listed and opens on %s', async (platform, command) => {
  put('.ostral/workspaces/work/playwright-profile/x');
  put('.ostral/workspaces/other/playwright-profile');
  const profiles = await listBrowserProfiles();
  expect(profiles.map(({ label }) => label)).toEqual(['Ostral browser', 'work Playwright']);

  const start = vi.fn<ChromeSystem['start']>(async () => new ChildProcess());
  const open = (id = '') =>
    openBrowserProfile(id, new ChromeManager(), {
      platform,
      env: {},
      canRun: (path) => !path.endsWith('.app'),
      start,
    });
  await open(profiles[1]?.id);
  expect(start.mock.calls.flat(2).join(' ')).toContain(command);
  await expect(open('gone')).rejects.toThrow('Browser profile is no longer available');
});

test('a lease holds one reference, and its tabs are there from the first call until the session goes', async () => {
  let references = 0;
  const reopen = vi.fn(async () => 'anew');
  const tabs = { reopen, focus: vi.fn(), capture: vi.fn(), close: vi.fn(), freeStuck: vi.fn() };
  const broker = new ChromeMcpBroker(
    {
      acquireChrome: async () => `ws://run-${++references}`,
      releaseChrome: () => references--,
      tabs,
    },
    () => ({ command: 'proxy' }),
  );
  const { browserUrlFile, bootstrapLockFile, tabsFile } = broker.acquireSessionChrome('../s');
  await Promise.all([broker.ensureSessionChromeReady('../s'), broker.ensureSessionChromeReady('../s')]);
  await broker.ensureSessionChromeReady('../s');
  expect([references, readFileSync(browserUrlFile, 'utf8')]).toEqual([1, 'ws://run-2']);
  expect(statSync(dirname(bootstrapLockFile)).mode & 0o777).toBe(keptMode(0o700));
  expect(await broker.focusSessionChrome('../s')).toEqual({ ok: false, reason: 'tab_missing' });
  const view = () => broker.focusSessionChrome('../s', { url: 'https://a.example' });
  expect([...(await Promise.all([view(), view()])), await view()]).toEqual(Array(3).fill({ ok: true }));
  expect(reopen.mock.calls).toEqual([['../s', 'https://a.example', undefined]]);
  expect(tabs.focus.mock.calls).toEqual([['anew']]);

  writeFileSync(tabsFile, JSON.stringify({ tabIds: ['a', 'b'], selectedTabId: 'a', serverPid: process.pid }));
  await broker.ensureSessionChromeReady('../s');
  expect(tabs.freeStuck).not.toHaveBeenCalledWith(['a', 'b']);
  writeFileSync(tabsFile, JSON.stringify({ tabIds: ['a', 'b'], selectedTabId: 'a' }));
  await broker.ensureSessionChromeReady('../s');
  expect(tabs.freeStuck).toHaveBeenCalledWith(['a', 'b']);
  await broker.releaseSessionChrome('../s');
  expect([references, await broker.focusSessionChrome('../s')]).toEqual([0, { ok: true }]);
  expect(tabs.focus).toHaveBeenCalledWith('a');
  writeFileSync(
    tabsFile,
    JSON.stringify({ tabIds: ['a', 'b'], selectedTabId: 'a', tabOfAgent: { sub: 'b' } }),
  );
  await broker.focusSessionChrome('../s', { agentId: 'sub' });
  expect(tabs.focus).toHaveBeenLastCalledWith('b');
  await broker.invalidateSessionChrome('../s');
  expect(tabs.close).toHaveBeenCalledWith(['a', 'b']);
  broker.shutdown();
  expect(existsSync(dirname(bootstrapLockFile))).toBe(false);
});
