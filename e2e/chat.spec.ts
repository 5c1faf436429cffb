/*
 * Drives chats from the first message to a restart or a fork, with a scripted model whose replies
 * can be held in the middle of a stream. Holding them lets a test look at the page in a state that
 * would otherwise pass too quickly. Where requests need to be told apart, an intercept looks at
 * whether they carry tools: those that do are the chat's own turns, and the others pass through.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { apiError, stall, text, thinking, toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import { conversation, pressUntilGone, startChat } from './chat-steps';
import { expect, test } from './fixtures';

/**
 * The Bash call below decodes this into dot.gif, which the following Read opens as a picture.
 */
const DOT = 'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

/**
 * The id is the one given as the third argument of toolUse in the script. The dialog is returned
 * as a locator, without waiting for it to open.
 */
async function openCall(page: Page, id: string) {
  await page.locator(`[data-source-call-id=${id}] button`).first().click();
  return page.getByRole('dialog');
}

test('a turn with tools streams in, opens its viewers, and is the same after a restart', async ({
  signedIn: { app, page },
  driver,
  model,
}) => {
  const file_path = join(driver.home, 'greet.ts');
  writeFileSync(file_path, "export const greeting = 'hello';\n");
  const rest = Promise.withResolvers<void>();
  // The order matters: the shell command writes dot.gif before the next call reads it, and exits
  // with 3 so that a failed call is covered too. The sixty lines of thinking are there to push the
  // end of the chat out of view once they are unfolded.
  model.script(
    [
      thinking('The file comes first.\n'.repeat(60)),
      text('Let me look.'),
      toolUse('Read', { file_path }, 'read'),
    ],
    toolUse('Bash', { command: `echo ${DOT} | base64 -d > dot.gif; exit 3` }, 'bash'),
    toolUse('Read', { file_path: 'dot.gif' }, 'picture'),
    toolUse('Edit', { file_path, old_string: "'hello'", new_string: "'good morning'" }, 'edit'),
    toolUse('mcp__session__config_validate', { target: 'config' }, 'mcp'),
    [text('The greeting is **changed**.'), stall(rest.promise)],
  );
  await startChat(page, 'Change the greeting');
  // Puts a recorder in place of the browser's screen reader announcements. The list hangs on
  // window so that a later evaluate can read it.
  await page.evaluate(() => {
    const spoken: string[] = [];
    Object.assign(window, { spoken });
    Object.assign(document, { ariaNotify: (text: string) => spoken.push(text) });
  });

  await page.locator('[data-entry-type=streaming]', { hasText: 'The greeting is changed.' }).waitFor();
  // Unfolded while the reply is still held back. It has to stay so when the turn ends, since the
  // calls in it are opened below without another click here.
  await page.locator('[data-tool-group] > button').click();
  rest.resolve();
  await expect(page.getByRole('button', { name: 'Fork from here' })).toBeVisible();
  // What is opened at the end of a chat stays in view, though its text pushes the end away.
  const jump = page.getByRole('button', { name: 'Jump to latest message' });
  // The jump button serves as the measure: it appears when the unfolded text has pushed the end
  // away, and goes when the text is folded again.
  await page.getByRole('button', { name: 'Show thinking' }).click();
  await expect(jump).toBeVisible();
  await page.getByRole('button', { name: 'Hide thinking' }).click();
  await expect(jump).toBeHidden();

  await expect(await openCall(page, 'read')).toContainText("export const greeting = 'hello';");
  await page.keyboard.press('Escape');
  await expect(await openCall(page, 'bash')).toContainText('exit 3');
  await page.keyboard.press('Escape');
  await expect(await openCall(page, 'mcp')).toContainText('View raw response');
  await page.keyboard.press('Escape');
  await (await openCall(page, 'edit')).getByRole('button', { name: 'Switch to split view' }).click();
  // The first Escape would go to the button's tooltip.
  await page.mouse.move(0, 0);
  // Waits for the tooltip to be gone, so that Escape closes the dialog.
  await expect(page.getByRole('tooltip')).toHaveCount(0);
  await page.keyboard.press('Escape');
  const reply = page.getByRole('article', { name: 'Ostral' }).last();
  await expect(reply).toContainText('The greeting is changed.');
  // Exactly one announcement, made for the finished reply and free of Markdown signs. Announcing
  // parts of the stream would add entries to the list.
  expect(await page.evaluate(() => Reflect.get(window, 'spoken'))).toEqual([
    'Reply: The greeting is changed.',
  ]);
  // Taken with the tool group unfolded, so the group must be unfolded after the restart as well
  // before the two are compared.
  const transcript = await conversation(page).innerText();

  await app.quit();
  const reopened = await driver.launch().window();
  await reopened.locator('[data-tool-group] > button').click();
  await expect(conversation(reopened)).toHaveText(transcript, { useInnerText: true });
  await expect((await openCall(reopened, 'picture')).getByRole('img', { name: 'dot.gif' })).toBeVisible();
  await reopened.keyboard.press('Escape');
  // The split view was chosen before the restart and must have been remembered.
  await expect((await openCall(reopened, 'edit')).locator('[data-diff-style=split]')).toContainText(
    'good morning',
  );
});

