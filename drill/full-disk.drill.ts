/*
 * Checks that acknowledged saves outlast a disk that takes no more writes, which is imitated by a
 * file size limit on the running main process. Each counter is saved as 1 with room, as 2 and 3
 * without, and as 4 with room again, while `saved` keeps the last number that was acknowledged.
 * After each of the two restarts the values are read back and compared with those numbers.
 */
import { execFileSync } from 'node:child_process';
import { BridgeClient, RefusedRequest } from '@ostral/testkit/app-driver/bridge-client';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { signIn } from '../e2e/sign-in';
import { chat, createChat, reciteTags } from './chats';
import { requireClear } from './clear-error';
import { type Counter, countersOf } from './counters';
import { drill } from './ledger';
import { openApp } from './open-app';

const TASKS = { OSTRAL_TASKS_ALPHA: '1' };

/** No file of the application can grow or change while `work` runs. */
async function onFullDisk(app: RunningApp, work: () => Promise<void>): Promise<void> {
  const pid = await app.inMain(() => {
    // Unlike a full disk, a limit also sends a signal, which would end the process.
    process.on('SIGXFSZ', () => {});
    return process.pid;
  });
  // Sets only the soft limit and leaves the hard one unlimited. Without special rights, a hard
  // limit that was lowered could not be raised again.
  const limit = (bytes: string) => execFileSync('prlimit', ['--pid', `${pid}`, `--fsize=${bytes}:unlimited`]);
  limit('0');
  try {
    await work();
  } finally {
    limit('unlimited');
  }
}

drill('a full disk', async ({ driver, model, ledger }) => {
  drill.skip(process.platform !== 'linux', 'Only Linux limits the files of a running process');
  reciteTags(model);
  let { app, page, workspaceId } = await signIn(driver.launch({ env: TASKS }), model.url);
  let client = new BridgeClient(page);
  const sessionId = await createChat(client, workspaceId);
  await chat(client, sessionId, 'before');
  const { id } = await client.resource('tasks', 'create', { workspaceId, title: '0' });
  const counters: Counter[] = [
    ...countersOf(workspaceId, sessionId),
    {
      name: "a task's title",
      save: (sender, title) => sender.resource('tasks', 'run', { action: 'update', id, title }),
      read: async (reader) =>
        (await reader.resource('tasks', 'list', { workspaceId })).find((task) => task.id === id)?.title,
    },
  ];
  const saved = new Map<Counter, number>();

  async function save(counter: Counter, value: number): Promise<void> {
    await counter.save(client, `${value}`);
    // Reached only when the save was acknowledged, so a refused one leaves the earlier number in
    // place.
    saved.set(counter, value);
  }

  async function restart(): Promise<void> {
    await app.quit();
    app = driver.launch({ env: TASKS });
    client = await openApp(app);
    for (const [counter, value] of saved) {
      await ledger.try(`${counter.name}, after a restart`, async () => {
        const found = await counter.read(client);
        // A higher number passes, since a save may reach the disk and still be refused: 1
        // acknowledged and 2 found is accepted, 2 acknowledged and 1 found is not.
        if (Number(found) < value) throw new Error(`It was saved as ${value} and is now ${found}`);
      });
    }
  }

  for (const counter of counters) await save(counter, 1);
  await onFullDisk(app, async () => {
    for (const counter of counters) {
      await ledger.try(`${counter.name}, on a full disk`, async () => {
        try {
          await save(counter, 2);
          return 'saved';
        } catch (error) {
          if (!(error instanceof RefusedRequest)) throw error;
          // requireClear throws on an unclear message, so a refusal that tells the user nothing
          // fails as well.
          return `refused (${requireClear(error.message)})`;
        }
      });
    }
  });
  await restart();

  await onFullDisk(app, async () => {
    // Whether these are refused does not matter. The application runs on without a restart, so the
    // saves of 4 show whether it recovers by itself.
    for (const counter of counters) await save(counter, 3).catch(() => {});
  });
  for (const counter of counters) {
    await ledger.try(`${counter.name}, once there is room again`, () => save(counter, 4));
  }
  await ledger.try('chatting, once there is room again', () => chat(client, sessionId, 'after'));
  await restart();
});
