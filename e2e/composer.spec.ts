/*
 * Drives the message composer of the desktop app from the outside: what is typed, pasted, dropped,
 * picked or dictated has to reach the model unchanged, and drafts have to survive new chats,
 * questions, a crash and a quit. The scripted model supplies the replies and records the requests,
 * so the tests compare what the user did with the raw text of `model.turns`. Tests built on `chat`
 * begin in a new session with the caret in the message field. Those that prepare files before
 * launch, or start the app twice, take `driver` and sign in themselves.
 */
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { startLoopbackApp } from '@ostral/testkit/connected-app';
import { startLoopbackServer } from '@ostral/testkit/loopback-server';
import { lastToolResults, stall, text, toolUse } from '@ostral/testkit/scripted-model';
import type { Page } from '@playwright/test';
import sharp from 'sharp';
import { audit, SMALLEST_WINDOW } from './accessibility-audit';
import { pressUntilGone, turnEnded } from './chat-steps';
import { test as base, expect } from './fixtures';
import { signIn } from './sign-in';

/**
 * The last click puts the caret in the message field, so a test may call `chat.keyboard` at once
 * without focusing anything first.
 */
const test = base.extend<{ chat: Page }>({
  chat: async ({ signedIn: { page } }, use) => {
    await page.getByRole('button', { name: 'New Session' }).first().click();
    await inputOf(page).click();
    await use(page);
  },
});

/**
 * The fixture above may use this constant before its definition because its body runs only after
 * the module has loaded. The locator is resolved anew at each use, so it also follows the field
 * from one chat to the next.
 */
const inputOf = (page: Page) => page.getByRole('textbox', { name: 'Message' });

/**
 * `fill` replaces whatever the field holds and leaves the focus there, which is why the bare Enter
 * afterwards reaches the composer.
 */
async function send(page: Page, message: string): Promise<void> {
  await inputOf(page).fill(message);
  await page.keyboard.press('Enter');
}

/** As a spreadsheet copies its cells: with a picture of them. */
async function paste(page: Page, content: string, html = content): Promise<void> {
  await page.evaluate(
    async ([content, html]) => {
      const canvas = new OffscreenCanvas(8, 8);
      // Chromium refuses to turn an OffscreenCanvas into a blob while it has no rendering context,
      // so one is requested although nothing is drawn.
      canvas.getContext('2d');
      const cells = { 'text/plain': content, 'text/html': html, 'image/png': canvas.convertToBlob() };
      await navigator.clipboard.write([new ClipboardItem(cells)]);
    },
    [content, html] as const,
  );
  // The shortcut goes to whatever has the focus, not necessarily the composer. The question test
  // relies on that to paste into the field of the question.
  await page.keyboard.press('ControlOrMeta+v');
}

/**
 * An array gives the contents of the file, a number only its size, filled with zeros. With a
 * number the page allocates the bytes itself, so 21 MiB need not be passed over as a list.
 */
async function drop(page: Page, name: string, bytes: number[] | number): Promise<void> {
  const dataTransfer = await page.evaluateHandle(
    ({ name, bytes }) => {
      const transfer = new DataTransfer();
      transfer.items.add(
        new File([Array.isArray(bytes) ? Uint8Array.from(bytes) : new Uint8Array(bytes)], name),
      );
      return transfer;
    },
    { name, bytes },
  );
  // A DataTransfer cannot be serialized, so it is built in the page and handed to the event
  // through its handle.
  await inputOf(page).dispatchEvent('drop', { dataTransfer });
}

