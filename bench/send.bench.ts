import { type ScriptedModel, stall, text } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { turnEnded } from '../e2e/chat-steps';
import { test } from '../e2e/fixtures';
import { timeBareEngine } from './bare-engine';
import { pressToPaint } from './paint-timing';
import { median, ROUNDS, report } from './sampling';

const TURNS = 4;
/** What the application may add to a warm engine's time. It takes some 55 ms, most of them before the engine has the message. */
const WARM_ALLOWANCE_MS = 70;

/** One new chat in the window. Answers each turn's time to its first text painted, the first cold. */
async function timeChat(page: Page, model: ScriptedModel): Promise<number[]> {
  await page.getByRole('button', { name: 'New Session' }).first().click();
  await page.locator('[data-entry-type]').first().waitFor({ state: 'detached' });
  const times: number[] = [];
  for (let turn = 0; turn < TURNS; turn++) {
    const words = `Answer ${turn}.`;
    const rest = Promise.withResolvers<void>();
    model.script([text(words), stall(rest.promise)]);
    await page.getByRole('textbox', { name: 'Message' }).fill('Hello');
    times.push(await pressToPaint(page.getByRole('button', { name: 'Send message' }), words));
    rest.resolve();
    await page.locator('[data-entry-type=streaming]').waitFor({ state: 'detached' });
    await turnEnded(page);
  }
  return times;
}

const cold = (chats: number[][]) => median(chats.flatMap((times) => times.slice(0, 1)));
const warm = (chats: number[][]) => median(chats.flatMap((times) => times.slice(1)));

test('sending', async ({ signedIn: { page }, driver, model }) => {
  const inApp: number[][] = [];
  const bare: number[][] = [];
  for (let round = 0; round < ROUNDS; round++) {
    inApp.push(await timeChat(page, model));
    const request = model.turns.at(-TURNS);
    if (!request) throw new Error('The application has sent no request');
    bare.push(await timeBareEngine(driver.home, model.url, request, TURNS));
  }
  await report({ name: 'sendCold', unit: 'ms', work: cold(inApp), floor: cold(bare) });
  await report({ name: 'sendWarm', unit: 'ms', work: warm(inApp), floor: warm(bare) + WARM_ALLOWANCE_MS });
});
