/*
 * Treats the desktop application as a process: launches, hand-overs, restarts, quits, and starts
 * with something missing or broken. The tests act inside a page through window.ostral, and inside
 * the main process through inMain. Several launches of one driver share their stored state, so
 * what one run leaves behind is what the next one restores. Effects that arrive later are polled
 * for, and a launch is quit before the next one starts wherever it must not receive that launch's
 * link.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { readBody, startLoopbackServer } from '@ostral/testkit/loopback-server';
import { stall } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures';
import type { SignedInApp } from './sign-in';

/**
 * A process that is gone makes ps print nothing, and the pattern needs one character, so the
 * result is false. State Z is a process that has exited but has not been reaped, and it counts as
 * ended too; "S" gives true.
 */
function isRunning(pid: string): boolean {
  return /^[^Z]/.test(spawnSync('ps', ['-p', pid, '-o', 'state='], { encoding: 'utf8' }).stdout);
}

/** Sorted, because restored windows load in no fixed order. */
async function routesOf(app: RunningApp, windowCount: number): Promise<string[]> {
  // Until the last one has loaded, a position in the list can still pass from one window to another.
  await app.window('index', windowCount - 1);
  const pages = await Promise.all(
    Array.from({ length: windowCount }, (_, index) => app.window('index', index)),
  );
  const contexts = await Promise.all(
    pages.map((page) => page.evaluate(() => window.ostral.getWindowContext())),
  );
  return contexts.map(({ route }) => route).sort();
}

/** Runs a resource operation as the page, and answers its data. */
async function run<Data>(
  page: Page,
  resource: string,
  op: string,
  params: Record<string, unknown>,
): Promise<Data> {
  // The callback runs inside the page and cannot see the variables here, so the request travels as
  // the argument of evaluate.
  const answer = await page.evaluate((request) => window.ostral.ipc({ type: 'resource', ...request }), {
    resource,
    op,
    params,
  });
  // A refusal comes back as a value with ok false. Throwing it lets a test expect it with
  // rejects.toThrow.
  if (!answer.ok) throw new Error(answer.error.message);
  return answer.data as Data;
}

/**
 * Each call opens a new session. The answer to the message is not looked at, so callers poll
 * model.turns to learn that the turn has reached the model.
 */
async function startTurn(page: Page, workspaceId: string, message: string): Promise<void> {
  const { id: sessionId } = await run<{ id: string }>(page, 'sessions', 'create', { workspaceId });
  await page.evaluate((params) => window.ostral.ipc({ type: 'rpc', method: 'session.sendMessage', params }), {
    sessionId,
    message,
  });
}

/** The first window moves to the new workspace, and a second one opens on the old. */
async function addWorkspace({ app, page, workspaceId }: SignedInApp, name: string) {
  const { workspace } = await run<{ workspace: { id: string; rootPath: string } }>(
    page,
    'workspaces',
    'create',
    { name },
  );
  // The first window has to be on the new workspace before the old one is opened, or the two
  // windows would not yet stand for different workspaces.
  await expect(switcherOf(page)).toHaveText(name);
  await page.evaluate((id) => window.ostral.openWorkspace(id), workspaceId);
  const second = await app.window('index', 1);
  await switcherOf(second).waitFor();
  return { workspace, second };
}

/**
 * The accessible name of the button is fixed while its text is the name of the current workspace,
 * so one locator fits any workspace and tests compare the text.
 */
const switcherOf = (page: Page) => page.getByRole('button', { name: 'Select workspace' });

test('a second launch hands over its link, and both windows return as they were after a restart', async ({
  driver,
  signedIn,
}) => {
  const { app, page, workspaceId } = signedIn;
  await addWorkspace(signedIn, 'Studio');
  await page.evaluate(() => window.ostral.setWindowRoute('/memory'));
  const bounds = [
    { x: 40, y: 50, width: 1000, height: 700 },
    { x: 120, y: 90, width: 900, height: 640 },
  ];
  const boundsIn = (running: RunningApp) =>
    running.inMain(({ host }) => host.windows.getAll().map((window) => window.getBounds()));
  await app.inMain(({ host }, wanted: typeof bounds) => {
    // A missing window is skipped here, and shows up in the poll below as a list of the wrong
    // length.
    for (const [index, rectangle] of wanted.entries()) host.windows.getAll()[index]?.setBounds(rectangle);
  }, bounds);
  // A window system may apply bounds late, and they must have settled before the quit for the
  // restart to be compared with them.
  await expect.poll(() => boundsIn(app)).toEqual(bounds);

  // Only the second window shows this workspace, so the link takes that one to /skills and leaves
  // the first on /memory. The query is a marker to search the output for.
  const link = `ostral-dev://${workspaceId}/skills?code=private`;
  expect(await driver.launch({ args: [link] }).exited).toBe(0);
  await expect.poll(() => routesOf(app, 2)).toEqual(['/memory', '/skills']);
  expect(app.output).not.toContain('code=private');
  await app.quit();
  expect(await app.exited).toBe(0);

  const restarted = driver.launch();
  expect(await routesOf(restarted, 2)).toEqual(['/memory', '/skills']);
  await expect.poll(() => boundsIn(restarted)).toEqual(bounds);
  // With this instance still running, the next launch would hand its link over instead of opening
  // the windows itself.
  await restarted.quit();

  const coldStart = driver.launch({ args: [`ostral-dev://${workspaceId}/settings`] });
  expect(await routesOf(coldStart, 2)).toEqual(['/memory', expect.stringMatching(/^\/settings/)]);
});