test('typed, pasted and dropped content reaches the model that was chosen', async ({ chat, model }) => {
  await chat.getByTestId('model-control').click();
  await chat.getByRole('menuitemradio', { name: /^Sonnet/ }).click();
  // Choosing a model returns the focus to its control, so the field has to be clicked again before
  // typing.
  await expect(chat.getByTestId('model-control')).toBeFocused();
  await inputOf(chat).click();
  await chat.keyboard.type('first draft');
  await chat.keyboard.press('ControlOrMeta+a');
  await chat.keyboard.type('x');
  await expect(inputOf(chat)).toHaveText('X');
  // The capital is an undo step of its own: the first undo takes back the change from "x" to "X",
  // the second the typed key, which brings back the text that it had replaced.
  for (const _step of ['the capital', 'the key']) await chat.keyboard.press('ControlOrMeta+z');
  await expect(inputOf(chat)).toHaveText('First draft');
  await chat.keyboard.press('ControlOrMeta+a');
  // Pasted text replaces the selection and keeps its small first letter, whereas the typed "first
  // draft" above was given a capital.
  await paste(chat, 'src/app.ts');
  await chat.keyboard.type(' fails');
  await expect(inputOf(chat)).toHaveText('src/app.ts fails');
  await inputOf(chat).fill('');
  await chat.keyboard.type('one -> two');
  await chat.keyboard.press('Shift+Enter');
  await paste(chat, 'three\n\nfour');
  // The slash after a space opens the list of workflows, while the focus stays in the message
  // field.
  await chat.keyboard.type(' five /');
  await chat.keyboard.press('ArrowDown');
  const choice = chat.getByRole('listbox', { name: 'Workflows' }).getByRole('option', { selected: true });
  // This matches only while the field reports itself as expanded, so the checks on it also prove
  // that the list is open. `choice` is looked up at each use and therefore yields the newly
  // selected option after the second ArrowDown.
  const told = chat.getByRole('combobox', { name: 'Message', expanded: true });
  const first = await choice.getAttribute('id');
  await expect(told).toHaveAttribute('aria-activedescendant', String(first));
  await chat.keyboard.press('ArrowDown');
  await expect(told).not.toHaveAttribute('aria-activedescendant', String(first));
  await expect(told).toHaveAttribute('aria-activedescendant', String(await choice.getAttribute('id')));
  // Leaves the list without choosing, so that the Enter further down sends the message instead of
  // being taken by the list.
  await chat.keyboard.press('Escape');
  // Two ways for a paste to be long enough to become a file: 150 short lines of 1,800 characters
  // together, then 130,000 characters without a single line break.
  await paste(chat, 'a long line\n'.repeat(150));
  await paste(chat, '{"without":"line breaks"},'.repeat(5000));
  // Neither the name nor the File object states a type, so only the bytes tell that this is a PNG.
  await drop(chat, 'picture', [
    ...(await sharp({ create: { width: 8, height: 8, channels: 3, background: 'teal' } })
      .png()
      .toBuffer()),
  ]);
  await drop(chat, 'huge.txt', 21 * 1024 * 1024);
  await expect(chat.getByText('huge.txt is too large to attach.')).toBeVisible();
  // Two long pastes and the picture make three; the file that was too large is not counted.
  await expect(chat.getByTestId('attach-button')).toHaveText('3 files');
  await chat.keyboard.press('Enter');

  await expect.poll(() => model.turns.length).toBe(1);
  // The raw request is JSON, where a line break is written as a backslash and an "n". That is why
  // the expected text has doubled backslashes.
  for (const part of [
    'One → two\\nthree\\n\\nfour five',
    'pasted-text-1.txt',
    'pasted-text-2.txt',
    'picture',
  ])
    expect(model.turns[0]?.raw).toContain(part);
  expect(model.turns[0]?.body.model).toContain('sonnet');
  await expect(inputOf(chat)).toHaveText('');

  // A press on "Send" takes along the word that an input method is still composing.
  const inputMethod = await chat.context().newCDPSession(chat);
  // This leaves the three characters in composition, with the caret behind them and nothing
  // committed, a state that `keyboard.type` cannot produce.
  await inputMethod.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 });
  await chat.getByRole('button', { name: 'Send message' }).click();
  await expect.poll(() => model.turns.at(-1)?.raw).toContain('にほん');
  await expect(inputOf(chat)).toHaveText('');
});

