import { execFileSync, spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { stall } from '@ostral/testkit/scripted-model';
import { expect, test } from './fixtures';

async function signIn(app: RunningApp, modelUrl: string): Promise<string> {
  const page = await app.window();
  await page.evaluate(() => window.ostral.ipc({ type: 'rpc', method: 'auth.start-web-handoff' }));
  await app.completeSignIn(modelUrl);
  const workspaceId = async () => (await page.evaluate(() => window.ostral.getWindowContext())).workspaceId;
  await expect.poll(workspaceId).not.toBeNull();
  return String(await workspaceId());
}

function isRunning(pid: string): boolean {
  return /^[^Z]/.test(spawnSync('ps', ['-p', pid, '-o', 'state='], { encoding: 'utf8' }).stdout);
}

async function routeOf(app: RunningApp, index = 0): Promise<string> {
  const page = await app.window('index', index);
  return (await page.evaluate(() => window.ostral.getWindowContext())).route;
}

test('a second launch hands over its link, and the window returns there after a restart', async ({
  driver,
  app,
  model,
}) => {
  const workspaceId = await signIn(app, model.url);
  await app.inMain(({ host }) =>
    host.windows.getAll()[0]?.setBounds({ x: 40, y: 50, width: 1000, height: 700 }),
  );

  const link = `ostral-dev://${workspaceId}/skills?code=private`;
  expect(await driver.launch({ args: [link] }).exited).toBe(0);
  await expect.poll(() => routeOf(app)).toBe('/skills');
  expect(app.output).not.toContain('code=private');
  await app.quit();
  expect(await app.exited).toBe(0);

  const restarted = driver.launch();
  expect(await routeOf(restarted)).toBe('/skills');
  await expect
    .poll(() => restarted.inMain(({ host }) => host.windows.getAll()[0]?.getBounds()))
    .toMatchObject({ width: 1000, height: 700 });
  await restarted.quit();

  const coldStart = driver.launch({ args: [`ostral-dev://${workspaceId}/settings`] });
  await expect.poll(() => routeOf(coldStart)).toMatch(/^\/settings/);
});

test('a window opens while the backend is down, and unreadable settings are kept', async ({ driver }) => {
  mkdirSync(driver.configDir, { recursive: true });
  writeFileSync(join(driver.configDir, 'config.json'), '{ "workspaces": [');

  const app = driver.launch({ env: { BACKEND_URL: `http://127.0.0.1:${driver.ports.backend}` } });

  expect(await routeOf(app)).toBe('/login');
  await expect.poll(() => app.output).toContain('App initialized successfully');
  const kept = readdirSync(driver.configDir).filter((name) => name.startsWith('config.json.corrupt-'));
  expect(kept.map((name) => readFileSync(join(driver.configDir, name), 'utf8'))).toEqual([
    '{ "workspaces": [',
  ]);
});

test('quitting in the middle of a turn keeps the session and ends its engine', async ({
  driver,
  app,
  page,
  model,
}) => {
  test.skip(process.platform !== 'linux', 'children are found with the ps of Linux');
  const workspaceId = await signIn(app, model.url);
  model.script([stall()]);
  await page.evaluate(async (workspaceId) => {
    const created = await window.ostral.ipc({
      type: 'resource',
      resource: 'sessions',
      op: 'create',
      params: { workspaceId },
    });
    if (!created.ok) throw new Error(created.error.message);
    const params = { sessionId: (created.data as { id: string }).id, message: 'Plan the offsite' };
    await window.ostral.ipc({ type: 'rpc', method: 'session.sendMessage', params });
  }, workspaceId);
  await expect.poll(() => model.turns.length, { timeout: 20_000 }).toBe(1);
  const mainPid = await app.inMain(() => process.pid);
  const children = execFileSync('ps', ['--ppid', String(mainPid), '-o', 'pid='], { encoding: 'utf8' })
    .trim()
    .split(/\s+/);

  await app.quit();

  expect(await app.exited).toBe(0);
  await expect.poll(() => children.filter(isRunning)).toEqual([]);
  const sidecars = readdirSync(driver.configDir, { recursive: true, encoding: 'utf8' }).filter((path) =>
    path.endsWith('session.ostral.json'),
  );
  expect(sidecars.map((path) => readFileSync(join(driver.configDir, path), 'utf8')).join()).toContain(
    'Plan the offsite',
  );
});
