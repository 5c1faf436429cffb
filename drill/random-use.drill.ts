import { randomInt } from 'node:crypto';
import { join } from 'node:path';
import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { createDice } from '@ostral/testkit/dice';
import { toolUse } from '@ostral/testkit/scripted-model';
import { expect, type Page } from '@playwright/test';
import { signIn } from '../e2e/sign-in';
import { messageFor, reciteTags, unansweredText } from './chats';
import { drill } from './ledger';
import { openApp } from './open-app';
import type { Area, User } from './random-use/area';
import { Cards, cardRecipientFor, cardRequestFor, cardTextFor } from './random-use/cards';
import { Chats } from './random-use/chats';
import { Memories } from './random-use/memories';
import { Settings } from './random-use/settings';
import { Tasks } from './random-use/tasks';

const ACTIONS = 120;
const LAST_ACTIONS = 30;
const PATIENCE_MS = 45_000;
/** Has room for every chat in the sidebar. */
const TALL_WINDOW = { width: 1400, height: 2400 };

async function prepareWindow(page: Page): Promise<void> {
  page.setDefaultTimeout(PATIENCE_MS);
  await page.setViewportSize(TALL_WINDOW);
}

drill.use({ appEnv: { OSTRAL_TASKS_ALPHA: '1' } });

drill('random use', async ({ driver, model, ledger }) => {
  const seed = Number(process.env.SEED ?? randomInt(100_000));
  const mailbox = await startLoopbackApp(join(driver.configDir, 'backend'), {
    slug: 'gmail',
    name: 'Gmail',
    tools: { gmail_send_message: () => ({ id: 'm1', threadId: 't1' }) },
  });
  model.intercept((request) => {
    // A message that was cut short is told again with the next.
    const newest = unansweredText(request).split('Please ').at(-1) ?? '';
    const word = new RegExp(`^${cardRequestFor('(w\\d+x)')}`).exec(newest)?.[1];
    if (!word) return undefined;
    const destination = { mode: 'new_thread', to: cardRecipientFor(word), subject: 'Hello' };
    const params = { destination, message: cardTextFor(word) };
    return toolUse('mcp__action_cards__create_action_card', { kind: 'gmail_send', params });
  });
  reciteTags(model);

  let { app, page, workspaceId } = await signIn(driver.launch(), model.url);
  let words = 0;
  const user: User = {
    client: new BridgeClient(page),
    dice: createDice(seed),
    workspaceId,
    newWord: () => `w${++words}x`,
  };
  await prepareWindow(page);
  await user.client.rpc('integrations.connect', { workspaceId, id: 'gmail' });
  const chats = new Chats(user);
  await chats.adoptSetupChat();
  const areas: Area[] = [
    chats,
    new Cards(user, chats, mailbox),
    new Tasks(user),
    new Memories(user),
    new Settings(user),
  ];

  const check = async () => {
    for (const area of areas) await area.check();
  };
  const restart = async (end: () => Promise<unknown>) => {
    chats.expectCuts();
    await end();
    app = driver.launch();
    user.client = await openApp(app);
    await prepareWindow(user.client.page);
    await check();
  };
  // As most people quit. The page saves what was typed last.
  const closeWindow = async () => {
    const closed = user.client.page.waitForEvent('close');
    await user.client.page.close({ runBeforeUnload: true });
    await closed;
    await app.quit();
  };
  const actions: Area['actions'] = {
    ...Object.assign({}, ...areas.map((area) => area.actions)),
    'quit and start again': [4, () => restart(closeWindow)],
    'crash and start again': [
      2,
      async () => {
        // By then what was typed is saved.
        await check();
        if (user.dice.chance(0.5)) {
          await chats.withChat(async (id) => {
            const word = await chats.say(id, messageFor);
            const isAsked = () => model.turns.some(({ raw }) => raw.includes(word));
            await expect.poll(isAsked, `The model is asked for ${word}`).toBe(true);
          });
        }
        await restart(() => app.kill());
      },
    ],
  };
  const bag = Object.entries(actions).flatMap(([name, [share]]) => Array<string>(share).fill(name));

  const done: string[] = [];
  await ledger.try(`SEED=${seed}`, async () => {
    try {
      for (let step = 1; step <= ACTIONS; step++) {
        user.dice = createDice(seed * ACTIONS + step);
        const name = user.dice.pick(bag);
        done.push(`${step}. ${name}`);
        const note = await actions[name]![1]();
        if (note) done.push(`   ${note}`);
      }
      await restart(closeWindow);
      return `${ACTIONS} actions, and all is there`;
    } catch (error) {
      console.log(`The last actions:\n${done.slice(-LAST_ACTIONS).join('\n')}`);
      throw error;
    }
  });
  await mailbox.close();
});
