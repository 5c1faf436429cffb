/*
 * Compares the memory of the app with 20 idle chats to its memory with 3. The test opens chats
 * through the page, waits out the idle period and adds up what /proc reports for the main process
 * and its descendants. The chats stay open between the two readings, so the second only adds the
 * 17 that are lacking.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import { text } from '@ostral/testkit/scripted-model';
import { send, turnEnded } from '../e2e/chat-steps';
import { test } from '../e2e/fixtures';
import { report } from './sampling';

const FEW_CHATS = 3;
const MANY_CHATS = 20;
/** Longer than the engine of an idle chat is kept. */
const IDLE_MS = 90_000;

function readProcess(pid: string, file: string): string {
  try {
    return readFileSync(`/proc/${pid}/${file}`, 'utf8');
  } catch {
    // A process can exit between the listing and this read. The patterns then match nothing, and
    // it adds 0 to the sum.
    return '';
  }
}

/** The memory of a process and all below it, with what several share counted once. */
function memoryOfTree(rootPid: number): number {
  const parents = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map((pid) => ({ pid, parent: /^PPid:\s+(\d+)/m.exec(readProcess(pid, 'status'))?.[1] }));
  const tree = new Set([String(rootPid)]);
  // A Set's loop also visits what is added during it, so grandchildren are found: from 10, child
  // 11 joins, and then 12, whose parent is 11.
  for (const pid of tree) {
    for (const child of parents) if (child.parent === pid) tree.add(child.pid);
  }
  // Pss divides each shared page among the processes that map it: a page shared by four adds a
  // quarter to each.
  const kilobytes = [...tree].map((pid) => /^Pss:\s+(\d+)/m.exec(readProcess(pid, 'smaps_rollup'))?.[1]);
  return kilobytes.reduce((sum, amount) => sum + Number(amount ?? 0), 0) / 1024;
}

test('idle chats', async ({ signedIn: { app, page }, model }) => {
  test.skip(process.platform !== 'linux', 'Only Linux tells how much of its memory a process shares');
  const pid = await app.inMain(() => process.pid);
  let chats = 0;
  async function memoryWith(count: number): Promise<number> {
    for (; chats < count; chats++) {
      model.script(text('Done.'));
      await page.getByRole('button', { name: 'New Session' }).first().click();
      await page.locator('[data-entry-type]').first().waitFor({ state: 'detached' });
      await send(page, `Chat ${chats}`);
      await turnEnded(page);
    }
    await delay(IDLE_MS);
    return memoryOfTree(pid);
  }
  const floor = await memoryWith(FEW_CHATS);
  await report({ name: 'chats', unit: 'MB', work: await memoryWith(MANY_CHATS), floor });
});
