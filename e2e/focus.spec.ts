import { BridgeClient } from '@ostral/testkit/app-driver/bridge-client';
import { startChat, turnEnded } from './chat-steps';
import { expect, test } from './fixtures';

test.use({ appEnv: { OSTRAL_TASKS_ALPHA: '1' } });

test('a row that leaves hands the focus to the next, where Enter does nothing, but not after a click', async ({
  signedIn: { page },
}) => {
  const rows = page.getByTestId('todo-row');
  const markDone = (title: string) =>
    rows.filter({ hasText: title }).getByRole('button', { name: 'Mark done' });
  const focused = page.locator(':focus');
  for (const title of ['Fourth', 'Third', 'Second', 'First'])
    await new BridgeClient(page).resource('tasks', 'create', { title, projectId: null });
  await expect(rows).toHaveText(['First', 'Second', 'Third', 'Fourth']);

  await markDone('Second').press('Enter');
  await expect(focused).toHaveText('Third');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await page.keyboard.press('Tab');
  await expect(markDone('Third')).toBeFocused();

  await markDone('Fourth').click();
  await expect(rows).toHaveText(['First', 'Third']);
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  await expect(focused).toHaveCount(0);
});

test('after Stop the focus stays in the chat, and typing still goes to the composer', async ({
  signedIn: { page },
  model,
}) => {
  model.intercept(() => new Promise(() => {}));
  await startChat(page, 'Take your time');
  await page.getByRole('button', { name: 'Stop', exact: true }).press('Enter');
  await expect(page.locator('[data-focus-zone=chat] :focus:not(button)')).toHaveCount(1);

  await page.keyboard.type('Go on');
  await expect(page.getByRole('textbox', { name: 'Message' })).toHaveText('Go on');
});

test('a follow-up to an edit goes to its popover, not to the chat behind', async ({
  signedIn: { page },
  model,
}) => {
  const answer = Promise.withResolvers<string>();
  model.intercept(() => answer.promise);
  await page.getByRole('button', { name: 'New Session' }).click();
  const input = page.locator('[data-focus-zone=chat]').getByRole('textbox', { name: 'Message' });
  await input.click();
  await page.keyboard.type('#urgent');
  await page.keyboard.press('Enter');
  const popover = page.getByRole('dialog', { name: 'Add Label' });
  await expect(popover.getByRole('textbox')).toBeFocused();
  await page.keyboard.press('Enter');
  await popover.getByRole('button', { name: 'Stop', exact: true }).waitFor();
  await page.keyboard.type('too soon');
  answer.resolve('Added.');
  await expect(popover.getByRole('textbox')).toBeFocused();
  await expect(input).toHaveText('');
});

test('a click on a chat leads into its message, and a double click into its name, also while the chat opens', async ({
  signedIn: { page },
  model,
}) => {
  model.intercept(() => 'Done.');
  await startChat(page, 'Plan the trip');
  await page.getByRole('navigation', { name: 'Tools' }).getByRole('button', { name: 'Memory' }).click();
  await page.getByRole('button', { name: 'Create new memory' }).waitFor();
  // The window then reads the chat's page for the first time.
  await page.reload();
  const row = page.getByTestId('session-item').first();
  await row.locator('[dir=auto]').dblclick();
  await expect(page.getByRole('textbox', { name: 'Message' })).toBeEditable();
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))));
  await page.keyboard.type('Norway');
  await page.keyboard.press('Enter');
  await expect(row).toContainText('Norway');

  // The chat is open, and the name has the focus no more.
  await row.click();
  await page.keyboard.type('Book a table');
  await expect(page.getByRole('textbox', { name: 'Message' })).toHaveText('Book a table');
  await row.locator('[dir=auto]').dblclick();
  await expect(page.getByRole('textbox', { name: 'Rename session' })).toBeFocused();
});

test('what is typed goes into the message that was clicked beside a menu, also once another chat is listed', async ({
  signedIn: { page, workspaceId },
  model,
}) => {
  model.intercept(() => 'Done.');
  await startChat(page, 'Plan the trip');
  await turnEnded(page);
  const input = page.getByRole('textbox', { name: 'Message' });
  await page.getByTestId('session-item').first().click();
  await input.click();
  await page.keyboard.type('Table.');
  const { x = 0, y = 0 } = (await input.boundingBox()) ?? {};
  await page.getByRole('button', { name: 'Filter sessions' }).click();
  await page.getByRole('menu').waitFor();
  // At its start.
  await page.mouse.click(x + 17, y + 20);
  await expect(input).toBeFocused();
  await page.keyboard.type('Book: ');
  await expect(input).toHaveText('Book: Table.');

  await page.keyboard.press('Escape');
  const rows = page.getByTestId('session-item');
  const count = await rows.count();
  await new BridgeClient(page).resource('sessions', 'create', { workspaceId });
  await expect(rows).toHaveCount(count + 1);
  await page.keyboard.type('Please ');
  await expect(input).toHaveText('Book: Please Table.');
});
