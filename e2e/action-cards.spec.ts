/*
 * Both tests run the whole app against loopback apps that record every tool call and a scripted
 * model that answers in order. The model drafts messages as cards in a tray, the test works on
 * those cards as a user would, and the outcome is read both from the page and from what the
 * loopback app received. Each script is set before the chat message that uses it up. Chats begun
 * by connecting an app are answered by an intercept, so that they take nothing from the script.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { stall, text, toolUse } from '@ostral/testkit/scripted-model';
import { audit, SMALLEST_WINDOW } from './accessibility-audit';
import { conversation, searchPalette, send, startChat } from './chat-steps';
import { expect, test } from './fixtures';

/**
 * Mixes text that the card has to show, such as "Engines Ltd", with a style element, an onerror
 * handler and a link target, none of which may turn up in the tray.
 */
const SIGNATURE =
  '<b>Ada Lovelace</b><style>body{display:none}</style><img src="x" onerror="document.body.remove()"> <a href="javascript:void 0">Engines Ltd</a>';

/**
 * The kind decides the shape of params: a mail to answer names a messageId, while a new WhatsApp
 * conversation lists its recipients.
 */
const draft = (kind: string, params: object) =>
  toolUse('mcp__action_cards__create_action_card', { kind, params });

test('a drafted reply is edited, given a file and sent exactly once, and the agent hears of it', async ({
  signedIn: { app, page, workspaceId },
  driver,
  model,
}) => {
  const gmail = await startLoopbackApp(join(driver.configDir, 'backend'), {
    slug: 'gmail',
    name: 'Gmail',
    selfIdentifiers: ['ada@example.com'],
    tools: {
      gmail_get_send_as_info: () => ({ 'ada@example.com': { isDefault: true, html: SIGNATURE } }),
      gmail_get_recipients: () => ({ from: 'bo@example.com', to: 'ada@example.com', cc: 'cy@example.com' }),
      gmail_get_thread: () => ({
        messages: [
          { from: 'Bo Berg <bo@example.com>', date: '2026-05-03', body: 'Could you send the agenda?' },
        ],
      }),
      gmail_send_message: () => ({ id: 'm2', threadId: 't1' }),
    },
  });
  const whatsapp = await startLoopbackApp(join(driver.configDir, 'backend'), {
    slug: 'whatsapp',
    name: 'WhatsApp',
    tools: {
      whatsapp_list_chats: () => ({ items: [] }),
      // Throws so that sending this card fails; the error text has to reach the page as "Error: No
      // such number."
      whatsapp_start_chat: () => {
        throw new Error('No such number.');
      },
    },
  });
  // The function given to page.evaluate runs in the page and cannot see the test's variables, so
  // workspaceId and id travel as its argument.
  const connect = (id: string) =>
    page.evaluate((params) => window.ostral.ipc({ type: 'rpc', method: 'integrations.connect', params }), {
      workspaceId,
      id,
    });
  // Connecting starts a chat that learns from the app, and the heartbeat.
  model.intercept(({ body }) => (JSON.stringify(body.messages).includes('Answer Bo') ? undefined : 'Done.'));
  await connect('gmail');
  await connect('whatsapp');

  // Holds back the model's last turn until the test has seen "Thinking…".
  const thought = Promise.withResolvers<void>();
  // The first three entries belong to the turn that "Answer Bo" starts: two drafts, then a closing
  // text long enough to reach down to the tray in a small window. The fourth is used only when the
  // agent hears that the mail has gone out, which gives it another turn.
  model.script(
    draft('gmail_send', { destination: { mode: 'reply', messageId: 'm1' }, message: 'Here it is.' }),
    draft('whatsapp_send', {
      destination: { mode: 'new_conversation', recipients: [{ id: '15550100123@s.whatsapp.net' }] },
      message: 'Mailed.',
    }),
    `${'One more line.\n\n'.repeat(20)}Both drafts are ready.`,
    [stall(thought.promise), text('The reply has gone out.')],
  );
  await page.getByRole('button', { name: 'New Session' }).click();
  // The intercept looks for exactly these words. With another text here, this chat too would get
  // "Done." and no card would be drafted.
  await page.getByRole('textbox', { name: 'Message' }).fill('Answer Bo');
  await page.getByRole('button', { name: 'Send message' }).click();
  // Hides the imported function of the same name throughout this test, so here it is a locator and
  // cannot be called with a page.
  const conversation = page.getByRole('region', { name: 'Conversation' });
  await expect(conversation).toContainText('Both drafts are ready.');

  const tray = page.getByRole('region', { name: 'Action cards' });
  // The transcript can end above the cards.
  const roomAboveTray = async () => {
    // The gap is the tray's top minus the transcript's bottom: with the tray at 500 and a
    // transcript that starts at 300 and is 150 high, it is 50. A negative result means that they
    // overlap. An element that is not visible has no box, and the result is then null.
    const [end, cards] = await Promise.all([
      conversation.locator('[data-agent]').boundingBox(),
      tray.boundingBox(),
    ]);
    return end && cards && cards.y - end.y - end.height;
  };
  await page.setViewportSize(SMALLEST_WINDOW);
  await expect.poll(roomAboveTray).toBeGreaterThan(0);

  await tray.getByRole('button', { name: '+15550100123' }).press('Enter');
  await expect(tray.getByRole('button', { expanded: true })).toBeFocused();
  // Any sooner, it would count as the second click of a double click on the pill.
  await tray.getByRole('button', { name: 'Send', exact: true }).click({ delay: 700 });
  await expect(page.getByText('Rejected: +15550100123')).toBeVisible();
  await expect(page.getByText('Error: No such number.')).toBeVisible();
  await expect(tray.getByRole('button', { name: 'Rejected — show full message' })).toBeVisible();
  await audit(page, 'a rejected message card', 'main');
  await page
    .getByRole('region', { name: 'WhatsApp card' })
    .getByRole('button', { name: 'Dismiss action' })
    .click();
  // Dismissing takes the card out of the tray, but its text must remain readable in the
  // transcript, inside the entry that is unfolded next.
  await expect(tray).not.toContainText('+15550100123');
  await page.getByText('Action Dismissed').click();
  await expect(page.locator('details[open]')).toContainText('Mailed.');

  await tray.getByRole('button', { name: 'Reply to Bo Berg' }).click();
  await expect(tray).toContainText('Reply to Bo Berg <bo@example.com>, Cc: cy@example.com');
  await expect(tray).toContainText('Could you send the agenda?');
  const composer = page.getByRole('textbox', { name: 'Message', exact: true });
  // Thirty lines make the composer as tall as it gets here. The card's heading must still be in
  // view as a whole, which is what a ratio of 1 demands.
  await composer.fill('One more line.\n'.repeat(30));
  await expect(tray.getByText('Reply to Bo Berg <bo@example.com>')).toBeInViewport({ ratio: 1 });
  await composer.fill('');
  await expect(tray.getByText('Engines Ltd')).toBeVisible();
  // This has to follow the check for "Engines Ltd": before the signature is on the page, a count
  // of zero would prove nothing.
  await expect(tray.locator('style, [onerror], a[href]')).toHaveCount(0);

  const agenda = join(driver.home, 'agenda.txt');
  writeFileSync(agenda, '1. Lunch');
  // The answer is laid ready before the click, since that click is what opens the dialog.
  await app.answerNextDialog([agenda]);
  await tray.getByRole('button', { name: 'Attach files' }).click();
  await expect(tray.getByRole('listitem')).toHaveText([/agenda\.txt/]);
  await audit(page, 'a mail card', 'main');
  // The sent text is later expected to be "Here it is. See you at noon.", so the click must leave
  // the caret at the end of the draft.
  await tray.getByRole('textbox').click();
  await page.keyboard.type(' See you at noon.');
  // The file changes between attaching and sending, and that is what brings up the "Send anyway?"
  // question.
  writeFileSync(agenda, '1. Dinner');
  // Pressed twice in a row on purpose: the loopback app must still record a single send.
  await page.keyboard.press('Control+Enter');
  await page.keyboard.press('Control+Enter');
  const changed = page.getByRole('alertdialog', { name: 'Send anyway?' });
  await expect(changed).toContainText('agenda.txt');
  await audit(page, 'a question on a changed file', '[role=alertdialog]');
  // The delay is the time between pressing and releasing the mouse button, so the click itself
  // completes 700 ms after the press.
  await changed.getByRole('button', { name: 'Send as changed' }).click({ delay: 700 });

  await expect(conversation.getByText('Thinking…')).toBeVisible();
  thought.resolve();
  await expect(conversation).toContainText('The reply has gone out.');
  await expect(tray).toBeHidden();
  // The tray that was being worked in has gone. Focus must have moved to an element inside main,
  // or someone on the keyboard would lose their place.
  await expect(page.locator('main :focus')).toHaveCount(1);
  const sends = gmail.calls.filter(({ name }) => name === 'gmail_send_message');
  expect(sends).toHaveLength(1);
  expect(JSON.stringify(sends)).toContain('Here it is. See you at noon.');
  // The attachment has to carry the contents that the user agreed to in the question, "1. Dinner"
  // or MS4gRGlubmVy in base64, and not those from when the file was picked.
  expect(sends[0]?.args).toMatchObject({
    cc: 'cy@example.com',
    attachments: [{ contentBase64: btoa('1. Dinner') }],
  });

  // The mail that was sent left a watcher for its reply. Cancelling the only one must also take
  // away the button that counts them.
  const watchers = page.getByRole('button', { name: '1 active reply watcher' });
  await watchers.click();
  await page.getByRole('button', { name: /^Cancel reply watcher on/ }).click();
  await expect(watchers).toBeHidden();
  await Promise.all([gmail.close(), whatsapp.close()]);
});

