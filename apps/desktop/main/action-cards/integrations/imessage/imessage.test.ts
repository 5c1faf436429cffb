/*
 * Takes iMessage cards from draft to send on a fake Mac, where an in-memory SQLite database plays
 * the one Messages keeps and a fake command runner answers both the queries and the AppleScript. A
 * script takes effect by inserting a row, which the executor then finds by polling. The tests
 * choose what Messages does, send a card and check the outcome and the scripts that ran. The last
 * one skips the cards and reads a group conversation directly.
 */
import { DatabaseSync } from 'node:sqlite';
import { mayHaveGoneOut } from '@ostral/action-cards-core/send-error';
import { createChatDbQuery } from '@ostral/shared/imessage/chat-db';
import type { CommandRunner } from '@ostral/shared/process/command-runner';
import { expect, test } from 'vitest';
import { startActionCards } from '../../action-cards.fixture';
import { makeIMessageContextFetcher } from './imessage-context';
import { createIMessageLocalExecutor } from './local-executor';

/**
 * Holds both characters that an AppleScript string must escape. A single quote must stay out,
 * because the text is also spliced into the SQL below.
 */
const BODY = 'Say "hi" \\ now';

/** A Mac whose Messages holds an earlier copy of the text, and answers a script by running `onScript`. */
function fakeMac(onScript: { sql?: string; stderr?: string } = {}) {
  const db = new DatabaseSync(':memory:');
  // The column defaults describe a finished text with BODY to the first handle. Row 1 is such a
  // copy and row 2 is from a group member, so a text that a script stores becomes row 3 and can be
  // told from the old copy.
  db.exec(`
    CREATE TABLE handle (id); CREATE TABLE chat (guid, display_name);
    CREATE TABLE chat_handle_join (chat_id, handle_id); CREATE TABLE chat_message_join (chat_id, message_id);
    CREATE TABLE message (guid DEFAULT 'g', text DEFAULT '${BODY}', attributedBody, handle_id DEFAULT 1, is_from_me DEFAULT 1,
      is_sent DEFAULT 1, is_finished DEFAULT 1, error DEFAULT 0, service, date DEFAULT 0, associated_message_type DEFAULT 0);
    INSERT INTO handle VALUES ('+15550100123'), ('ben@example.com'), ('+15550100999');
    INSERT INTO chat VALUES ('any;+;group', '');
    INSERT INTO chat_handle_join VALUES (1, 1), (1, 2), (1, 3);
    INSERT INTO message DEFAULT VALUES;
    INSERT INTO message (text, is_from_me, handle_id) VALUES ('Lunch?', 0, 2);
    INSERT INTO chat_message_join VALUES (1, 2);`);
  const scripts: unknown[] = [];
  const run: CommandRunner = async (command, args) => {
    const { sql = '', stderr = '' } = onScript;
    // A query arrives as the last argument of sqlite3. Any other command is taken for osascript,
    // whose script is the second argument, after -e.
    if (command.endsWith('sqlite3'))
      return {
        stdout: JSON.stringify(db.prepare(args.at(-1) ?? '').all()),
        stderr: '',
        exitCode: 0,
        timedOut: false,
      };
    scripts.push(args[1]);
    db.exec(sql);
    return { stdout: '', stderr, exitCode: stderr ? 1 : 0, timedOut: false };
  };
  return { run, scripts };
}

/** With iMessage connected. */
async function startCards(platform: NodeJS.Platform, run: CommandRunner) {
  // Waiting resolves at once, so a send that polls 11 or 28 times costs no real seconds.
  const cards = await startActionCards({
    localExec: createIMessageLocalExecutor({ platform, run, wait: async () => {} }),
  });
  await cards.connect('imessage');
  return { ...cards, draftText: () => cards.draft('imessage_send', { to: '(555) 010-0123', message: BODY }) };
}

async function sendOn(platform: NodeJS.Platform, run: CommandRunner, edits = {}) {
  const cards = await startCards(platform, run);
  const card = await cards.draftText();
  return cards.run(card, { action: 'send', params: { ...card.params, ...edits } });
}

/**
 * The value goes into the SQL unquoted, so it has to be a number. Columns that aren't named keep
 * the defaults of a delivered text.
 */
const stores = (column: string, value: unknown) => ({
  sql: `INSERT INTO message (${column}) VALUES (${value})`,
});
const fails = (sendError: object) => ({ outcome: 'failed', sendError });