test('a new chat takes what is typed from the first key on, and the one before keeps its draft', async ({
  chat,
  model,
}) => {
  const newSession = chat.getByRole('button', { name: 'New Session' });
  await inputOf(chat).fill('For later');
  // The 25 characters take anything from no time to about 750 ms, so the moment at which the new
  // chat is ready falls at different points of the typing. No key may be lost or land in the
  // previous chat.
  for (const delay of [0, 5, 15, 30]) {
    await newSession.click();
    await chat.keyboard.type('and now for something new', { delay });
    await expect(inputOf(chat)).toHaveText('And now for something new');
  }
  // The second click does not wait for the chat of the first, and the text still has to arrive
  // whole in the chat that ends up open.
  await newSession.click();
  await newSession.click();
  await chat.keyboard.type('at once');
  // The chat exists once its folder can be chosen.
  await chat.getByText('Work in Folder').waitFor();
  await expect(inputOf(chat)).toHaveText('At once');
  // The last entry in the list is the oldest chat, the one where "For later" was left before all
  // the others were opened.
  await chat.locator('[data-session-id]').last().click();
  await expect(inputOf(chat)).toHaveText('For later');

  for (const [message, reply] of [
    ['do it', 'Done at once.'],
    ['/weekly-review', 'Reviewed.'],
  ] as const) {
    // The reply is queued before the click, because from there on nothing waits: the message is
    // typed and sent while the chat may still be in the making.
    model.script(text(reply));
    await newSession.click();
    await chat.keyboard.type(message);
    await chat.keyboard.press('Enter');
    await expect(chat.getByText(reply)).toBeVisible();
  }
});

