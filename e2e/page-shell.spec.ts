/*
 * Checks what belongs to the window around a chat: windows that stay in step, drafts, the theme,
 * the search palette, the find bar and the closing of a window. Both tests start from the signedIn
 * fixture, and composer and conversation find the message box and the transcript for them. The
 * first edits the saved window state between two runs of the app, which works only after the first
 * run has quit. The second plants a skill with a scripted icon on disk and looks at how the
 * palette draws it.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { stall, text } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { searchPalette } from './chat-steps';
import { expect, test } from './fixtures';

const composer = (page: Page) => page.getByRole('textbox', { name: 'Message' });
const conversation = (page: Page) => page.getByRole('region', { name: 'Conversation' });

test('two windows follow one chat, its draft and one theme, and a draft outlives its page', async ({
  signedIn: { app, page: before },
  driver,
  model,
}) => {
  await before.getByRole('button', { name: 'New Session' }).waitFor();
  await before.keyboard.press('ControlOrMeta+n');
  // The app writes this file on its own schedule, so it is polled until it names a session.
  // Quitting earlier could leave a state that opens no chat.
  const stateFile = join(driver.configDir, 'window-state.json');
  // From then on the window comes back with the new chat.
  await expect.poll(() => readFileSync(stateFile, 'utf8')).toMatch(/"\/sessions\/./);
  await app.quit();
  const state = JSON.parse(readFileSync(stateFile, 'utf8'));
  // Each saved window is written twice, so one window becomes two with the same chat. The app has
  // quit by then and can't write its own state over this.
  writeFileSync(stateFile, JSON.stringify({ ...state, windows: [...state.windows, ...state.windows] }));
  const restarted = driver.launch();
  await expect.poll(() => restarted.pages()).toHaveLength(2);
  const [first, second] = await restarted.pages();
  if (!first || !second) throw new Error('A window has closed');

  // The stall after the text keeps the reply unfinished, which gives Escape something to
  // interrupt.
  model.script([text('A zebra, a zebra and a third zebra.'), stall()]);
  await composer(first).fill('Name three animals');
  await first.getByRole('button', { name: 'Send message' }).click();
  for (const page of [first, second]) await expect(conversation(page)).toContainText('a third zebra');
  await first.keyboard.press('Escape');
  await first.keyboard.press('Escape');
  // The notice is looked for in the second window, though the keys went to the first, so the
  // interruption has to travel between them.
  await expect(conversation(second)).toContainText('Response interrupted');

  await composer(first).fill('Half a thought');
  await expect(composer(second)).toHaveText('Half a thought');
  // End puts the caret behind the words that came from the other window. Without it the rest could
  // land in front of them.
  await composer(second).press('End');
  await second.keyboard.type(', and the rest');
  await expect(composer(first)).toHaveText('Half a thought, and the rest');
  await second.reload();
  await expect(composer(second)).toHaveText('Half a thought, and the rest');

  await second.evaluate(() =>
    window.ostral.ipc({
      type: 'resource',
      resource: 'theme',
      op: 'update',
      params: { scope: 'app', preferences: { colorTheme: 'haze' } },
    }),
  );
  await expect(first.locator('html')).toHaveAttribute('data-scenic', 'true');
});

test('the palette and the find bar search a chat, an icon runs nothing, and closing takes a dialog first', async ({
  signedIn: { app, page },
  driver,
  model,
}) => {
  const { workspaces } = JSON.parse(readFileSync(join(driver.configDir, 'config.json'), 'utf8'));
  const skill = join(workspaces[0].rootPath.replace('~', driver.home), 'skills', 'hostile');
  mkdirSync(skill, { recursive: true });
  const attack = "document.title='attacked'";
  writeFileSync(
    join(skill, 'icon.svg'),
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9" onload="${attack}"><script>${attack}</script><circle r="4" cx="4" cy="4" fill="currentColor" onclick="${attack}"/></svg>`,
  );
  writeFileSync(join(skill, 'SKILL.md'), '---\nname: Hostile\ndescription: Has an icon\n---\nDo nothing.');

  // Two replies for two messages, taken in order. The loop waits for each reply before it sends
  // the next message.
  model.script('Hello.', 'One zebra, two zebra, three zebra.');
  await page.getByRole('button', { name: 'New Session' }).click();
  for (const [message, reply] of [
    ['Hi', 'Hello.'],
    ['Count', 'three zebra'],
  ] as const) {
    await composer(page).fill(message);
    await page.getByRole('button', { name: 'Send message' }).click();
    await expect(conversation(page)).toContainText(reply);
  }
  // Leaving for the settings takes the chat out of view, so the hit in the palette has to bring it
  // back.
  await page.getByRole('button', { name: 'Settings', exact: true }).click();
  await (await searchPalette(page, 'zebra')).click();
  await expect(conversation(page)).toContainText('three zebra');

  await page.keyboard.press('ControlOrMeta+f');
  await page.getByPlaceholder('Find…').fill('ZEBRA');
  const counter = page.locator('[data-find-bar] output');
  // The reply holds the word three times, and the capitals in the query don't matter. Going back
  // from 1 wraps round to 3, and going on from 3 wraps round to 1.
  await expect(counter).toHaveText('1 of 3');
  await page.keyboard.press('Shift+Enter');
  await expect(counter).toHaveText('3 of 3');
  await page.keyboard.press('Enter');
  await expect(counter).toHaveText('1 of 3');
  await page.keyboard.press('Escape');

  const row = await searchPalette(page, 'Hostile');
  await expect(row.locator('circle')).toBeVisible();
  // The word stands in both handlers and in the script of the icon, so its absence shows that none
  // of them is in the markup, while the circle is still drawn.
  expect(await row.innerHTML()).not.toContain('attacked');
  await expect(page).not.toHaveTitle('attacked');

  // The palette is still open here. One request to close may take only the dialog, and the
  // composer shows that the window has stayed.
  await app.inMain(({ host }) => host.windows.getAll()[0]?.close());
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(composer(page)).toBeVisible();
});
