import { test } from '../e2e/fixtures';
import { openChat } from './paint-timing';
import { median, ROUNDS, report } from './sampling';
import { RICH_CHAT, storeChats } from './stored-chats';

test('opening a chat', async ({ driver, model }) => {
  // Every round has chats of its own, so that none is found in memory.
  const plans = Array.from({ length: ROUNDS }, () => [{ rows: 2 }, RICH_CHAT, { rows: 20 }]).flat();
  const chats = await storeChats(driver, model.url, plans);
  const page = await driver.launch().window();

  const work: number[] = [];
  const floor: number[] = [];
  while (chats.length > 0) {
    const [between, rich, short] = chats.splice(0, 3);
    if (!between || !rich || !short) throw new Error('The chats were not stored');
    // Both are opened from the same chat, so that the floor does not pay for leaving a rich one.
    await openChat(page, between);
    work.push(await openChat(page, rich));
    await openChat(page, between);
    floor.push(await openChat(page, short));
  }
  await report({ name: 'open', unit: 'ms', work: median(work), floor: median(floor) });
});