test('a file arrives byte for byte, whether it is picked, dropped or pasted', async ({
  chat,
  app,
  driver,
  model,
}) => {
  const folder = join(driver.home, 'Documents', 'Recruiting', 'Candidates', 'Jonas Albers');
  mkdirSync(folder, { recursive: true });
  // Each entry breaks under a different mistake. Latin-1 umlauts are not valid UTF-8, the 300,000
  // bytes of rows.csv are long enough to be cut short, song.mp3 has zero bytes and bytes above
  // 127, and the document cannot be opened without its password.
  const contents = new Map([
    ['prices.csv', Buffer.from('Größe;Preis', 'latin1')],
    ['rows.csv', Buffer.from('123456;Grüße\n'.repeat(20_000))],
    ['song.mp3', Buffer.from('ID3\0\0ÿû', 'latin1')],
    ['locked.docx', readFileSync('apps/desktop/main/attachments/locked.fixture.docx')],
  ]);
  for (const [name, bytes] of contents) writeFileSync(join(folder, name), bytes);
  mkdirSync(join(folder, 'Photos'));

  // The answer has to be in place before the button opens the dialog. It names five paths, but
  // "Photos" is a folder, so four files are attached and the fifth is reported.
  await app.answerNextDialog(['Photos', ...contents.keys()].map((name) => join(folder, name)));
  await chat.getByTestId('attach-button').click();
  await expect(chat.getByTestId('attach-button')).toHaveText('4 files');
  await expect(chat.getByText('Photos: Ostral could not read this file.')).toBeVisible();
  const place = chat.getByText('Candidates/Jonas Albers').first();
  // The text may exceed its box by one pixel of rounding at most; more would mean that the path
  // wraps or is cut off.
  expect(await place.evaluate((label) => label.scrollHeight - label.clientHeight)).toBeLessThan(2);
  await chat.keyboard.type('Read these');
  // Drop and paste are dispatched as events made by hand, since a paste made this way can carry
  // named files without the system clipboard. The bytes cross into the page as base64, and `atob`
  // gives back one character per byte.
  for (const kind of ['drop', 'paste']) {
    await inputOf(chat).evaluate(
      (input, { kind, files }) => {
        const transfer = new DataTransfer();
        for (const [name, base64] of files)
          transfer.items.add(new File([Uint8Array.from(atob(base64), (char) => char.charCodeAt(0))], name));
        input.focus();
        const init = { bubbles: true, cancelable: true };
        input.dispatchEvent(
          kind === 'drop'
            ? new DragEvent(kind, { ...init, dataTransfer: transfer })
            : new ClipboardEvent(kind, { ...init, clipboardData: transfer }),
        );
      },
      {
        kind,
        files: [...contents].map(([name, bytes]): [string, string] => [name, bytes.toString('base64')]),
      },
    );
  }
  // Some are still being read.
  await chat.keyboard.press('Enter');

  await expect(chat.getByText('locked.docx is protected by a password.').first()).toBeVisible();
  await expect.poll(() => model.turns.length).toBe(1);
  const told = model.turns[0]?.raw ?? '';
  // Only the picked file has a place on disk to be named as the source; the dropped and pasted
  // ones were created in the page.
  expect(told).toContain(`[Copy of: ${join(folder, 'prices.csv')}]`);
  expect(told).toContain('[Note: the file is protected by a password]');
  // The character class lets the quotation mark before the name be escaped, as it is inside JSON.
  expect(told).toMatch(/could not be attached: [\\"]*Photos/);
  for (const [name, bytes] of contents) {
    // Collects the distinct paths whose stored name ends in an underscore and the original name.
    // Three must remain for each file, one each for picking, dropping and pasting; the set removes
    // paths that the request repeats.
    const stored = [...new Set(told.match(new RegExp(`(?<=Stored at: )[^\\]]+_${name}(?=\\])`, 'g')))];
    expect(stored).toHaveLength(3);
    for (const path of stored) expect(readFileSync(path).equals(bytes)).toBe(true);
  }
  // A count of zero would pass at once while the turn is still running, so its end is awaited
  // first.
  await turnEnded(chat);
  // The local backend routes nothing, so it has nothing to say about why this message was not routed.
  await expect(chat.locator('[data-model-routing-badge]')).toHaveCount(0);
});

// `driver` is used directly because the app is killed and launched a second time on the same home.
test('after a crash an unsent message has its words and its files, and goes with them as they were attached', async ({
  driver,
  model,
}) => {
  const { app, page } = await signIn(driver.launch(), model.url);
  await page.getByRole('button', { name: 'New Session' }).first().click();
  await page.getByText('Work in Folder').waitFor();
  const picked = ['changed.csv', 'deleted.csv'].map((name) => join(driver.home, name));
  for (const path of picked) writeFileSync(path, 'as chosen');
  await app.answerNextDialog(picked);
  await page.getByTestId('attach-button').click();
  await drop(page, 'dropped.csv', [...Buffer.from('as dropped')]);
  await expect(page.getByTestId('attach-button')).toHaveText('3 files');
  // Without a pause.
  for (let word = 0; word < 20; word++) await page.keyboard.type('and on ', { delay: 20 });
  await app.kill();
  // One original is changed and the other removed while the app is not running, so their first
  // contents can come only from copies made when they were attached.
  writeFileSync(picked[0]!, 'corrected');
  rmSync(picked[1]!);

  const reopened = driver.launch();
  const later = await reopened.window();
  await later.locator('[data-session-id]').first().click();
  // Part of the text is enough, as the last keys before the kill may not have been saved.
  await expect(inputOf(later)).toContainText('and on and on and on');
  await expect(later.getByTestId('attach-button')).toHaveText('3 files');
  await inputOf(later).press('Enter');
  await expect.poll(() => model.turns.length).toBe(1);
  const told = model.turns[0]?.raw ?? '';
  expect(told).toMatch(/changed these files after they were attached[^:]*: [^:]*changed\.csv/);
  const stored = [...told.matchAll(/Stored at: ([^\]]+\.csv)\]/g)].map(([, path]) => path!);
  // Three files give two distinct texts, since both picked ones held "as chosen". A copy taken at
  // sending would show up here as "corrected".
  const texts = new Set(stored.map((path) => readFileSync(path, 'utf8')));
  expect(texts).toEqual(new Set(['as chosen', 'as dropped']));
  // Opening the attachment leads to the user's own file, not to the stored copy.
  await later.getByTitle(`Open ${picked[0]}`).click();
  await expect.poll(async () => (await reopened.desktop()).openedPaths).toEqual([picked[0]]);
  // Once the message is sent, its draft files are no longer listed. This is polled because the
  // index may be written after the request goes out.
  await expect
    .poll(() => readFileSync(join(driver.configDir, 'draft-files', 'index.json'), 'utf8').trim())
    .toBe('{}');
});

