import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { expect, test } from './fixtures';

/** Every process of the application names its temporary home in its arguments. */
function processesUnder(home: string): string[] {
  return execFileSync('ps', ['-axww', '-o', 'args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(home));
}

test('opens a window that reaches the main process, and leaves nothing behind when that closes', async ({
  driver,
  app,
  page,
}) => {
  expect(await page.evaluate(() => window.ostral.getWindowMode())).toBe('main');
  expect((await fetch(`http://127.0.0.1:${driver.ports.backend}/_health`)).ok).toBe(true);
  test.skip(process.platform !== 'linux', 'elsewhere the last window does not end it, or there is no ps');
  expect(processesUnder(driver.home)).not.toEqual([]);

  await page.close({ runBeforeUnload: true });

  expect(await app.exited).toBe(0);
  await expect.poll(() => processesUnder(driver.home)).toEqual([]);
});

test('a crash takes the browser along, and the next launch takes the lock over', async ({ driver, app }) => {
  test.skip(process.platform === 'win32', 'there is no ps');
  await app.window();
  await app.kill();
  await expect.poll(() => processesUnder(driver.home)).toEqual([]);

  await driver.launch().window();
});

test('a window that is still on its way as the application ends leaves the profile to the next launch', async ({
  driver,
  app,
}) => {
  await app.window();
  const ended = app.inMain(({ host }) => {
    host.windows.create({ page: { name: 'index' }, width: 900, height: 700 });
    host.app.exit(0);
  });
  expect(await app.exited).toBe(0);
  await ended.catch(() => {});

  await driver.launch().window();
});

test('a second launch ends quietly, also under another name with the same data', async ({ driver, page }) => {
  for (const name of ['', 'Ostral Preview']) {
    const second = driver.launch({ env: { OSTRAL_APP_NAME: name } });
    expect(await second.exited).toBe(0);
    expect(second.output).toContain('Ostral is already open.');
  }
  expect(await page.evaluate(() => window.ostral.getWindowMode())).toBe('main');
});

test('a stranger on the backend port is a clear error and is sent nothing', async ({ driver }) => {
  const requests: unknown[] = [];
  const stranger = createServer((request, response) => response.end(String(requests.push(request.url))));
  await once(stranger.listen(driver.ports.backend, '127.0.0.1'), 'listening');

  const app = driver.launch();

  expect(await app.exited).toBe(1);
  stranger.close();
  expect(app.output).toContain(`cannot listen on port ${driver.ports.backend}`);
  expect(requests).toEqual([]);
  // A window that was still on its way would keep the profile, and with it the next launch, to itself.
  if (process.platform !== 'win32') await expect.poll(() => processesUnder(driver.home)).toEqual([]);
});

test('without a display it says so', async ({ driver }) => {
  test.skip(process.platform !== 'linux', 'elsewhere there always is one');
  const app = driver.launch({ env: { DISPLAY: '', WAYLAND_DISPLAY: '' } });
  expect(await app.exited).toBe(1);
  expect(app.output).toContain('There is no display');
});
