import { randomInt } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { stdioNotesServer } from '@ostral/testkit/mcp-servers/notes-server';
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect } from '../e2e/fixtures';
import { signIn } from '../e2e/sign-in';
import { chat, createChat, holdsReply, messageFor, readChat, reciteTags, tagOf, textOf } from './chats';
import { type Counter, countersOf } from './counters';
import { drill } from './ledger';
import { requireNoProcessLeft } from './leftover-processes';
import { writeMcpConfig } from './mcp-config';
import { openApp } from './open-app';

const HOMES = 2;
const KILLS_PER_HOME = 25;
const LATEST_KILL_MS = 6000;
const LONG_COMMAND = 'longcommand';

/** Keeps the application busy, and remembers what it acknowledged. */
class Workload {
  private readonly saved = new Map<Counter, number>();
  /** By chat, the tags whose turns were seen to end. */
  private readonly answered = new Map<string, string[]>();
  private serial = 0;
  saves = 0;
  turns = 0;

  constructor(
    private readonly workspaceId: string,
    private readonly counters: Counter[],
  ) {}

  /** Each of these goes on until the application is gone. */
  start(client: BridgeClient): Promise<never>[] {
    return [this.keepChatting(client), ...this.counters.map((counter) => this.keepSaving(client, counter))];
  }

  async verify(client: BridgeClient): Promise<void> {
    for (const [counter, value] of this.saved) {
      const found = await counter.read(client);
      if (Number(found) >= value) continue;
      this.saved.delete(counter);
      throw new Error(`${counter.name} was saved as ${value} and is now ${found}`);
    }
    for (const [sessionId, tags] of this.answered) {
      const { entries } = await readChat(client, sessionId);
      const isKept = (tag: string) =>
        textOf(entries, 'user').includes(messageFor(tag)) && holdsReply(entries, tag);
      // Forgotten here, so that a loss is reported once.
      this.answered.set(sessionId, tags.filter(isKept));
      const gone = tags.filter((tag) => !isKept(tag));
      if (gone.length > 0) throw new Error(`${sessionId} lost the finished turns ${gone} of ${tags}`);
    }
  }

  private async keepSaving(client: BridgeClient, counter: Counter): Promise<never> {
    for (;;) {
      const value = ++this.serial;
      await counter.save(client, String(value));
      this.saved.set(counter, value);
      this.saves++;
      await delay(randomInt(300));
    }
  }

  /** In a new chat or in one that an earlier kill may have cut short. */
  private async keepChatting(client: BridgeClient): Promise<never> {
    const earlier = randomInt(2) === 0 ? [...this.answered.keys()].at(-1) : undefined;
    const sessionId = earlier ?? (await createChat(client, this.workspaceId));
    const tags = this.answered.get(sessionId) ?? [];
    this.answered.set(sessionId, tags);
    for (;;) {
      const tag = `t${++this.serial}x`;
      await chat(client, sessionId, tag);
      tags.push(tag);
      this.turns++;
    }
  }
}

for (let home = 1; home <= HOMES; home++) {
  drill(`kills at random moments, home ${home} of ${HOMES}`, async ({ driver, model, ledger }) => {
    const started = join(driver.home, 'started');
    model.intercept((request) =>
      tagOf(request) === LONG_COMMAND
        ? toolUse('Bash', { command: `touch '${started}'; tail -f /dev/null` })
        : undefined,
    );
    reciteTags(model);
    let { app, page, workspaceId } = await signIn(driver.launch(), model.url);
    let client = new BridgeClient(page);
    writeMcpConfig(driver.configDir, { notes: stdioNotesServer() });
    const workload = new Workload(
      workspaceId,
      countersOf(workspaceId, await createChat(client, workspaceId)),
    );

    async function startLongCommand(): Promise<void> {
      rmSync(started, { force: true });
      const sessionId = await createChat(client, workspaceId);
      await client.rpc('session.sendMessage', { sessionId, message: messageFor(LONG_COMMAND) });
      await expect.poll(() => existsSync(started)).toBe(true);
    }

    for (let kill = 1; kill <= KILLS_PER_HOME; kill++) {
      const moment = randomInt(LATEST_KILL_MS);
      // On a slow machine, chance alone would only ever hit an engine that is starting.
      if (kill % 3 === 0) await startLongCommand();
      const { turns } = workload;
      const work = workload.start(client);
      const strike = async () => {
        if (kill % 3 === 1) await expect.poll(() => workload.turns).toBeGreaterThan(turns);
        await delay(moment);
      };
      await ledger.try(`kill ${kill}, after ${moment} ms`, async () => {
        await Promise.race([strike(), ...work]).finally(() => app.kill());
        await requireNoProcessLeft(driver.home);
        return 'no process left';
      });
      app = driver.launch();
      client = await openApp(app);
      await ledger.try(`restart ${kill}`, async () => {
        await workload.verify(client);
        return `${workload.saves} saves and ${workload.turns} turns so far, all kept`;
      });
    }
  });
}