test('a connected app is mentioned from the @ menu', async ({ signedIn: { page }, driver, model }) => {
  const notion = await startLoopbackApp(join(driver.configDir, 'backend'), {
    slug: 'notion',
    name: 'Notion',
    tools: { search: () => 'Roadmap' },
  });
  // The page was loaded before Notion's server was started, so it is loaded again to list the app.
  await page.reload();
  // The anchored pattern singles out the button in the list; a plain string would also match the
  // longer "Connect Notion to Ostral" that is pressed next.
  for (const name of [/^Connected Apps/, /^Connect Notion$/, 'Connect Notion to Ostral'])
    await page.getByRole('button', { name }).click();
  await expect(page.getByText('Connected Notion')).toBeVisible();

  await page.getByRole('button', { name: 'New Session' }).first().click();
  // A draft from before the chat exists keeps its words, but not the look of a mention.
  await page.getByText('Work in Folder').waitFor();
  await inputOf(page).pressSequentially('Ask @no');
  await expect(page.getByRole('listbox', { name: 'Connected apps' })).toBeVisible();
  // With the list open, Enter picks the app instead of sending. "today" is typed without a leading
  // space, so the space in the expected text comes from the mention.
  await page.keyboard.press('Enter');
  await page.keyboard.type('today');
  await expect(inputOf(page).getByLabel('Notion')).toBeVisible();
  // Select all, cut and paste: the mention has to come through the clipboard with its text intact.
  for (const key of ['a', 'x', 'v']) await page.keyboard.press(`ControlOrMeta+${key}`);
  await expect(inputOf(page)).toHaveText('Ask @Notion today');
  await page.keyboard.press('Enter');
  // Any turn may match, because connecting an app can start a turn of its own ahead of this one.
  await expect.poll(() => model.turns.some(({ raw }) => raw.includes('Ask @Notion today'))).toBe(true);
  await notion.close();
});

test('during a turn messages queue, can be deleted or steered in, and Escape twice or a press on Stop ends it, which sends nothing', async ({
  chat,
  model,
}) => {
  // Each array is one reply. The stall after the text keeps the turn open, so that later messages
  // have to queue.
  model.script([text('Working'), stall()], [text('Steered'), stall()], [text('Third'), stall()]);
  await send(chat, 'Start');
  await expect(chat.getByText('Working', { exact: true })).toBeVisible();
  // The file is dropped first and so belongs to "Unwanted", the next message sent. Undo has to
  // bring back both.
  await drop(chat, 'rows.csv', [...Buffer.from('a;b')]);
  await send(chat, 'Unwanted');
  await send(chat, 'Urgent: #12');
  await expect(chat.getByRole('button', { name: 'Steer' })).toHaveCount(2);
  // The second click of the pair must not delete "Urgent: #12", which moves up when the first
  // message goes. One Steer button has to remain.
  await chat.getByRole('button', { name: 'Delete', exact: true }).first().dblclick();
  await expect(chat.getByText('Unwanted')).toBeHidden();
  await expect(chat.getByRole('button', { name: 'Steer' })).toHaveCount(1);
  await chat.getByRole('button', { name: 'Undo' }).click();
  await expect(inputOf(chat)).toHaveText('Unwanted');
  await expect(chat.getByTitle('rows.csv', { exact: true })).toBeVisible();
  await inputOf(chat).fill('');
  await chat.getByRole('button', { name: 'Steer' }).click();
  await expect(chat.getByText('Steered', { exact: true })).toBeVisible();
  expect(model.turns[1]?.raw).toContain('Urgent: #12');

  // The first Escape only asks for a second one; the turn ends with the next.
  await inputOf(chat).press('Escape');
  await expect(chat.getByText('again to interrupt')).toBeVisible();
  await chat.keyboard.press('Escape');
  const stop = chat.getByRole('button', { name: 'Stop', exact: true });
  await expect(stop).toBeHidden();

  await inputOf(chat).fill('Go on');
  // The turn has to survive the second click: "Third" arrives, and Stop is still there to be
  // measured below.
  await chat.getByRole('button', { name: 'Send message' }).dblclick({ delay: 60 });
  await expect(chat.getByText('Third', { exact: true })).toBeVisible();
  await inputOf(chat).fill('Half a');
  // Nothing takes the place of Stop, where a late press would meet it.
  const { x, y } = (await stop.boundingBox())!;
  for (const _ of ['in time', 'too late']) {
    await chat.mouse.click(x + 5, y + 5);
    await expect(stop).toBeHidden();
  }
  await expect(inputOf(chat)).toHaveText('Half a');
});

