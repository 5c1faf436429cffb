import { readFileSync } from 'node:fs';
import { test } from '../e2e/fixtures';
import { openChat } from './paint-timing';
import { compare, ROUNDS, report, timed } from './sampling';
import { type StoredChat, storeChats } from './stored-chats';

function readAndParse(path: string): unknown[] {
  const lines = readFileSync(path, 'utf8').trimEnd().split('\n');
  return lines.map((line) => JSON.parse(line));
}

test('opening a chat', async ({ driver, model }) => {
  // Every round has chats of its own, so that none is found in memory.
  const rowCounts = [2, ...Array(ROUNDS).fill(5000), ...Array(ROUNDS).fill(20)];
  const [first, ...chats] = await storeChats(driver, model.url, rowCounts);
  const page = await driver.launch().window();

  /** Always from the same chat, so that the floor does not pay for leaving a long one. */
  async function timeOpening(chat: StoredChat): Promise<number> {
    await openChat(page, first!);
    return openChat(page, chat);
  }
  const figures = await compare({
    work: (round) => timeOpening(chats[round]!),
    floor: async (round) =>
      (await timeOpening(chats[ROUNDS + round]!)) + timed(() => readAndParse(chats[round]!.transcriptPath)),
  });
  await report({ name: 'open', unit: 'ms', ...figures });
});