// With no new row, an unfinished one or one for another handle, the polls run out and the outcome
// stays unknown. The old copy in row 1 must not count. Error 22 has a class of its own, while 43
// is reported with its number.
test.each([
  [stores('is_sent', 1), { outcome: 'executed' }],
  [{}, fails({ class: 'outcome_unknown' })],
  [stores('is_finished', 0), fails({ class: 'outcome_unknown' })],
  [stores('handle_id', 3), fails({ class: 'outcome_unknown' })],
  [stores('error', 22), fails({ class: 'not_delivered' })],
  [stores('error', 43), fails({ message: "iMessage couldn't deliver this (Messages error 43)." })],
  [
    { stderr: 'execution error (-1743)' },
    fails({ message: expect.stringContaining('Automation permission') }),
  ],
])('when Messages does %j', async (behaviour, data) => {
  const { run, scripts } = fakeMac(behaviour);
  expect(await sendOn('darwin', run)).toMatchObject({ data });
  expect(scripts).toHaveLength(1);
});

test('a text goes through the SMS service with its body quoted, and nothing runs off a Mac', async () => {
  const { run, scripts } = fakeMac();
  await sendOn('darwin', run, { sendAs: 'sms' });
  // The executor gives up on the platform before it runs anything, so the list below still holds
  // just the script of the first send.
  expect(await sendOn('linux', run)).toMatchObject({
    data: fails({ message: 'iMessage send requires macOS.' }),
  });
  expect(scripts).toEqual([
    'tell application "Messages"\n    send "Say \\"hi\\" \\\\ now" to buddy "(555) 010-0123" of (1st service whose service type = SMS)\nend tell',
  ]);
});

test('what Messages did with a text is unconfirmed without Full Disk Access, and the card says why', async () => {
  const { run } = fakeMac(stores('is_sent', 1));
  // Only the database is refused. The script still runs, which is why the text may have left
  // although nobody can confirm it.
  const refused = { stdout: '', stderr: 'Error: unable to open database', exitCode: 1, timedOut: false };
  const answer = await sendOn('darwin', async (command, ...rest) =>
    command.endsWith('sqlite3') ? refused : run(command, ...rest),
  );
  expect(answer).toMatchObject({
    data: fails({ message: expect.stringContaining('Full Disk Access') }),
  });
  expect(mayHaveGoneOut(Object(answer).data.sendError)).toBe(true);
});

test('a draft waits while iMessage is disconnected, and can be sent once it is back', async () => {
  const { run, scripts } = fakeMac(stores('is_sent', 1));
  const { backend, draftText, reread, run: command } = await startCards('darwin', run);
  const card = await draftText();
  const send = () => command(card, { action: 'send', params: card.params });

  // Disconnecting after the draft makes the send fail before any script runs, and the card keeps
  // its message for a later attempt.
  await backend.send('POST', '/api/v1/disconnect', { workspaceId: backend.workspaceId, slug: 'imessage' });
  expect(await send()).toMatchObject({ data: fails({ class: 'auth_revoked' }) });
  expect(scripts).toEqual([]);
  expect(await reread(card)).toMatchObject({ params: { message: BODY } });
  await expect(draftText()).rejects.toThrow('no_accounts_connected');

  backend.addAccount('imessage');
  expect(await send()).toMatchObject({ data: { outcome: 'executed' } });
});

test('a group is named by the members on whom the contacts agree', async () => {
  const contact = (canonicalName: string, phone: string, email = '') => ({
    canonicalName,
    mention: '',
    phone,
    email,
  });
  // Ana's two entries differ only in case and number format, so they agree. Cy and Di share one
  // number and disagree, so that member stays unnamed and is counted as "+1 other".
  const contacts = [
    contact('Ana', '020 7946 0000, (555) 010-0123'),
    contact('ana', '+15550100123'),
    contact('Ben', '', ' BEN@example.com'),
    contact('Cy', '+15550100999'),
    contact('Di', '+15550100999'),
  ];
  const query = createChatDbQuery('darwin', fakeMac().run);
  // The id asked for begins with "iMessage" while the stored guid begins with "any", and the chat
  // must be found all the same.
  expect(
    await makeIMessageContextFetcher('iMessage;+;group', { event() {} }, () => contacts, query)(),
  ).toMatchObject({
    conversationLabel: 'Ana, Ben +1 other',
    messages: [{ senderName: 'Ben', body: 'Lunch?' }],
  });
});