test('a question is answered by keyboard, and a held write is denied, then allowed', async ({
  chat,
  model,
  driver,
}) => {
  // The engine holds a call only where a rule of its own says to ask.
  const engineDir = join(driver.configDir, 'sdk-config');
  mkdirSync(engineDir, { recursive: true });
  writeFileSync(join(engineDir, 'settings.json'), JSON.stringify({ permissions: { ask: ['Write'] } }));
  const options = ['Red', 'Blue'].map((label) => ({ label, description: `Paint it ${label}` }));
  const write = (content: string) =>
    toolUse('Write', { file_path: join(driver.home, 'colour.txt'), content });
  // The first reply is long enough to fill the view before it asks; the second holds two writes at
  // once, so that two permission requests are waiting together.
  model.script(
    [
      text('A line.\n\n'.repeat(40)),
      toolUse('AskUserQuestion', {
        questions: [{ question: 'Which colour?', header: 'Colour', multiSelect: false, options }],
      }),
    ],
    [write('red'), write('blue')],
  );
  await send(chat, 'Ask me');
  const question = chat.getByRole('group', { name: 'Question wizard' });
  await expect(question.getByRole('button', { name: /^Red/ })).toBeFocused();
  await audit(chat, 'a question', 'main');
  // The digit of the last row opens the field for the user's own words.
  await chat.keyboard.type('31500');
  // The HTML version wins over the plain one: its struck-through price becomes "~~€900~~" in the
  // field.
  await paste(chat, ' €900 €', ' <s>€900</s> €');
  await expect(question.getByRole('textbox')).toHaveValue('1500 ~~€900~~ €');
  // ArrowUp leads from the own words back to "Blue", and Enter answers with it, which the first
  // tool result below confirms.
  await chat.keyboard.press('ArrowUp');
  await chat.keyboard.press('Enter');
  await chat.getByRole('button', { name: 'Deny' }).waitFor();
  await audit(chat, 'a permission request', 'main');
  // A second one would end the turn.
  await chat.keyboard.press('Escape');
  await expect(chat.getByText('again to interrupt')).toBeVisible();
  const denied = chat.getByRole('button', { name: 'Deny' });
  // The second request takes the first one's place, and a double click must not answer it unread.
  await denied.dblclick({ delay: 60 });
  await chat.getByRole('button', { name: /^2 Write/ }).waitFor();
  await pressUntilGone(chat.getByRole('button', { name: 'Allow', exact: true }));
  // The chat is still followed after the forms have come and gone.
  await expect(chat.getByText('Done.')).toBeInViewport();

  // The request at index 0 asks. The one at index 1 returns the answer to the question, and the
  // one at index 2 returns both writes, in the order of their calls.
  expect(model.turns.slice(1, 3).flatMap(lastToolResults)).toEqual([
    expect.stringContaining('Blue'),
    expect.stringMatching(/denied/i),
    expect.stringContaining('created'),
  ]);
  expect(readFileSync(join(driver.home, 'colour.txt'), 'utf8')).toBe('blue');
});

