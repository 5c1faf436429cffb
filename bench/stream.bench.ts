/*
 * Measures what a reply costs the page while it streams, and how soon typed keys are painted
 * meanwhile. The chats are stored before the application is launched to show them. Each scripted
 * reply holds the word "Ready." as a mark, and measuring starts once the page shows it; for the
 * streaming time, "Finished." marks the end. That time is compared between a long reply in a rich
 * chat and a short one in a small chat, while typing is held against one frame.
 */
import { type ScriptedModel, stall, text } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { send, turnEnded } from '../e2e/chat-steps';
import { test } from '../e2e/fixtures';
import { chatRow, keysToPaint } from './paint-timing';
import { compare, median, percentile, ROUNDS, report } from './sampling';
import { RICH_CHAT, richText, type StoredChat, storeChats } from './stored-chats';

const DELTA_GAP_MS = 25;
const DELTA_LENGTH = 24;
const KEYS = 'the quick brown fox jumps over a lazy dog';
const FRAME_MS = 1000 / 60;

/**
 * `[^]` also matches line breaks, which `.` would leave out, so the pieces join to the same text.
 * 50 characters give pieces of 24, 24 and 2. A text without a match gives an empty list, not null.
 */
const deltasOf = (words: string) => words.match(new RegExp(`[^]{1,${DELTA_LENGTH}}`, 'g')) ?? [];

const LONG_START = richText(130);
const MEASURED = deltasOf(richText(8));
/** More than can stream while the keys are typed. */
const ENDLESS = deltasOf(richText(400));
/** The page has drawn what came first by the time that these have streamed. */
const PAUSE: string[] = Array(40).fill(' ');

/** Older messages are drawn after the newest, and that is the cost of opening, not of a delta. */
async function showChat(page: Page, chat: StoredChat): Promise<void> {
  await chatRow(page, chat).click();
  await page.waitForFunction(
    (words) => document.querySelector('[data-entry-type]')?.textContent?.includes(words),
    chat.firstWords,
  );
}

/** Waits without Playwright's text matching, whose own work would count as the page's. */
function streamed(page: Page, words: string) {
  return page.waitForFunction(
    (awaited) =>
      [...document.querySelectorAll('[data-entry-type=streaming]')].some(({ textContent }) =>
        textContent?.includes(awaited),
      ),
    words,
    { polling: 200 },
  );
}

/** The processor time of the page's main thread for each delta that follows the start of a reply. */
async function timePerDelta(
  page: Page,
  model: ScriptedModel,
  chat: StoredChat,
  start: string,
): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  // threadTicks counts the time that the thread ran, not the time that passed, so waiting between
  // deltas adds nothing.
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  async function busyMs(): Promise<number> {
    const { metrics } = await devTools.send('Performance.getMetrics');
    const busy = metrics.find(({ name }) => name === 'TaskDuration');
    if (!busy) throw new Error('The browser reports no task time');
    // The metric is in seconds and keeps growing, so only the difference between two readings is
    // of use.
    return busy.value * 1000;
  }

  const end = Promise.withResolvers<void>();
  const deltas = [start, ...PAUSE, '\n\nReady.\n\n', ...MEASURED, '\n\nFinished.'];
  // The stall keeps the reply open after its last delta. `streamed` looks only at entries that are
  // still streaming, and the work of ending the turn would otherwise fall into the measured time.
  model.script([text(deltas, DELTA_GAP_MS), stall(end.promise)]);
  await showChat(page, chat);
  await send(page, 'Go on');
  await streamed(page, 'Ready.');
  const before = await busyMs();
  await streamed(page, 'Finished.');
  const spent = (await busyMs()) - before;
  end.resolve();
  await page.locator('[data-entry-type=streaming]').waitFor({ state: 'detached' });
  await turnEnded(page);
  await devTools.detach();
  return spent / MEASURED.length;
}

test('streaming and typing', async ({ driver, model }) => {
  const [rich, short] = await storeChats(driver, model.url, [RICH_CHAT, { rows: 20 }]);
  if (!rich || !short) throw new Error('The chats were not stored');
  const page = await driver.launch().window();

  const stream = await compare({
    work: () => timePerDelta(page, model, rich, LONG_START),
    floor: () => timePerDelta(page, model, short, 'So.'),
  });
  await report({ name: 'stream', unit: 'ms', ...stream });

  const slowKeys: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // There is no stall here, as the reply is still streaming when Stop is pressed.
    model.script(text([LONG_START, ...PAUSE, '\n\nReady.\n\n', ...ENDLESS], DELTA_GAP_MS));
    await showChat(page, rich);
    await send(page, 'Go on');
    await streamed(page, 'Ready.');
    // The 95th percentile shows the slow keys of a round, and the median over the rounds keeps one
    // bad round from deciding the result.
    slowKeys.push(percentile(await keysToPaint(page, KEYS), 0.95));
    await page.getByRole('button', { name: /^Stop/ }).click();
    await page.locator('[data-entry-type=streaming]').waitFor({ state: 'detached' });
  }
  await report({ name: 'typing', unit: 'ms', work: median(slowKeys), floor: FRAME_MS });
});
