// What the main process may rely on under either host.
import { findElectron } from '@ostral/testkit/app-driver';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { test as base, expect } from './fixtures';

const notesOf = (app: RunningApp) => () => app.inMain(({ notes }) => notes);

for (const entry of ['bare-chromium-host', 'bare-electron-host'] as const) {
  const test = base.extend({ app: ({ driver }, use) => use(driver.launch({ entry })) });

  test.describe(entry, () => {
    test.skip(entry === 'bare-electron-host' && !findElectron(), "Electron's binary is not installed");

    test('carries requests, messages and events, and names their sender', async ({ app, page }) => {
      const id = await app.inMain(({ host: { channels, windows }, notes }) => {
        channels.handle('READ_FILE_BINARY', (_sender, size) => new Uint8Array(Number(size)).fill(200));
        channels.handle('OPEN_URL', () => Promise.reject(new Error('No browser')));
        channels.on('DEBUG_LOG', (sender, bytes, nothing) => {
          notes.push([sender.id, bytes instanceof Uint8Array && [...bytes], nothing === undefined]);
          windows.get(sender.id)?.send('SESSION_FILES_CHANGED', 'first');
          windows.get(sender.id)?.send('SESSION_FILES_CHANGED', 'second');
        });
        return windows.getAll()[0]!.id;
      });

      const seen = await page.evaluate(async () => {
        const events: string[] = [];
        const stop = window.ostral.onSessionFilesChanged((name) => {
          events.push(`once ${name}`);
          stop();
        });
        window.ostral.onSessionFilesChanged((name) => events.push(name));
        window.ostral.debugLog(new Uint8Array([0, 255]), undefined);
        const bytes = await window.ostral.readFileBinary('9000000');
        const messageOf = (call: Promise<unknown>) => call.catch((error) => error.message);
        return {
          events,
          bytes: [bytes instanceof Uint8Array, bytes.length, bytes.at(-1)],
          failed: await messageOf(window.ostral.openUrl('x')),
          unserved: await messageOf(window.ostral.readFileIfExists('x')),
          env: { ...window.ostralEnv },
        };
      });

      expect(seen).toEqual({
        events: ['once first', 'first', 'second'],
        bytes: [true, 9_000_000, 200],
        failed: 'No browser',
        unserved: expect.stringContaining('No handler'),
        env: { telemetryDisabled: false },
      });
      expect(await notesOf(app)()).toEqual([[id, [0, 255], true]]);
    });

    test('gives no bridge to a sandboxed frame or to another origin, and runs no inline script', async ({
      page,
    }) => {
      const site = await startLoopbackServer((_request, response) => {
        response.setHeader('content-type', 'text/html').end('<p>site</p>');
      });
      await page.evaluate(async (url) => {
        document.body.innerHTML = `<iframe sandbox="allow-scripts" srcdoc="<p>boxed</p>"></iframe><iframe src="${url}"></iframe>`;
        const script = document.body.appendChild(document.createElement('script'));
        script.textContent = 'document.title = "ran"';
      }, site.url);

      for (const frame of await page.locator('iframe').all()) {
        const reach = await frame
          .contentFrame()
          .locator('body')
          .evaluate(() => {
            const names = Object.getOwnPropertyNames(window).filter((name) => /ostral/i.test(name));
            try {
              return { names, parent: typeof window.parent.ostral };
            } catch {
              return { names, parent: 'refused' };
            }
          });
        expect(reach).toEqual({ names: [], parent: 'refused' });
      }
      expect(
        await page.evaluate(() =>
          Object.getOwnPropertyNames(window)
            .filter((name) => /ostral/i.test(name))
            .sort(),
        ),
      ).toEqual(['ostral', 'ostralEnv']);
      expect(await page.title()).toBe('Empty');
      await site.close();
    });

    test('keeps the window on its page and reports the links it refused', async ({ app, page }) => {
      const ownUrl = page.url();
      await app.inMain(
        ({ host, notes }) => void host.windows.getAll()[0]!.on('linkRefused', (url) => notes.push(url)),
      );
      await page.evaluate(() => {
        document.body.innerHTML = `<a href="https://example.com/a">a</a> <a href="https://example.com/b" target="_blank">b</a>
          <a href="file:///etc/passwd">c</a> <a href="other.html">d</a>`;
        for (const link of document.links) link.click();
        location.href = 'https://example.com/script';
        window.open('https://example.com/popup');
      });

      const external = ['a', 'b', 'script', 'popup'].map((path) => `https://example.com/${path}`);
      await expect.poll(notesOf(app)).toEqual(expect.arrayContaining(external));
      await expect.poll(() => page.context().pages().length).toBe(1);
      expect(await page.evaluate(() => [location.href, document.links.length])).toEqual([ownUrl, 4]);
    });

    test('asks before a window closes, but not before it reloads', async ({ app, page }) => {
      await app.inMain(({ host, notes }) => {
        const window = host.windows.getAll()[0]!;
        window.on('closeRequested', (event) => notes.push('asked') === 1 && event.preventDefault());
        window.on('closed', () => notes.push('closed'));
        host.app.on('allWindowsClosed', () => notes.push('none left'));
      });
      await page.reload();
      await Promise.all([page.waitForEvent('load'), page.evaluate(() => location.reload())]);
      expect(await notesOf(app)()).toEqual([]);

      await page.close({ runBeforeUnload: true });
      await expect.poll(notesOf(app)).toEqual(['asked']);
      expect(await page.evaluate(() => typeof window.ostral)).toBe('object');

      await app.inMain(({ host }) => host.windows.getAll()[0]!.close());
      await expect.poll(notesOf(app)).toEqual(['asked', 'asked', 'closed', 'none left']);
      await expect.poll(() => page.isClosed()).toBe(true);
    });

    // Without `page`: once Playwright has attached, every page believes that it has the focus.
    test('places and focuses each window by itself', async ({ app }) => {
      const focus = () => app.inMain(({ host }) => host.windows.getAll().map((each) => each.isFocused()));
      await expect.poll(focus).toEqual([true]);

      const bounds = { x: 300, y: 200, width: 820, height: 640 };
      await app.inMain(({ host }, place: typeof bounds) => {
        const window = host.windows.create({ page: { name: 'index', query: { n: '2' } }, ...place });
        window.on('readyToShow', () => window.show());
        return new Promise<void>((resolve) => window.on('readyToShow', resolve));
      }, bounds);
      await expect.poll(focus).toEqual([false, true]);
      await app.inMain(({ host }) => host.windows.getAll()[0]!.focus());
      await expect.poll(focus).toEqual([true, false]);

      await expect
        .poll(() => app.inMain(({ host }) => host.windows.getAll()[1]!.getBounds()))
        .toEqual(bounds);
      await app.window('index', 1);
      const second = (await app.pages()).find((page) => page.url().endsWith('?n=2'))!;
      await expect.poll(() => second.evaluate(() => [outerWidth, outerHeight])).toEqual([820, 640]);
    });

    test('zooms the page, and no overlay with it', async ({ app, page }) => {
      await app.inMain(({ host: { windows } }) => {
        const bounds = { x: 0, y: 0, width: 600, height: 400 };
        windows.createOverlay({ page: { name: 'index', query: { n: '2' } }, bounds }).show();
        windows.getAll()[0]!.setZoomFactor(2);
      });
      await expect.poll(() => page.evaluate(() => innerWidth)).toBeCloseTo(450, -2);
      const overlay = await app.window('index', 1);
      await expect.poll(() => overlay.evaluate(() => devicePixelRatio)).toBe(1);
    });

    test('takes the captured control keys from the page', async ({ app, page }) => {
      test.skip(entry === 'bare-electron-host', 'keys sent by a debugger bypass the inspection of input');
      await app.inMain(({ host, notes }) =>
        host.windows.getAll()[0]!.captureControlKeys(['='], (key) => notes.push(key)),
      );
      // An answer from the host comes after what it sent before.
      await page.evaluate(() => window.ostral.getWindowMode().catch(() => {}));
      for (const keys of ['ControlOrMeta+Alt+=', '=', 'ControlOrMeta+=']) await page.keyboard.press(keys);
      await expect.poll(notesOf(app)).toEqual(['=']);
    });

    test('runs edit commands and serves thumbnails in the page', async ({ app, page }) => {
      await page.evaluate(() => {
        document.body.innerHTML = '<input value="ab">';
      });
      await page.locator('input').click();
      await app.inMain(({ host }) => {
        for (const command of ['selectAll', 'cut', 'paste', 'paste'] as const)
          host.windows.getAll()[0]!.runEditCommand(command);
        host.thumbnails.setHandler(async (url) => new Response(url));
      });

      await expect(page.locator('input')).toHaveValue('abab');
      expect(await page.evaluate(async () => (await fetch('/thumbnail/%2Fa%20b.png')).text())).toBe(
        'thumbnail://file/%2Fa%20b.png',
      );
    });

    test("hands a second launch's arguments to the first", async ({ driver, app }) => {
      await app.window();
      await app.inMain(
        ({ host, notes }) => void host.app.on('secondInstance', (argv) => notes.push(...argv)),
      );

      expect(await driver.launch({ entry, args: ['ostral://link'] }).exited).toBe(0);
      await expect.poll(notesOf(app)).toContain('ostral://link');
    });
  });
}