test('a sentence that a question interrupts is finished and sent, and the question waits for a press', async ({
  chat,
  model,
}) => {
  const isWriting = Promise.withResolvers<void>();
  const options = ['Monday', 'Tuesday'].map((label) => ({ label, description: label }));
  const questions = [{ question: 'Which day?', header: 'Day', multiSelect: false, options }];
  // Requests without tools pass through untouched. The first one with tools waits for the test and
  // then removes the interceptor, so the question is asked only once.
  const release = model.intercept(async ({ body }) => {
    if (!body.tools?.length) return undefined;
    await isWriting.promise;
    release();
    return toolUse('AskUserQuestion', { questions });
  });
  await send(chat, 'Plan the trip');
  await chat.getByRole('button', { name: 'Stop', exact: true }).waitFor();
  await chat.keyboard.type('And buy');
  // The question is let go only now, with "And buy" already in the field, so it arrives in the
  // middle of a sentence.
  isWriting.resolve();
  await chat.getByRole('button', { name: 'Needs input Which day?' }).waitFor();
  await audit(chat, 'a question above a begun message', 'main');
  // A digit and Enter would both act on a question that had the focus. Here they still have to
  // belong to the message.
  await chat.keyboard.type(' 2 tickets');
  await chat.keyboard.press('Enter');
  await expect(inputOf(chat)).toHaveText('');
  // A long text leaves room for all that stands above it, such as a queued message that the user has opened.
  await inputOf(chat).fill('Pack socks. '.repeat(300));
  await chat.keyboard.press('Enter');
  await chat.setViewportSize(SMALLEST_WINDOW);
  const queued = chat.getByRole('button', { name: /^Pack socks/ });
  await queued.click();
  // Dragging across the opened message selects its text, and letting go must not count as a click
  // that closes it again.
  await queued.hover({ position: { x: 5, y: 8 } });
  await chat.mouse.down();
  await queued.hover({ position: { x: 120, y: 8 } });
  await chat.mouse.up();
  expect(await chat.evaluate(() => String(getSelection()))).toContain('socks');
  await expect(queued).toHaveAttribute('aria-expanded', 'true');
  await drop(chat, 'list.txt', [65]);
  await inputOf(chat).fill('Pack\n'.repeat(40));
  const remove = chat.getByRole('button', { name: 'Remove list.txt' });
  await expect(remove).toBeInViewport({ ratio: 1 });
  await expect(chat.getByRole('button', { name: 'Stop', exact: true })).toBeInViewport({ ratio: 1 });
  await remove.click();
  await inputOf(chat).fill('');
  await chat.keyboard.type('and milk');
  // Shift+Tab moves from the field to the waiting question, and Enter opens it; until then the
  // question leaves the keyboard to the message.
  await chat.keyboard.press('Shift+Tab');
  await chat.keyboard.press('Enter');
  const question = chat.getByRole('group', { name: 'Question wizard' });
  await expect(question.getByRole('button', { name: /^Monday/ })).toBeFocused();
  await chat.keyboard.press('ArrowDown');
  await pressUntilGone(question.getByRole('button', { name: 'Submit answers' }));
  await expect(inputOf(chat)).toHaveText(/^and milk$/i);
  await expect.poll(() => model.turns.some(({ raw }) => raw.includes('And buy 2 tickets'))).toBe(true);
  expect(model.turns.flatMap(lastToolResults)).toContainEqual(
    expect.stringContaining('"Which day?"="Tuesday"'),
  );
});

