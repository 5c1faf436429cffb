// What the Chromium host has to supply itself, where Electron leaves it to the system.
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { findBrowser } from '@ostral/host/chromium/find-browser';
import { findExecutable } from '@ostral/host/chromium/find-executable';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { test as base, expect } from './fixtures';

/**
 * Replaces the app fixture, so the tests below that ask for app get one started from the bare
 * Chromium host.
 */
const test = base.extend({ app: ({ driver }, use) => use(driver.launch({ entry: 'bare-chromium-host' })) });

test('a message box answers the chosen button, and the cancel button when dismissed', async ({ app }) => {
  // Waits until the app is up before its main process is asked for a dialog.
  await app.window();
  const ask = () =>
    app.inMain(({ host }) =>
      host.dialogs.showMessageBox({
        type: 'warning',
        message: 'Delete it?',
        buttons: ['Delete', 'Archive', 'Keep'],
        cancelId: 2,
      }),
    );

  // Kept as a promise, because it settles only when the box is answered, which the test does next.
  // The answer is the button's index: "Archive" in Delete, Archive, Keep is 1.
  const chosen = ask();
  await (await app.window('host-dialog')).getByRole('button', { name: 'Archive' }).dispatchEvent('click');
  expect(await chosen).toBe(1);
  // The first box must be gone, or the next lookup of a host-dialog window could find it again.
  await expect.poll(() => app.pages('host-dialog')).toEqual([]);

  const dismissed = ask();
  await (await app.window('host-dialog')).close();
  // Closing the window chooses no button, so the answer is cancelId.
  expect(await dismissed).toBe(2);
});

test('a navigation that the browser itself begins leaves the page in place', async ({ page }) => {
  const ownUrl = page.url();
  const browser = await page.context().newCDPSession(page);
  // Sent over the DevTools protocol, so the navigation does not start from a script in the page.
  for (const url of ['file:///', 'https://example.com/']) await browser.send('Page.navigate', { url });
  // The address alone would not do: window.ostral must still be there too, so that the page can go
  // on talking to its host.
  expect(await page.evaluate(() => [location.href, typeof window.ostral])).toEqual([ownUrl, 'object']);
});

test("a link that opens as a tab of the application's browser reaches the user's, and on macOS the Dock brings a window back", async ({
  driver,
  display,
}) => {
  const requests: (string | undefined)[] = [];
  // push returns the new length, so each request is recorded and answered with its number. The
  // list must stay empty, as the link is to be passed on without being loaded first.
  const site = await startLoopbackServer(({ url }, response) => response.end(String(requests.push(url))));
  const browser = findBrowser();
  const opened = join(driver.home, 'opened');
  const OSTRAL_BROWSER = join(driver.home, 'browser');
  // Stands between the app and the real browser. A first argument that starts with -- means the
  // host is starting its own window, and the call goes through. Anything else is a link meant for
  // the user, and is written to a file instead of being opened.
  writeFileSync(
    OSTRAL_BROWSER,
    `#!/bin/sh\ncase "$1" in --*) exec "${browser}" "$@" ;; esac\necho "$*" >> "${opened}"\n`,
    { mode: 0o755 },
  );
  const app = driver.launch({ entry: 'bare-chromium-host', env: { OSTRAL_BROWSER } });
  const page = await app.window();
  const profile = await app.inMain(({ host, notes }) => {
    host.app.on('activate', () => notes.push('activated'));
    return `${host.app.getUserDataPath()}/window-profile`;
  });
  // Stands in for the browser's menu and for macOS, which also reach whichever browser already runs.
  const hand = (...pages: string[]) =>
    execFileSync(browser, [`--user-data-dir=${profile}`, ...pages], {
      env: { ...process.env, ...display.env, HOME: driver.home },
      stdio: 'ignore',
    });

  hand(`${site.url}/once?key=1`);
  // Gives false until the file exists, so that polling does not fail on a missing file.
  await expect
    .poll(() => existsSync(opened) && readFileSync(opened, 'utf8'))
    .toBe(`${site.url}/once?key=1\n`);
  expect(requests).toEqual([]);
  await site.close();
  // Only macOS has this folder, and the Dock part below applies there alone.
  if (!existsSync('/Applications')) return;
  await app.inMain(({ host }) => host.windows.getAll()[0]?.close());
  hand();
  // notes lives in the main process and was filled by the handler registered above. Exactly one
  // activation is expected.
  await expect.poll(() => app.inMain(({ notes }) => notes)).toEqual(['activated']);
  await expect.poll(() => page.context().pages()).toEqual([]);
});

test.describe('without a file dialog of the system', () => {
  // The host's own picker is tested only on Linux without zenity.
  test.skip(process.platform !== 'linux' || findExecutable(['zenity']) !== undefined, 'this system has one');

  test('the picker gives real paths', async ({ driver, app }) => {
    const folder = join(driver.home, 'reports');
    mkdirSync(folder);
    // c.txt is there to be left out by the filter for PDF files.
    for (const name of ['a.pdf', 'b.pdf', 'c.txt']) writeFileSync(join(folder, name), '');
    await app.window();

    const picked = app.inMain(({ host }) =>
      host.dialogs.openFiles({ multiple: true, filters: [{ name: 'PDF', extensions: ['pdf'] }] }),
    );
    const dialog = await app.window('host-dialog');
    const list = dialog.getByRole('listbox');
    await list.getByRole('option', { name: 'reports/' }).dblclick();
    await expect(list.getByRole('option')).toHaveText(['a.pdf', 'b.pdf']);
    await list.selectOption([{ label: 'a.pdf' }, { label: 'b.pdf' }]);
    // Presses that end a dialog are dispatched as events here, while "Save" below, which can leave
    // its dialog open, gets an ordinary click.
    await dialog.getByRole('button', { name: 'Open' }).dispatchEvent('click');

    expect(await picked).toEqual([join(folder, 'a.pdf'), join(folder, 'b.pdf')]);
  });

  test("a page's download replaces a file only once the user agrees", async ({ driver, app, page }) => {
    const target = join(driver.home, 'table.csv');
    writeFileSync(target, 'old');
    await page.evaluate(() => {
      const href = URL.createObjectURL(new Blob(['a,b']));
      Object.assign(document.createElement('a'), { href, download: 'table.csv' }).click();
    });

    const dialog = await app.window('host-dialog');
    // The name is taken, so this first press only brings up the warning. The old contents must
    // survive until "Replace" is pressed.
    await dialog.getByRole('button', { name: 'Save' }).click();
    await expect(dialog.getByRole('alert')).toContainText('already exists');
    expect(readFileSync(target, 'utf8')).toBe('old');
    await dialog.getByRole('button', { name: 'Replace' }).dispatchEvent('click');

    // The check for existence lets the poll go on if the file is absent for a moment.
    await expect.poll(() => existsSync(target) && readFileSync(target, 'utf8')).toBe('a,b');
  });
});
