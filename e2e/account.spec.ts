import { globSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RunningApp } from '@ostral/testkit/app-driver/running-app';
import { SCRIPTED_API_KEY, toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures';

const conversation = (page: Page) => page.getByRole('region', { name: 'Conversation' });

async function send(page: Page, message: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Message' }).fill(message);
  await page.keyboard.press('Enter');
}

async function signInAgain(app: RunningApp, page: Page, modelUrl: string): Promise<void> {
  const opened = async () => (await app.desktop()).openedUrls.length;
  const before = await opened();
  await page.getByRole('button', { name: 'Sign in with browser' }).click();
  await expect.poll(opened).toBe(before + 1);
  await app.completeSignIn(modelUrl);
}

async function openChat(page: Page, name: string): Promise<void> {
  await page.getByRole('button', { name: 'New Session' }).first().waitFor();
  await page.keyboard.press('ControlOrMeta+k');
  await page.getByRole('dialog').getByRole('combobox').fill(name);
  await page
    .getByRole('option', { name: /invoice/i })
    .first()
    .click();
}

test('a chat outlives a sign-out, a lost engine id and the loss of the backend', async ({
  signedIn: { app, page },
  driver,
  model,
}) => {
  const notes = join(driver.home, 'notes.txt');
  writeFileSync(notes, 'Due in May');
  model.script(toolUse('Read', { file_path: notes }), 'It is due in May.');
  await page.getByRole('button', { name: 'New Session' }).first().click();
  await app.answerNextDialog([notes]);
  await page.getByTestId('attach-button').click();
  await expect(page.getByText('notes.txt').first()).toBeVisible();
  await send(page, 'Review the invoice');
  await expect(page.getByRole('button', { name: 'Fork from here' })).toBeVisible();

  await page.evaluate(() => window.ostral.logout());
  await signInAgain(app, page, model.url);
  await openChat(page, 'invoce');
  model.script('The invoice is from Acme.');
  await send(page, 'Who sent it?');
  await expect(conversation(page)).toContainText('The invoice is from Acme.');
  expect(model.turns.at(-1)?.raw).toContain('It is due in May.');
  await app.quit();

  const files = globSync(join(driver.configDir, '**')).filter((path) => statSync(path).isFile());
  expect(files.filter((path) => readFileSync(path).includes(SCRIPTED_API_KEY))).toEqual([]);
  if (process.platform !== 'win32') expect(statSync(driver.configDir).mode & 0o077).toBe(0);

  for (const path of files.filter((file) => file.endsWith('session.ostral.json'))) {
    const { sdkSessionId: _lost, ...sidecar } = JSON.parse(readFileSync(path, 'utf8'));
    writeFileSync(path, JSON.stringify(sidecar));
  }
  rmSync(join(driver.configDir, 'backend'), { recursive: true });

  const restarted = driver.launch();
  const reopened = await restarted.window();
  await signInAgain(restarted, reopened, model.url);
  await openChat(reopened, 'voice');
  for (const shown of ['notes.txt', 'Review the invoice', 'It is due in May.', 'The invoice is from Acme.'])
    await expect(conversation(reopened)).toContainText(shown);
  await expect(conversation(reopened)).not.toContainText(/Attached file|DATE AND TIME/);
  model.script('Paid.');
  await send(reopened, 'Pay it');
  await expect(conversation(reopened)).toContainText('Paid.');
  expect(model.turns.at(-1)?.raw).toContain('It is due in May.');
});
