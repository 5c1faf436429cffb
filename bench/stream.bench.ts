import { type ScriptedModel, stall, text } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { send, turnEnded } from '../e2e/chat-steps';
import { test } from '../e2e/fixtures';
import { chatRow, keysToPaint } from './paint-timing';
import { compare, percentile, report } from './sampling';
import { type StoredChat, storeChats } from './stored-chats';

const DELTA_GAP_MS = 25;
const MEASURED_DELTAS = 60;
/** More than can stream while the keys are typed. */
const ENDLESS_DELTAS = 5000;
const KEYS = 'the quick brown fox jumps over a lazy dog';

const deltas = (count: number) => Array.from({ length: count }, (_, index) => `word${index} `);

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

/** The processor time of the page's main thread for each delta, from a reply's first words to its last. */
async function timePerDelta(page: Page, model: ScriptedModel, chat: StoredChat): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable', { timeDomain: 'threadTicks' });
  async function busyMs(): Promise<number> {
    const { metrics } = await devTools.send('Performance.getMetrics');
    const busy = metrics.find(({ name }) => name === 'TaskDuration');
    if (!busy) throw new Error('The browser reports no task time');
    return busy.value * 1000;
  }

  const [begin, end] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  const measured = text(deltas(MEASURED_DELTAS), DELTA_GAP_MS);
  model.script([text('Ready.'), stall(begin.promise), measured, stall(end.promise)]);
  await showChat(page, chat);
  await send(page, 'Go on');
  await streamed(page, 'Ready.');
  const before = await busyMs();
  begin.resolve();
  await streamed(page, `word${MEASURED_DELTAS - 1}`);
  const spent = (await busyMs()) - before;
  end.resolve();
  await page.locator('[data-entry-type=streaming]').waitFor({ state: 'detached' });
  await turnEnded(page);
  await devTools.detach();
  return spent / MEASURED_DELTAS;
}

const slowKey = async (page: Page) => percentile(await keysToPaint(page, KEYS), 0.95);

test('streaming and typing', async ({ driver, model }) => {
  const [long, short] = await storeChats(driver, model.url, [{ rows: 2000 }, { rows: 20 }]);
  if (!long || !short) throw new Error('The chats were not stored');
  const page = await driver.launch().window();

  const stream = await compare({
    work: () => timePerDelta(page, model, long),
    floor: () => timePerDelta(page, model, short),
  });
  await report({ name: 'stream', unit: 'ms', ...stream });

  const typing = await compare({
    async work() {
      model.script(text(deltas(ENDLESS_DELTAS), DELTA_GAP_MS));
      await showChat(page, long);
      await send(page, 'Go on');
      await streamed(page, 'word0');
      const time = await slowKey(page);
      await page.getByRole('button', { name: /^Stop/ }).click();
      await page.locator('[data-entry-type=streaming]').waitFor({ state: 'detached' });
      return time;
    },
    async floor() {
      await page.getByRole('button', { name: 'New Session' }).first().click();
      await page.locator('[data-entry-type]').first().waitFor({ state: 'detached' });
      // A new chat starts its engine, and is idle only after that. So the first pass does not count.
      await slowKey(page);
      return slowKey(page);
    },
  });
  await report({ name: 'typing', unit: 'ms', ...typing });
});
