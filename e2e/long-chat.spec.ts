/*
 * Checks how chats with many or very long messages open, scroll, search and copy. Each test stores
 * its chats before it launches the application, then opens them from the sidebar. The expected
 * counts follow from what was stored, so a change to the number of rows or to the rich chat's
 * shape must be carried into the assertions.
 */
import { text, toolUse } from '@ostral/testkit/scripted-model';
import { chatRow, openChat } from '../bench/paint-timing';
import { RICH_CHAT, storeChats } from '../bench/stored-chats';
import { conversation, send } from './chat-steps';
import { expect, test } from './fixtures';

const ROWS = 700;

test('a long chat opens at its end, holds every message once, and goes on', async ({ driver, model }) => {
  const [chat] = await storeChats(driver, model.url, [{ rows: ROWS }]);
  if (!chat) throw new Error('The chat was not stored');
  const app = driver.launch();
  const page = await app.window();
  const messages = page.locator('[data-entry-type]');

  await chatRow(page, chat).click();
  await expect(page.getByRole('textbox', { name: 'Message' })).toBeFocused();
  // This counts elements in the page whether or not they are in view, so all 700 messages must be
  // present.
  await expect(messages).toHaveCount(ROWS);
  await expect(messages.last()).toContainText(chat.lastWords);
  await expect(messages.last()).toBeInViewport();

  model.script(toolUse('Bash', { command: 'echo checked' }, 'bash'), text('All checked.'));
  await send(page, 'Check it');
  await expect(messages.last().getByRole('button', { name: 'Fork from here' })).toBeInViewport();
  await expect.poll(() => app.output).toContain('Refreshed completed turn');
  // The prompt and the reply add one entry each, 700 + 2 = 702, and the tool call adds none.
  // Waiting for the refresh in the log first means that a message added twice by it would be
  // counted.
  await expect(messages).toHaveCount(ROWS + 2);
  await expect(messages.last()).toContainText('All checked.');
  expect(app.output).not.toContain('signature differs');

  await conversation(page).getByText(chat.firstWords).scrollIntoViewIfNeeded();
  await expect(messages.nth(1).getByRole('button', { name: 'Copy response' })).toBeInViewport();
});

test('a long chat that is still arriving leaves the view where the user scrolls it', async ({
  driver,
  model,
}) => {
  // Two chats are stored so that the second scroll also meets one that has not been opened before.
  const chats = await storeChats(driver, model.url, [{ rows: 3000 }, { rows: 3000 }]);
  const page = await driver.launch().window();
  const messages = page.locator('[data-entry-type]');
  // A little up, and to the top of what is there.
  for (const [index, way] of [600, 100_000].entries()) {
    const chat = chats[index];
    if (!chat) throw new Error('The chat was not stored');
    await openChat(page, chat);
    // The wheel acts on whatever is under the pointer, so the pointer has to be over the
    // conversation first.
    await page.mouse.move(700, 300);
    await page.mouse.wheel(0, -way);
    // The view is judged only once all messages have arrived. It must not have been pulled down to
    // the last one, nor carried up to the first as older ones came in above.
    await expect(messages).toHaveCount(3000);
    await expect(page.getByRole('button', { name: 'Jump to latest message' })).toBeVisible();
    await expect(messages.last()).not.toBeInViewport();
    await expect(messages.first()).not.toBeInViewport();
  }
});

test('a chat of long replies draws what is near the view, and the rest can be read by ear and found', async ({
  driver,
  model,
}) => {
  // Bold, link and formula marks make the source differ from the drawn text, which the search and
  // the copy below depend on.
  const end = 'The **whole** [plan](https://example.com) needs $$E=mc^2$$ today.';
  const plan = { ...RICH_CHAT, reply: `${RICH_CHAT.reply}\n\n${end}` };
  const [chat] = await storeChats(driver, model.url, [plan]);
  if (!chat) throw new Error('The chat was not stored');
  const page = await driver.launch().window();
  await chatRow(page, chat).click();
  const tables = conversation(page).getByRole('table');
  await expect(tables.last()).toBeInViewport();
  await expect(conversation(page)).toContainText(chat.firstWords);
  // Counting the tables shows that only part of the chat is drawn, while the headings below must
  // exist for all 15 replies. The later limit is higher because both ends have been visited by
  // then.
  expect(await tables.count()).toBeLessThan(60);
  await expect(conversation(page).getByRole('heading', { name: 'Part 7', exact: true })).toHaveCount(15);
  await expect(conversation(page)).not.toContainText('|---|');

  await conversation(page).getByText(chat.firstWords).scrollIntoViewIfNeeded();
  await page.getByRole('button', { name: 'Jump to latest message' }).click();
  await expect(tables.last()).toBeInViewport();
  expect(await tables.count()).toBeLessThan(120);

  await page.keyboard.press('ControlOrMeta+f');
  await page.getByRole('textbox', { name: 'Find in page' }).fill('Draft 7');
  await expect(page.getByText('1 of 15')).toBeVisible();
  await expect(
    conversation(page).getByRole('cell', { name: 'Draft 7', exact: true }).first(),
  ).toBeInViewport();
  // The search matches the text as drawn, without marks, so the formula is typed as E=mc2. The
  // copied text has E=mc^2 instead.
  await page.getByRole('textbox', { name: 'Find in page' }).fill('the whole plan needs E=mc2 today');
  await expect(page.getByText('1 of 15')).toBeVisible();

  // The exact match finds the bold word alone, and its parent holds the whole sentence.
  await conversation(page).getByText('whole', { exact: true }).first().locator('..').selectText();
  await page.keyboard.press('ControlOrMeta+c');
  await page.getByRole('textbox', { name: 'Message' }).click();
  await page.keyboard.press('ControlOrMeta+v');
  await expect(page.getByRole('textbox', { name: 'Message' })).toHaveText(
    'The whole plan needs E=mc^2 today.',
  );
});