// Goes through three runs of the app on the same data: the first edits a draft, the second sends
// it and archives the chat, and the third finds it again by search.
test('what the user has corrected on a mail is still theirs after a restart, until they ask for another wording', async ({
  signedIn: { app, page, workspaceId },
  driver,
  model,
}) => {
  const gmail = await startLoopbackApp(join(driver.configDir, 'backend'), {
    slug: 'gmail',
    name: 'Gmail',
    selfIdentifiers: ['ada@example.com'],
    tools: { gmail_send_message: () => ({ id: 'm2', threadId: 't1' }) },
  });
  // Connecting starts a chat that learns from the app, and the heartbeat.
  model.intercept(({ body }) => (JSON.stringify(body.messages).includes('Mail Bo') ? undefined : 'Done.'));
  await page.evaluate(
    (params) => window.ostral.ipc({ type: 'rpc', method: 'integrations.connect', params }),
    {
      workspaceId,
      id: 'gmail',
    },
  );
  const destination = { mode: 'new_thread', to: 'bo@example.com', subject: 'Offer' };
  model.script(draft('gmail_send', { destination, message: 'It costs 900 euros.' }), 'Drafted.');
  await startChat(page, 'Mail Bo our offer');
  await expect(conversation(page)).toContainText('Drafted.');
  // Matches the row by its waiting state and is looked up anew at each use, so the click after
  // Undo also shows that the restored chat is still waiting.
  const chat = page.getByRole('option', { name: /Waiting for you/ });
  await chat.hover();
  await chat.getByTitle('Archive session').click();
  await expect(page.getByText('Moved to archive. What it has drafted is not sent')).toBeVisible();
  await page.getByRole('button', { name: 'Undo' }).click();
  await chat.click();
  // Takes the window as a parameter because the card is opened both before and after the restart.
  const openCard = async (window: typeof page) => {
    await window.getByRole('region', { name: 'Action cards' }).getByRole('button', { name: /Offer/ }).click();
    return window.getByRole('region', { name: 'Gmail card' });
  };
  // The message body is the last textbox of the card. Tab from the subject has to lead straight to
  // it.
  const edited = (await openCard(page)).getByRole('textbox').last();
  await expect(edited).toHaveText('It costs 900 euros.');
  await page.getByRole('textbox', { name: 'Subject' }).press('Tab');
  await expect(edited).toBeFocused();
  await edited.fill('It costs 700 euros.');
  // Nothing is awaited between the edit and quitting, so the test fails if the text is not stored
  // by the time the app has closed.
  await app.quit();

  const reopened = await driver.launch().window();
  const card = await openCard(reopened);
  const text = card.getByRole('textbox').last();
  await expect(text).toHaveText('It costs 700 euros.');
  await text.press('End');
  // At once: the first key is saved at once, and the next ones a second later.
  await reopened.keyboard.insertText(' Ada');
  // Builds the tool call from the request that the model has just received: the first card id in
  // it, and the word after "with seen:". \W* skips quotes and backslashes, so with seen: \"ab12\"
  // gives ab12. What is not found stays undefined. The same function serves both attempts, and
  // only the request differs.
  const revise = ({ raw }: { raw: string }) =>
    toolUse('mcp__action_cards__update_action_card', {
      id: /actc_[\w-]+/.exec(raw)?.[0],
      params: { message: 'Just 700 euros.' },
      seen: /with seen: \W*(\w+)/.exec(raw)?.[1],
    });
  model.script(revise, 'The user has changed it.');
  await send(reopened, 'Make it short');
  await expect(conversation(reopened)).toContainText('The user has changed it.');
  // The last request follows the refused update. It must tell the model the user's current
  // wording, while the card itself stays as it was.
  expect(model.turns.at(-1)?.raw).toContain('It costs 700 euros. Ada');
  await expect(text).toHaveText('It costs 700 euros. Ada');
  // The user has now asked again, after the model was shown their text, so the same change goes
  // through.
  model.script(revise, 'Shortened.');
  await send(reopened, 'Yes, shorter');
  await expect(conversation(reopened)).toContainText('Shortened.');
  await expect(text).toHaveText('Just 700 euros.');
  await card.getByRole('button', { name: 'bo@example.com', exact: true }).click();
  await reopened.keyboard.type(', cy@example.com');
  await card.getByRole('button', { name: 'Send', exact: true }).click({ delay: 700 });
  // Comparing with an array of one also checks its length, so a second send would fail here. It is
  // polled because the click returns before the call has arrived.
  await expect
    .poll(() => gmail.calls.filter(({ name }) => name === 'gmail_send_message'))
    .toMatchObject([{ args: { body: 'Just 700 euros.', to: 'bo@example.com, cy@example.com' } }]);
  await expect(conversation(reopened).getByText('Email Sent')).toBeVisible();
  await reopened.getByRole('button', { name: '1 active reply watcher' }).waitFor();
  await reopened.getByRole('option', { selected: true }).hover();
  await reopened.getByRole('option', { selected: true }).getByTitle('Archive session').click();
  await expect(reopened.getByText('Moved to archive')).toBeVisible();
  await app.quit();

  const later = await driver.launch().window();
  // The chat was archived in the run before, and the search has to find it by the text that was
  // sent. The click needs exactly one matching option, as Playwright refuses to choose between
  // several.
  await (await searchPalette(later, 'Just 700')).click();
  await conversation(later).getByText('Email Sent').click();
  await expect(conversation(later).getByText('Just 700 euros.')).toBeVisible();
  await expect(conversation(later).getByText('To: bo@example.com')).toContainText('From: ada@example.com');
  await gmail.close();
});
