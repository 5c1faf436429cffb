import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { test } from '../e2e/fixtures';
import { compare, report } from './sampling';
import { storeChats } from './stored-chats';

const SESSIONS = 2000;

/** Usable means that the sidebar shows the stored chats. */
async function usableAt(app: RunningApp): Promise<number> {
  const page = await app.window();
  const time = await page.waitForFunction(
    () =>
      document.querySelector('[data-testid=session-item]')?.checkVisibility({ opacityProperty: true }) &&
      Date.now(),
  );
  return Number(await time.jsonValue());
}

/** By the page's own record, so that the time the driver takes to attach does not raise the floor. */
async function loadedAt(app: RunningApp): Promise<number> {
  const page = await app.window();
  return page.evaluate(() => {
    const [navigation] = performance.getEntriesByType('navigation');
    if (!navigation?.duration) throw new Error('The empty page has not loaded');
    return performance.timeOrigin + navigation.duration;
  });
}

test('start-up', async ({ driver, model }) => {
  await storeChats(driver, model.url, Array(SESSIONS).fill({ rows: 2 }));

  async function timeLaunch(entry: 'driven-main' | 'bare-chromium-host', readyAt: typeof usableAt) {
    const launchedAt = Date.now();
    const app = driver.launch({ entry });
    const elapsed = (await readyAt(app)) - launchedAt;
    await app.quit();
    return elapsed;
  }
  const work = () => timeLaunch('driven-main', usableAt);
  const floor = () => timeLaunch('bare-chromium-host', loadedAt);

  // Signing in has made the application's browser profile. This makes the bare host's.
  await floor();
  await report({ name: 'start', unit: 'ms', ...(await compare({ work, floor })) });
});