test('what is dictated comes in at the caret, goes with its message, and outlives the window', async ({
  driver,
  model,
}) => {
  let isDown = true;
  let written = Promise.resolve();
  // Both variables are read for each request, so the test steers the service while it runs:
  // `written` holds back the reply, and `isDown` decides whether it is a 503.
  const speech = await startLoopbackServer(async (_request, response) => {
    await written;
    if (isDown) response.statusCode = 503;
    response.end('{"text":"the bank"}');
  });
  mkdirSync(join(driver.configDir, 'backend'), { recursive: true });
  writeFileSync(
    join(driver.configDir, 'backend', 'settings.json'),
    JSON.stringify({ upstreams: { speech: { url: speech.url } } }),
  );
  const { app, page } = await signIn(driver.launch(), model.url);
  await page.getByRole('button', { name: 'New Session' }).first().click();
  await page.getByText('Work in Folder').waitFor();
  await inputOf(page).click();
  await page.keyboard.type('Call.');
  // The caret now stands before the full stop, which is how "the bank" comes to be inserted as
  // "Call the bank." with the space added.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.down('Control');
  // Holding the keys records until they are released. The wait for the timer makes sure that at
  // least a second was recorded.
  await page.keyboard.down('m');
  await expect(page.getByRole('timer')).toHaveText(/^0:0[1-9]$/);
  await page.keyboard.up('m');
  await page.keyboard.up('Control');
  await page.getByText('What you said is kept').waitFor();
  isDown = false;
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(inputOf(page)).toHaveText('Call the bank.');

  // Starts a recording and leaves it running. How it ends is up to the caller: the same shortcut
  // again, Enter, closing the window or quitting.
  async function dictate(): Promise<void> {
    await page.keyboard.press('Control+m');
    await expect(page.getByRole('timer')).toHaveText(/^0:0[1-9]$/);
  }
  await page.keyboard.press('End');
  await dictate();
  await page.keyboard.press('Enter');
  await expect.poll(() => model.turns.some(({ raw }) => raw.includes('Call the bank. the bank'))).toBe(true);
  await turnEnded(page);

  const search = Promise.withResolvers<void>();
  written = search.promise;
  await dictate();
  await page.keyboard.press('Control+m');
  await page.keyboard.press('ControlOrMeta+f');
  await page.keyboard.type('inv');
  // The transcript arrives while the focus is in the search field. It has to go to the composer,
  // and the search has to go on from "inv" to "invoice".
  search.resolve();
  await expect(inputOf(page)).toHaveText('the bank');
  await page.keyboard.type('oice');
  await expect(page.getByLabel('Find in page')).toHaveValue('invoice');
  await page.keyboard.press('Escape');
  await inputOf(page).clear();

  const { promise, resolve } = Promise.withResolvers<void>();
  written = promise;
  await dictate();
  // Enter asks for sending while the transcript is still held back. As the user moves to another
  // chat meanwhile, the words stay in the first chat as a draft instead of being sent.
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'New Session' }).first().click();
  await page.getByText('Message not sent yet').waitFor();
  resolve();
  await page.getByRole('option').nth(1).click();
  await expect(inputOf(page)).toHaveText('the bank');
  await inputOf(page).clear();

  isDown = true;
  await dictate();
  // The window is closed during the recording, yet the same page can still be used, and what was
  // said is kept for a retry although the service is down.
  await app.inMain(({ host }) => host.windows.getAll()[0]?.close());
  await page.getByText('What you said is kept').waitFor();
  isDown = false;
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(inputOf(page)).toHaveText('the bank');
  await inputOf(page).clear();

  // Longer than a page that hangs keeps its window.
  written = new Promise((resolve) => setTimeout(resolve, 11_000));
  await dictate();
  // The transcript is still outstanding at this point, so the next launch can show it only if it
  // was kept across the quit.
  await app.quit();
  await expect(inputOf(await driver.launch().window())).toHaveText('the bank');
  await speech.close();
});