test('an agent that asks shows as waiting, and the user is told in another workspace', async ({
  signedIn: { app, page },
  model,
}) => {
  const isElsewhere = Promise.withResolvers<void>();
  const options = ['Rome', 'Oslo'].map((label) => ({ label, description: label }));
  const questions = [{ question: 'Which city?', header: 'City', options, multiSelect: false }];
  // Requests with tools wait here until the other workspace is open. Otherwise the question could
  // arrive while its chat is still in front of the user.
  model.intercept(async ({ body }) => {
    if (!body.tools?.length) return undefined;
    await isElsewhere.promise;
    return toolUse('AskUserQuestion', { questions });
  });
  await startChat(page, 'Book a hall');
  const workspaces = page.getByRole('button', { name: /^Select workspace/ });
  await workspaces.click();
  await page.getByRole('menuitem', { name: 'Add Workspace' }).click();
  await page.getByRole('textbox', { name: 'Workspace name' }).fill('Home');
  await page.keyboard.press('Enter');
  await expect(workspaces).toHaveAccessibleName('Select workspace: Home');
  isElsewhere.resolve();
  // The whole list is compared, so one question must give one notification, with the chat's title
  // and the question itself.
  await expect
    .poll(async () => (await app.desktop()).notifications)
    .toEqual([{ title: 'Book a hall', body: 'Which city?' }]);

  await expect(workspaces).toHaveAccessibleName(/Waiting for you in another workspace$/);
  await workspaces.click();
  await page.getByRole('menuitem', { name: 'My Workspace Waiting for you' }).click();
  const row = page.getByTestId('session-item').filter({ hasText: 'Book a hall' });
  await expect(row.getByRole('img', { name: 'Waiting for you' })).toBeVisible();

  await row.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Label' }).click();
  await page.getByRole('menuitem', { name: 'Create Label' }).click();
  await page.getByRole('textbox', { name: 'Create Label' }).fill('Events');
  await page.keyboard.press('Enter');
  // Folding the group hides the row, and the group's own heading must then show that a chat in it
  // is waiting.
  await page.getByRole('button', { name: 'Toggle Events' }).click();
  await expect(row).toBeHidden();
  const group = page.getByRole('group', { name: 'Events' });
  await expect(group.getByRole('img', { name: 'Waiting for you' })).toBeVisible();
});

test('a failed turn is retried, a question answered, a stream left behind and stopped, and the chat forked', async ({
  signedIn: { page },
  model,
}) => {
  const fork = page.getByRole('button', { name: 'Fork from here' });
  // Each turn of the chat fails until the returned function is called, which removes the
  // intercept. The retry comes only after that.
  const stopFailing = model.intercept(({ body }) =>
    body.tools?.length ? apiError(400, 'invalid_request_error', 'Not today') : undefined,
  );
  await startChat(page, 'Pick a colour');
  const retry = page.getByRole('button', { name: 'Retry last message' });
  await retry.waitFor();

  stopFailing();
  const options = ['Red', 'Teal'].map((label) => ({ label, description: label }));
  model.script(
    toolUse('AskUserQuestion', {
      questions: [{ question: 'Which one?', header: 'Colour', options, multiSelect: false }],
    }),
    'Teal it is.',
  );
  await retry.click();
  const teal = page.getByRole('group', { name: 'Question wizard' }).getByRole('button', { name: /^Teal/ });
  // A click that comes too soon was meant for what was there before.
  await expect(async () => {
    await teal.click();
    await expect(teal).toHaveAttribute('aria-pressed', 'true', { timeout: 500 });
  }).toPass();
  await page.getByRole('button', { name: 'Submit answers' }).click();
  await expect(page.locator('[data-component=ask-user-question-card]')).toContainText('Teal');
  await expect(fork).toBeVisible();

  const paragraphs = Array.from({ length: 600 }, (_, index) => `Paragraph ${index}.\n\n`);
  // This stall has no promise to wait for, so the turn goes on until the test presses Stop.
  model.script([text(paragraphs, 20), stall()]);
  await page.getByRole('textbox', { name: 'Message' }).fill('Now at length');
  // A click just after the question has gone was meant for it.
  await pressUntilGone(page.getByRole('button', { name: 'Send message', disabled: false }));
  await expect(page.getByText('Paragraph 40.')).toBeAttached();
  // The view has followed the stream, so the previous answer has scrolled out of it.
  await expect(page.getByText('Teal it is.')).not.toBeInViewport();
  await expect(fork).toBeHidden();
  // Wheel events go to whatever lies under the pointer, so it has to be over the conversation
  // first.
  await page.mouse.move(800, 300);
  const jump = page.getByRole('button', { name: 'Jump to latest message' });
  await page.mouse.wheel(0, -100_000);
  await expect(jump).toBeVisible();
  // The view was moving to the end, which can have cost the first turn of the wheel a little of its way.
  await page.mouse.wheel(0, -100_000);
  await expect(conversation(page).getByText('Pick a colour')).toBeInViewport();
  // Waits for forty more paragraphs than are there now: with 100 written, for "Paragraph 140."
  // Near the end the number is capped at 599, the last one there is. The first message must still
  // be in view afterwards, as text arriving below may not move a reader who has scrolled up.
  const written = await page.locator('[data-entry-type=streaming] p').count();
  await expect(page.getByText(`Paragraph ${Math.min(written + 40, paragraphs.length - 1)}.`)).toBeAttached();
  await expect(conversation(page).getByText('Pick a colour')).toBeInViewport();
  await jump.click();
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await expect(page.getByText('Response interrupted')).toBeInViewport();
  await expect(jump).toBeHidden();

  // The first fork button belongs to the answered question, so the new chat ends there and lacks
  // the stopped turn.
  await fork.first().click();
  await expect(conversation(page)).not.toContainText('Now at length');
  await expect(conversation(page)).toContainText('Teal it is.');
});
