/*
 * Tells whether the app's heap keeps growing when the same 50 chats are opened again and again.
 * Each tour opens them all, goes back to an empty session and adds the heap of the main process to
 * that of the page. The first tour is the floor and the third the work, so what is loaded once and
 * kept counts in both.
 */
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import type { Page } from '@playwright/test';
import { test } from '../e2e/fixtures';
import { openChat } from './paint-timing';
import { report } from './sampling';
import { storeChats } from './stored-chats';

const CHATS = 50;
const MEGABYTE = 2 ** 20;

function mainHeap(app: RunningApp): Promise<number> {
  // This function runs inside the main process. The flag is set too late for the existing global
  // object to gain gc, but a new context has it.
  return app.inMain(() => {
    process.getBuiltinModule('node:v8').setFlagsFromString('--expose-gc');
    process.getBuiltinModule('node:vm').runInNewContext('gc()');
    return process.memoryUsage().heapUsed;
  });
}

async function pageHeap(page: Page): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  // Collecting first keeps garbage that merely awaits collection out of the reading.
  await devTools.send('HeapProfiler.collectGarbage');
  const { usedSize } = await devTools.send('Runtime.getHeapUsage');
  await devTools.detach();
  return usedSize;
}

test('memory', async ({ driver, model }) => {
  const chats = await storeChats(driver, model.url, Array(CHATS).fill({ rows: 20 }));
  const app = driver.launch();
  const page = await app.window();

  async function heapAfterTour(): Promise<number> {
    for (const chat of chats) await openChat(page, chat);
    await page.getByRole('button', { name: 'New Session' }).first().click();
    await page.locator('[data-entry-type]').first().waitFor({ state: 'detached' });
    // The list draws only the rows in view, and the next tour begins at its top.
    await page.getByTestId('session-item').last().hover();
    await page.mouse.wheel(0, -100_000);
    return ((await mainHeap(app)) + (await pageHeap(page))) / MEGABYTE;
  }
  const floor = await heapAfterTour();
  // This reading is dropped, but the tour counts: a leak of 2 MB a tour makes the work 4 MB larger
  // than the floor.
  await heapAfterTour();
  await report({ name: 'heap', unit: 'MB', work: await heapAfterTour(), floor });
});
