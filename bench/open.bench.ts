import { readFileSync } from 'node:fs';
import { test } from '../e2e/fixtures';
import { openChat } from './paint-timing';
import { median, ROUNDS, report, timed } from './sampling';
import { storeChats } from './stored-chats';

function readAndParse(path: string): unknown[] {
  const lines = readFileSync(path, 'utf8').trimEnd().split('\n');
  return lines.map((line) => JSON.parse(line));
}

test('opening a chat', async ({ driver, model }) => {
  // Every round has chats of its own, so that none is found in memory.
  const rowCounts = Array.from({ length: ROUNDS }, () => [2, 5000, 20]).flat();
  const chats = await storeChats(driver, model.url, rowCounts);
  const page = await driver.launch().window();

  const work: number[] = [];
  const floor: number[] = [];
  while (chats.length > 0) {
    const [between, long, short] = chats.splice(0, 3);
    if (!between || !long || !short) throw new Error('The chats were not stored');
    // Both are opened from the same chat, so that the floor does not pay for leaving a long one.
    await openChat(page, between);
    work.push(await openChat(page, long));
    await openChat(page, between);
    floor.push((await openChat(page, short)) + timed(() => readAndParse(long.transcriptPath)));
  }
  await report({ name: 'open', unit: 'ms', work: median(work), floor: median(floor) });
});