test('a workspace in two windows is renamed in both, and its deletion ends its agent', async ({
  signedIn,
  model,
}) => {
  const { app, page } = signedIn;
  const { workspace, second } = await addWorkspace(signedIn, 'Studio');
  // Read before the second window switches away, because this is the workspace both windows must
  // fall back to after the deletion.
  const firstName = await switcherOf(second).innerText();
  await second.evaluate((id) => window.ostral.switchWorkspace(id), workspace.id);
  await run(page, 'workspaces', 'update', { workspaceId: workspace.id, key: 'name', value: 'Atelier' });
  for (const shown of [page, second]) await expect(switcherOf(shown)).toHaveText('Atelier');
  // The stalled reply keeps the turn open, so the deletion below meets an agent at work.
  model.script([stall()]);
  await startTurn(page, workspace.id, 'Plan the offsite');
  await expect.poll(() => model.turns.length).toBe(1);

  await run(page, 'workspaces', 'delete', { workspaceId: workspace.id });

  for (const shown of [page, second]) await expect(switcherOf(shown)).toHaveText(firstName);
  expect(await run(page, 'sessions', 'list', { workspaceId: workspace.id })).toEqual([]);
  await app.quit();
  expect(existsSync(workspace.rootPath)).toBe(false);
});

test('a package without the agent engine answers gated calls with the reason, and fails a smoke run', async ({
  driver,
}) => {
  const env = { OSTRAL_E2E_PACKAGE_FOLDER: driver.home };
  const app = driver.launch({ env });
  await expect(run(await app.window(), 'sessions', 'list', {})).rejects.toThrow(
    'Desktop runtime path missing for claudeAgentBinary',
  );
  expect(await app.quit()).toBe(0);

  const sentinel = join(driver.home, 'sentinel');
  const args = ['--ostral-smoke-quit-after-init', `--ostral-smoke-sentinel-file=${sentinel}`];
  expect(await driver.launch({ env, args }).exited).toBe(1);
  expect(existsSync(sentinel)).toBe(false);
});

test('spans of the main process and the page reach the backend, unless the user opted out', async ({
  driver,
}) => {
  let exported = '';
  const backend = await startLoopbackServer(async (request, response) => {
    if (request.url?.startsWith('/t/')) exported += await readBody(request);
    response.end('{}');
  });
  try {
    const optedOut = driver.launch({ env: { BACKEND_URL: backend.url, OSTRAL_DISABLE_TELEMETRY: '1' } });
    await (await optedOut.window()).getByRole('button', { name: 'Start setup' }).waitFor();
    await optedOut.quit();
    // The text is never cleared, so the run that opted out has to come first, while an empty
    // string still proves that nothing was sent.
    expect(exported).toBe('');

    const app = driver.launch({ env: { BACKEND_URL: backend.url } });
    await app.window();
    await expect.poll(() => exported).toContain('ostral-renderer');
    await app.quit();
    // Looked for after the quit, so spans sent during shutdown count as well.
    for (const name of ['app.startup', 'ipc.resource.auth.get', 'process.memory.rss'])
      expect(exported).toContain(name);
  } finally {
    await backend.close();
  }
});

test('a window opens while the backend is down, and unreadable settings are kept', async ({ driver }) => {
  mkdirSync(driver.configDir, { recursive: true });
  writeFileSync(join(driver.configDir, 'config.json'), '{ "workspaces": [');

  const app = driver.launch({ env: { BACKEND_URL: `http://127.0.0.1:${driver.ports.backend}` } });

  expect(await routesOf(app, 1)).toEqual([expect.stringMatching(/^\/(login|onboarding)/)]);
  await expect.poll(() => app.output).toContain('App initialized successfully');
  const kept = readdirSync(driver.configDir).filter((name) => name.startsWith('config.json.corrupt-'));
  // Comparing the whole list asks for exactly one kept copy, with its broken text unchanged.
  expect(kept.map((name) => readFileSync(join(driver.configDir, name), 'utf8'))).toEqual([
    '{ "workspaces": [',
  ]);
});

test('quitting in the middle of a turn keeps the session and ends its engine', async ({
  driver,
  signedIn: { app, page, workspaceId },
  model,
}) => {
  test.skip(process.platform !== 'linux', 'children are found with the ps of Linux');
  model.script([stall()]);
  await startTurn(page, workspaceId, 'Plan the offsite');
  await expect.poll(() => model.turns.length).toBe(1);
  const mainPid = await app.inMain(() => process.pid);
  // Listed before the quit, because orphans get another parent and could no longer be found by
  // this one. Output such as " 812\n 901\n" becomes ["812", "901"]. With no children ps exits with
  // an error and execFileSync throws, so the check below cannot pass on an empty list.
  const children = execFileSync('ps', ['--ppid', String(mainPid), '-o', 'pid='], { encoding: 'utf8' })
    .trim()
    .split(/\s+/);

  await app.quit();

  expect(await app.exited).toBe(0);
  await expect.poll(() => children.filter(isRunning)).toEqual([]);
  const sidecars = readdirSync(driver.configDir, { recursive: true, encoding: 'utf8' }).filter((path) =>
    path.endsWith('session.ostral.json'),
  );
  // The texts are joined into one, so it is enough that one of the sidecars holds the message.
  expect(sidecars.map((path) => readFileSync(join(driver.configDir, path), 'utf8')).join()).toContain(
    'Plan the offsite',
  );
});
