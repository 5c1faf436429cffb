/*
 * Runs a session manager against a scripted model and checks what becomes of messages that wait,
 * are promoted, deleted, stopped or held back. A typical test scripts the replies, keeps the first
 * turn open with a gate or an endless stall, sends more messages meanwhile, and then lets the turn
 * go or cuts it short. `app.settled(n)` waits on a count of outcomes that runs on through the
 * whole test, restarts included, so each number includes the turns before it. Results are read
 * from three places: the transcript rows, the session's queue and the raw request that the model
 * last received. After a restart a test fetches the session anew, since the object from before
 * belongs to the manager that has ended.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import { ENDED_MID_TURN } from '@ostral/shared/agent/errors/stream-failure';
import { readFileAttachment } from '@ostral/shared/attachments/read-file-attachment';
import { getAllDraftFiles, readDraftFile } from '@ostral/shared/config/draft-files';
import { getSessionDraft, setSessionDraft } from '@ostral/shared/config/drafts';
import { readSidecarInFolder } from '@ostral/shared/sessions/sidecar';
import { skillText, writeFiles } from '@ostral/shared/workspaces/workspace.fixture';
import { watchEngines } from '@ostral/testkit/engines';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { apiError, inRaw, stall, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { storeAttachmentToDisk } from '../../attachments/store-attachment';
import { updateWorkingDirectory } from '../metadata/session-settings';
import { readStoredTranscript } from '../read-stored-transcript';
import type { SessionInstance } from '../session-instance';
import { connectedApps, eventually, startSessionManager, transcriptOf } from '../session-manager.fixture';

const SONNET = { model: 'claude-sonnet-4-6' };

/**
 * Makes a plain red picture and stores it among the session's attachments, as has to happen before
 * a message can carry it. The width matters where a test needs a picture big enough to be treated
 * differently from a small one.
 */
async function storeImage({ id, workspace }: SessionInstance, format: 'png' | 'tiff' = 'png', width = 8) {
  const bytes = await sharp({ create: { width, height: 8, channels: 3, background: 'red' } })
    .toFormat(format)
    .toBuffer();
  return storeAttachmentToDisk(createMemoryHost().app, workspace.rootPath, id, {
    type: 'image',
    name: `red.${format}`,
    mimeType: `image/${format}`,
    size: bytes.length,
    base64: bytes.toString('base64'),
  });
}

/**
 * Shows the order of the queue by text alone. Held messages are listed like the others, so a test
 * that cares about the difference has to look at `isHeld` itself.
 */
const queueOf = (session: { pendingInputs: { content: string }[] }) =>
  session.pendingInputs.map(({ content }) => content);

test('messages sent together queue behind the first and drain in order', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const gate = Promise.withResolvers<void>();
  // The first reply stalls until the gate opens, which keeps the session busy while the other
  // messages arrive. The replies are used up in the order of the turns, not matched to a message.
  app.model.script([stall(gate.promise), text('1')], '2', '3');
  // No send is awaited before the next one starts. The array is built from top to bottom, and an
  // `await` inside an argument finishes before its call is made, so "one" is on its way first and
  // the queue order is fixed.
  await Promise.all([
    app.manager.sendMessage(session.id, 'one', undefined, [await storeImage(session)]),
    app.manager.sendMessage(session.id, 'two', undefined, undefined, { priority: 'later' }),
    app.manager.sendMessage(session.id, 'dropped', undefined, [await storeImage(session)]),
    app.manager.sendMessage(session.id, 'three'),
  ]);
  // "two" was sent as "later" and still stands ahead of two messages with the default "next": the
  // queue goes by arrival, not by priority.
  expect(queueOf(session)).toEqual(['two', 'dropped', 'three']);
  const [, dropped] = session.pendingInputs;
  // The promise is kept for later on purpose. The deletion takes the message out before its first
  // `await`, so the queue is already shorter on the next line, while the files are still being
  // copied.
  const undo = app.manager.pendingInputDelete(session.id, dropped!.id);
  expect(queueOf(session)).toEqual(['two', 'three']);
  const [file] = (await undo)!;
  expect(file).toMatchObject({ name: 'red.png', type: 'image' });
  // What comes back is a copy among the draft files. It has to be complete, as the stored original
  // is deleted once the copying has ended.
  expect((await readDraftFile(file!.keptAs)).length).toBe(dropped!.storedAttachments![0]!.size);
  // The id is no longer in the queue, so a second deletion answers null instead of an empty list,
  // which would mean a message without files.
  expect(await app.manager.pendingInputDelete(session.id, dropped!.id)).toBeNull();
  gate.resolve();

  // Three turns for four messages: "one", "two" and "three". The deleted one takes no turn.
  await app.settled(3);
  expect(transcriptOf(session)).toEqual([
    'user: one',
    'assistant: 1',
    'user: two',
    'assistant: 2',
    'user: three',
    'assistant: 3',
  ]);
  expect(session.entries[0]).toMatchObject({ ostral: { attachments: [{ name: 'red.png' }] } });
  // Two pictures were stored, and the one left belongs to "one". That of the deleted message went
  // with it.
  expect(readdirSync(join(app.manager.getSessionPath(session.id)!, 'attachments'))).toHaveLength(1);
});

test('a queued message is on disk at once; one that fails before its turn stays, and the next is sent', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const gate = Promise.withResolvers<void>();
  app.model.script([stall(gate.promise), text('1')], '2', '3');
  await app.manager.sendMessage(session.id, 'one');
  await app.manager.sendMessage(session.id, 'two');
  await app.manager.sendMessage(session.id, 'three');
  // Read straight from disk, with no flush in the test: a send that ends in the queue resolves
  // after its own flush. The turn of "one" is still open here, so nothing has been taken out yet.
  const stored = readSidecarInFolder(app.manager.getSessionPath(session.id)!)?.pendingInputs;
  expect(stored?.flatMap(({ content }) => content)).toMatchObject([{ text: 'two' }, { text: 'three' }]);

  // Set up while "one" is already running, so that the single failure hits "two" when its turn
  // comes.
  vi.spyOn(app.manager.context.store, 'ensureMessagesLoaded').mockRejectedValueOnce(new Error('Disk gone'));
  gate.resolve();
  // Four outcomes for three messages: "one", the failed try of "two", "three", and "two" again. As
  // "two" is still queued at index 0 after the failure, the search goes on from index 1 and finds
  // "three". The end of that turn starts again at index 0 and finds "two".
  await app.settled(4);
  expect(transcriptOf(session).filter((row) => !row.startsWith('assistant'))).toEqual([
    'user: one',
    'ostral_error: Disk gone',
    'user: three',
    'user: two',
  ]);
});

test('a message that has waited goes with its files as they were attached, and says which have changed since', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const [letter = '', statement = ''] = ['Letter.txt', 'statement.csv'].map((name) => join(homedir(), name));
  // The wait after reading lets the clock of the file system move on, so that a later write to the
  // same path gets a different date and can be told from the attached version.
  const attach = async (path: string, content: string) => {
    writeFileSync(path, content);
    const file = (await readFileAttachment(path))!;
    await fileClockPasses();
    return storeAttachmentToDisk(createMemoryHost().app, session.workspace.rootPath, session.id, file);
  };
  const gate = Promise.withResolvers<void>();
  app.model.script([stall(gate.promise), text('1')]);
  await app.manager.sendMessage(session.id, 'one');
  // The calls to `attach` run one after the other. The statement is therefore stored with
  // "October" before the same path is overwritten with "November", and the message carries two
  // versions of one file.
  await app.manager.sendMessage(session.id, 'Mail it, and add these up', undefined, [
    await attach(letter, 'Dear'),
    await attach(statement, 'October'),
    await attach(statement, 'November'),
  ]);
  // Changed while the message waits, after its copy was stored. The agent has to get the old text
  // and be told that the original has moved on.
  writeFileSync(letter, 'Dear Ada');
  gate.resolve();

  await app.settled(2);
  const sent = session.entries.flatMap((entry) =>
    entry.type === 'user' ? (entry.ostral?.attachments ?? []) : [],
  );
  expect(sent.map(({ storedPath }) => readFileSync(storedPath, 'utf8'))).toEqual([
    'Dear',
    'October',
    'November',
  ]);
  // This is the body of the request as JSON text, so a line break inside a message shows up as a
  // backslash and an "n". The pattern for the two dated notes below relies on that.
  const told = app.model.turns.at(-1)!.raw;
  for (const { ref } of sent) expect(told).toContain(ref);
  expect(told).toMatch(/changed these files after they were attached[^.]*Letter\.txt/);
  // The October copy also differs from what is on disk, but the newer version is attached to the
  // same message. It is explained by a dated note on each copy, not by the list of changed files.
  expect(told).not.toMatch(/changed these files after they were attached[^:]*:[^:]*statement\.csv/);
  expect(told.match(/statement\.csv\]\\n\[Note: the copy is of the version dated /g)).toHaveLength(2);
});

test('the agent hears that a picture was made smaller for it, and which files have changed, or gone, since they were exchanged', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const [orders, photo, stock, scan] = ['Orders.csv', 'Mug.png', 'Stock.csv', 'Receipts.tif'].map((name) =>
    join(homedir(), name),
  );
  for (const path of [orders!, stock!]) writeFileSync(path, 'Mugs;2');
  // At 2000 pixels the photo is wide enough to be reduced for the model. The scan joins it to
  // itself as two pages, of which the agent is shown the first and told so.
  await sharp({ create: { width: 2000, height: 9, channels: 3, background: 'red' } }).toFile(photo!);
  await sharp([photo!, photo!], { join: { animated: true } }).toFile(scan!);
  const attach = async (path = '') =>
    storeAttachmentToDisk(createMemoryHost().app, session.workspace.rootPath, session.id, {
      ...(await readFileAttachment(path))!,
      path,
    });
  // Sends one message, waits for one outcome more than there have been, and returns the messages
  // of the latest request. These hold the conversation so far, so a note from an earlier turn is
  // found in them again.
  const hears = async (message: string, ...paths: (string | undefined)[]) => {
    await app.manager.sendMessage(session.id, message, undefined, await Promise.all(paths.map(attach)));
    await app.settled(app.outcomes.length + 1);
    return JSON.stringify(app.model.turns.at(-1)?.body.messages);
  };
  const people = join(session.workspace.rootPath, 'crm', 'people.csv');
  // Two more files enter the chat through tools, not as attachments: one that the agent presents
  // and one that it writes to the CRM. Changes to these have to be noticed just like changes to
  // what the user attached.
  app.model.script(
    toolUse('mcp__session__present_work_result', { filePath: stock }),
    toolUse('mcp__session__save_to_crm', {
      collection: 'People',
      rows: [{ name: 'Bo' }, { name: 'Cy' }],
      names: ['name'],
    }),
  );
  const first = await hears('Count these', orders, photo, scan);
  expect(first).toMatch(/Mug\.png\].*\[Note: this is a reduced version/);
  expect(first).toMatch(/Receipts\.tif\].*\[Note: this is page 1 of 2, /);
  expect(first).not.toContain('changed these files');

  await fileClockPasses();
  // The new text is exactly as long as the old one, six bytes, so the size alone would not give
  // the change away.
  for (const path of [orders!, stock!]) writeFileSync(path, 'Mugs;3');
  writeFileSync(people, 'name\nBo');
  // The comparison has to work from what was stored with the session, since nothing held in memory
  // survives this.
  await app.restart();
  const change = /changed these files after they were attached, .*?Read them again/g;
  const [changes] = (await hears('Write the labels')).match(change) ?? [];
  for (const name of ['people', 'Stock', 'Orders'])
    expect(changes).toMatch(new RegExp(`${name}\\.csv\\S* \\(now dated `));
  await fileClockPasses();
  // The one match is the note from the turn before, still part of the conversation. A second would
  // mean that known changes were reported again, or that the newly attached version was taken for
  // a change.
  expect((await hears('Here it is again', orders)).match(change)).toHaveLength(1);
  // As when last month's list is copied over this one.
  writeFileSync(orders!, 'Mugs;1');
  // Sets the file's time back to 1970. A file counts as changed when its date differs, also when
  // it is older than the one the agent saw, so a test for "newer than" would miss this case.
  utimesSync(orders!, 0, 0);
  await app.restart();
  expect((await hears('And the old prices')).match(change)?.at(-1)).toContain('Orders.csv');

  const gone = /no longer where they were: [^.]*Stock\.csv/g;
  await fileClockPasses();
  rmSync(stock!);
  expect((await hears('Sort the stock by size')).match(gone)).toHaveLength(1);
  // Still one match, which is the note of the previous turn: a missing file is reported once, not
  // with every message.
  expect((await hears('Thanks')).match(gone)).toHaveLength(1);
});

test('a message is sent also after the last queued one was deleted just as its turn came', async () => {
  const onSessionStopped = vi.fn();
  const app = await startSessionManager({ power: { onSessionStarted() {}, onSessionStopped } });
  const session = await app.create(SONNET);
  const gate = Promise.withResolvers<void>();
  app.model.script([stall(gate.promise), text('1')]);
  await app.manager.sendMessage(session.id, 'one');
  await app.manager.sendMessage(session.id, 'dropped');
  // Deletes the message from within the callback for the end of the session's work, between the
  // end of the turn and the moment the queue picks its next message. The pick then finds nothing
  // and must set `isQueueMoving` back to false. Left at true, it would make the session look as if
  // a message were still on its way.
  onSessionStopped.mockImplementationOnce(() =>
    app.manager.pendingInputDelete(session.id, session.pendingInputs[0]!.id),
  );
  gate.resolve();
  await app.settled(1);
  await app.turn(session, 'two');
  expect(queueOf(session)).toEqual([]);
});

test('the agent hears when a message was written that another has overtaken', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // The second part stalls with no promise to release it, so this turn ends only when the promoted
  // message cuts it short.
  app.model.script([text('Looking'), stall()], 'Noted.', 'Noted.');
  for (const message of ['Invite them', 'It is on the 16th', 'No, on the 23rd'])
    await app.manager.sendMessage(session.id, message);
  const [first, second] = session.pendingInputs;
  // The dates are written to the queue's own objects, which are the ones sent later. Noon UTC is
  // the same calendar day in time zones from UTC-12 to UTC+11, so the weekdays expected below hold
  // on machines in nearly all places.
  first!.queuedAt = Date.UTC(2026, 0, 5, 12);
  second!.queuedAt = Date.UTC(2026, 0, 6, 12);
  // Promoting acts on a running turn only if there is one with an agent. Without this wait the
  // message might just be moved to the front of the queue.
  await eventually(() => expect(session.streamingText).toBe('Looking'));
  app.manager.pendingInputPromoteNow(session.id, second!.id);
  // The turn that was cut short and the promoted message count as one outcome together. The
  // overtaken message gives the second.
  await app.settled(2);

  const told = app.model.turns.at(-1)!.raw;
  const parts = [
    'Invite them',
    'Tuesday, January 6',
    'No, on the 23rd',
    'Monday, January 5',
    'It is on the 16th',
  ];
  // The positions have to rise in the order of `parts`: the promoted message with its date comes
  // before the one it overtook. The last occurrence of each part is taken, in case a text appears
  // more than once.
  const places = parts.map((part) => told.lastIndexOf(part));
  expect(places).toEqual(places.toSorted((a, b) => a - b));
  // Three pieces mean that the phrase occurs twice, once for each message that waited.
  expect(told.split('has waited until now')).toHaveLength(3);
});

test('a message that waits is meant for the folder in which the chat worked when it was written', async () => {
  const app = await startSessionManager();
  const [autumn, next] = [tempDir(), tempDir()];
  const session = await app.create({ ...SONNET, workingDirectory: autumn });
  const gate = Promise.withResolvers<void>();
  app.model.script([stall(gate.promise), text('1')]);
  for (const message of ['Grade', 'Tidy up the folder']) await app.manager.sendMessage(session.id, message);
  // The folder changes between two queued messages. The one before it keeps the old folder, which
  // was recorded when it was queued, and the one after it records the new folder.
  updateWorkingDirectory(app.manager.context, session.id, next);
  await app.manager.sendMessage(session.id, 'Now these');
  gate.resolve();
  await app.settled(3);
  const [, tidying, latest] = app.model.turns.map(({ raw }) => raw.split('This chat worked in the folder '));
  expect(tidying?.[1]).toContain(inRaw(inRaw(autumn)));
  // Two pieces mean that the sentence occurs once, which is the remark on the earlier message. The
  // last message was written for the current folder and adds none.
  expect(latest).toHaveLength(2);
});

test('a stop during a long command leaves one notice and the queue, also over a restart', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // The command does not end by itself, so the stop is what ends the turn.
  app.model.script(toolUse('Bash', { command: 'tail -f /dev/null' }));
  await app.manager.sendMessage(session.id, 'Wait');
  await app.manager.sendMessage(session.id, 'Then this', undefined, [await storeImage(session)]);
  await eventually(() => expect(transcriptOf(session)).toContain('tool_use: Bash'));
  // Two stops at the same time, as from a double click. The second must not add another notice or
  // another outcome.
  await Promise.all([app.manager.cancelProcessing(session.id), app.manager.cancelProcessing(session.id)]);

  expect(transcriptOf(session)).toEqual([
    'user: Wait',
    'tool_use: Bash',
    'ostral_notice: Response interrupted',
  ]);
  expect(app.outcomes).toMatchObject([{ reason: 'interrupted', interruptedBy: 'user_stop' }]);
  // The engine writes its last rows as it exits.
  await eventually(async () =>
    expect(transcriptOf(await readStoredTranscript(app.manager.context.store, session))).toContain(
      'tool_result',
    ),
  );
  await app.restart();
  const restored = (await app.manager.getSession(session.id))!;
  expect(transcriptOf(restored)).toEqual(
    expect.arrayContaining(['user: Wait', 'ostral_notice: Response interrupted']),
  );
  expect(restored.runtime.pendingInputs).toMatchObject([
    { content: 'Then this', storedAttachments: [{ name: 'red.png' }] },
  ]);

  // The stop has marked the message as held, and that mark was flushed to disk. Promoting it
  // therefore releases it, and with no turn running it goes at once.
  app.manager.pendingInputPromoteNow(session.id, restored.runtime.pendingInputs[0]!.id);
  expect(await app.settled(2)).toMatchObject({ reason: 'complete' });
  expect(app.model.turns.at(-1)?.raw).toContain('red.png');
  // Tool rows are left out because the engine writes the result of the command only as it exits,
  // at a moment that the test does not control.
  const shown = transcriptOf((await app.manager.getSession(session.id))!).filter(
    (row) => !row.startsWith('tool_'),
  );
  expect(shown).toEqual([
    'user: Wait',
    'ostral_notice: Response interrupted',
    'user: Then this',
    'assistant: Done.',
  ]);
});

test('what waited at a stop goes only when the user sends it, also after a restart', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  app.model.script([text('Deleting'), stall()]);
  await app.manager.sendMessage(session.id, 'Clean up');
  await app.manager.sendMessage(session.id, 'Then push');
  await app.manager.sendMessage(session.id, 'Then tell Ann');
  await eventually(() => expect(session.streamingText).toBe('Deleting'));
  await app.manager.cancelProcessing(session.id);
  // A new message may pass the held ones. They stay where they are, and the end of this turn must
  // not set them going either.
  await app.turn(session, 'Put everything back');
  expect(queueOf(session)).toEqual(['Then push', 'Then tell Ann']);

  await app.restart();
  const restored = (await app.manager.getSession(session.id))!;
  const gate = Promise.withResolvers<void>();
  app.model.script([stall(gate.promise), text('1')]);
  await app.manager.sendMessage(session.id, 'Check it');
  // This one is queued behind two held messages. The search for the next skips those, so it is
  // sent although it stands third.
  await app.manager.sendMessage(session.id, 'Check it twice');
  gate.resolve();
  // The stopped turn, "Put everything back" and the two checks make four. The held messages have
  // added nothing.
  await app.settled(4);
  const live = app.manager.context.sessions.require(session.id);
  expect(transcriptOf(live).at(-2)).toBe('user: Check it twice');
  expect(queueOf(live)).toEqual(['Then push', 'Then tell Ann']);

  // The second does not cut the first short.
  const pushed = Promise.withResolvers<void>();
  app.model.script([stall(pushed.promise), text('Pushed')], 'Told');
  // The second message is released while the first is running. Being held, it just gets its turn
  // back and does not end the turn, and the attempt to send it at once finds the session busy. The
  // end of the first turn then sends it.
  for (const { id } of restored.runtime.pendingInputs) {
    app.manager.pendingInputPromoteNow(session.id, id);
    await eventually(() => expect(live.sessionState).toBe('running'));
  }
  pushed.resolve();
  await app.settled(6);
  expect(transcriptOf(live).slice(-4)).toEqual([
    'user: Then push',
    'assistant: Pushed',
    'user: Then tell Ann',
    'assistant: Told',
  ]);
});

test('what waited as the application ended does not go after a later message', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  app.model.script([text('Deleting'), stall()]);
  await app.manager.sendMessage(session.id, 'Clean up');
  await app.manager.sendMessage(session.id, 'Then push');
  await eventually(() => expect(session.streamingText).toBe('Deleting'));
  // No stop comes before this. The message was queued without a hold, and it has to come back as
  // held all the same.
  await app.restart();
  await app.turn(session, 'Put everything back');
  const live = app.manager.context.sessions.require(session.id);
  expect(live.pendingInputs).toMatchObject([{ content: 'Then push', isHeld: true }]);
});

test('a message that never reached the engine stays in its place, with its attachments', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  // The send is not awaited, so that the stop can come while the message is still being prepared.
  const sending = app.manager.sendMessage(session.id, 'Never mind', undefined, [await storeImage(session)]);
  await eventually(() => expect(session.sessionState).toBe('running'));
  await app.manager.cancelProcessing(session.id);
  await sending;
  const stopped = [
    'user: Never mind',
    'ostral_notice: Response interrupted',
    'ostral_notice: Not enough messages to compact.',
  ];
  // The stopped message is in the transcript but has not reached the engine, which therefore finds
  // nothing to compact. The command must not push the message out of its place.
  await app.turn(session, '/compact');
  await app.restart();
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toEqual(stopped);
  await app.turn(session, 'Hello');

  const expected = [...stopped, 'user: Hello', 'assistant: Done.'];
  // The engine gets the stopped message along with the next one, with its picture and exactly
  // once. It would be missing if the transcript alone kept it, and doubled if it were sent again
  // on every try.
  expect(app.model.turns.at(-1)?.raw.match(/Never mind/g)).toHaveLength(1);
  expect(app.model.turns.at(-1)?.raw.includes('red.png')).toBe(true);
  await app.restart();
  const restored = (await app.manager.getSession(session.id))!;
  expect(transcriptOf(restored)).toEqual(expected);
  expect(restored.entries[0]).toMatchObject({ ostral: { attachments: [{ name: 'red.png' }] } });
});

test('messages that are sent "now" while the first is being prepared all reach the agent', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const words = ['First', 'Second', 'Third'];
  // A request without the last message gets no answer, so the turn can only complete once all
  // three have reached the model.
  app.model.intercept(({ raw }) => (raw.includes('Third') ? undefined : stall()));
  await Promise.all(
    words.map((word) => app.manager.sendMessage(session.id, word, undefined, undefined, { priority: 'now' })),
  );

  // One outcome for three messages: they end up in the same turn and get one answer.
  expect(await app.settled(1)).toMatchObject({ reason: 'complete' });
  const { raw } = app.model.turns.at(-1)!;
  expect(words.map((word) => raw.includes(word))).toEqual([true, true, true]);
  expect(transcriptOf(session)).toEqual([...words.map((word) => `user: ${word}`), 'assistant: Done.']);
});

test('"send now" ends the running turn and gets its own answer', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  app.model.script([text('Thinking aloud'), stall()], 'Changed course.');
  await app.manager.sendMessage(session.id, 'Slow');
  await app.manager.sendMessage(session.id, 'Urgent');
  await eventually(() => expect(session.streamingText).toBe('Thinking aloud'));
  app.manager.pendingInputPromoteNow(session.id, session.pendingInputs[0]!.id);

  // The first outcome is already that of the urgent message. The turn it cut short reports none of
  // its own, neither as an interruption nor as an error.
  expect(await app.settled(1)).toMatchObject({ reason: 'complete' });
  expect(transcriptOf(session).slice(-2)).toEqual(['user: Urgent', 'assistant: Changed course.']);
  expect(transcriptOf(session).join()).not.toContain('ostral_error');
});

test('the queue goes on after the engine dies just as it is handed an urgent message', async () => {
  const engines = watchEngines();
  const app = await startSessionManager();
  const session = await app.create({ ...SONNET, name: 'Bills' });
  app.model.script([text('Thinking aloud'), stall()]);
  await app.manager.sendMessage(session.id, 'Slow');
  await app.manager.sendMessage(session.id, 'Later');
  await eventually(() => expect(session.streamingText).toBe('Thinking aloud'));
  const agent = session.agent!;
  // The real method is kept before the spy replaces it, so that the message is still handed over,
  // to an engine that has just been killed.
  const send = agent.send.bind(agent);
  vi.spyOn(agent, 'send').mockImplementationOnce((...message) => {
    engines.at(-1)?.kill('SIGKILL');
    return send(...message);
  });
  await app.manager.sendMessage(session.id, 'Urgent', undefined, undefined, { priority: 'now' });

  // The urgent message fails and counts as the first outcome. The queue must go on from there, so
  // "Later" completes as the second.
  expect(await app.settled(2)).toMatchObject({ reason: 'complete' });
  expect(transcriptOf(session).slice(-4)).toEqual([
    'user: Urgent',
    `ostral_error: ${ENDED_MID_TURN}`,
    'user: Later',
    'assistant: Done.',
  ]);
});

test('a question that "send now" cuts short gives way to the next one', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const options = ['S', 'L'].map((label) => ({ label, description: label }));
  const ask = (question: string) =>
    toolUse('AskUserQuestion', { questions: [{ question, header: 'Size', options, multiSelect: false }] });
  const asked = () =>
    session.pendingUserActionRequests.flatMap((prompt) =>
      prompt.type === 'ask_user_question' ? prompt.request.questions.map(({ question }) => question) : [],
    );
  app.model.script(ask('Old?'), ask('New?'));
  await app.manager.sendMessage(session.id, 'Order one');
  await eventually(() => expect(asked()).toEqual(['Old?']));
  await app.manager.sendMessage(session.id, 'Two, please', undefined, undefined, { priority: 'now' });
  // The old question has to leave the list as well. Otherwise the user could answer a prompt whose
  // turn is gone.
  await eventually(() => expect(asked()).toEqual(['New?']));
});

test('an oversized image offers a clean retry, which keeps the chat but not its pictures', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const image = await storeImage(session);
  const sendsPictures = () => app.model.turns.at(-1)?.raw.includes('"media_type":"image');
  // Reading the stored file puts a picture into the chat through a tool result, so the clean retry
  // has pictures to drop from the history and not just from the message.
  app.model.script(toolUse('Read', { file_path: image.storedPath }), 'It is red.');
  await app.turn(session, 'Look');
  expect(sendsPictures()).toBe(true);

  // Each request now fails for its size, until the returned function is called to lift this.
  const allowRequests = app.model.intercept(() =>
    apiError(413, 'request_too_large', 'Request exceeds the maximum size'),
  );
  await app.manager.sendMessage(session.id, 'Describe it', undefined, [image]);
  await app.manager.sendMessage(session.id, 'Queued');
  // "Look" was the first outcome and the refused message is the second. "Queued" has not gone yet:
  // it follows the retry, which is the third, and makes the fourth.
  await app.settled(2);
  expect(session.entries.at(-1)).toMatchObject({ actions: [{ label: 'Retry with clean context' }] });

  allowRequests();
  await app.manager.retryLastMessage(session.id);
  expect(await app.settled(3)).toMatchObject({ reason: 'complete' });
  await app.settled(4);
  // In place of the pictures the model gets a text that names them, so it still knows what had
  // been attached.
  expect(app.model.turns.at(-1)?.raw).toMatch(/<attachment_recovery>.*red\.png/);
  expect(sendsPictures()).toBe(false);
  await app.restart();
  expect(transcriptOf((await app.manager.getSession(session.id))!)).toEqual([
    'user: Look',
    'tool_use: Read',
    'tool_result',
    'assistant: It is red.',
    'user: Describe it',
    'assistant: Done.',
    'user: Queued',
    'assistant: Done.',
  ]);
});

test('an attachment that cannot be read is named in a warning', async () => {
  const app = await startSessionManager();
  const session = await app.create(SONNET);
  const image = await storeImage(session);
  // The file goes missing after it was stored but before the message is sent. With some text left,
  // the message goes without it and a warning says so.
  rmSync(image.storedPath);
  await app.manager.sendMessage(session.id, 'Look', undefined, [image]);
  await app.settled(1);
  expect(transcriptOf(session)).toEqual([
    'user: Look',
    expect.stringContaining('"red.png" could not be read'),
    'assistant: Done.',
  ]);

  // Without text, the unreadable picture was all there was. No request is made, so the number of
  // turns stays at one.
  await app.manager.sendMessage(session.id, '', undefined, [image]);
  expect(transcriptOf(session).at(-1)).toContain('so nothing was sent');
  expect(app.model.turns).toHaveLength(1);
});

test('the agent hears that the workflow which the user has picked is not one of the folder in which the chat works', async () => {
  const app = await startSessionManager();
  const folders = ['berg', 'huber'].map((name) => join(homedir(), name));
  for (const folder of folders) mkdirSync(folder);
  writeFiles(folders[0]!, { '.claude/skills/offer/SKILL.md': skillText('Offer') });
  // The same skill is picked in both folders, but just the first one has it. The second session
  // must be told, and the first must not.
  for (const [index, workingDirectory] of folders.entries()) {
    const session = await app.create({ ...SONNET, workingDirectory });
    const picked = { skillSlugs: ['offer'] };
    await app.manager.sendMessage(session.id, '/offer for a roof', undefined, undefined, picked);
    await app.settled(index + 1);
  }
  const isTold = app.model.turns.map(({ raw }) => raw.includes(inRaw('does not have: "/offer"')));
  expect(isTold).toEqual([false, true]);
});

test('a skill without its app is held back until the user runs it anyway', async () => {
  // The catalog answers after 50 ms and is empty, so the app that the skill requires cannot be
  // found in it, and the check has to wait for that answer.
  const app = await startSessionManager({
    managedCatalog: { ...connectedApps(), fetchIntegrationsCatalog: () => sleep(50).then(() => []) },
  });
  const folder = join(app.workspace.rootPath, 'skills', 'triage');
  mkdirSync(folder, { recursive: true });
  writeFileSync(
    join(folder, 'SKILL.md'),
    '---\nname: Triage\ndescription: Sorts mail\nrequiredSources: [gmail]\n---\nSort the inbox by urgency.',
  );
  const session = await app.create(SONNET);

  // A wide TIFF, which is stored as a PNG. What the user gets back below is therefore named and
  // typed as a PNG.
  const image = await storeImage(session, 'tiff', 2000);
  await app.manager.sendMessage(session.id, '[skill:triage] today', undefined, [image], {
    skillSlugs: ['triage'],
  });
  expect(app.pushed.at(-1)).toMatchObject({
    patch: { kind: 'skill_precondition_failed', missingSlugs: ['gmail'] },
  });
  expect(session.entries).toEqual([]);

  // The user has begun another text in the meantime. The message that comes back is put before it,
  // with a blank line between, and must not replace it.
  setSessionDraft(session.id, 'and tomorrow');
  // Read before the message is dismissed, because the stored files of a dropped message are
  // deleted with it.
  const content = readFileSync(image.storedPath);
  await app.manager.dismissPreconditionFailure(session.id);
  expect(getSessionDraft(session.id)).toBe('/triage today\n\nand tomorrow');
  const [file] = getAllDraftFiles()[session.id] ?? [];
  expect(file).toMatchObject({ name: 'red.png', mimeType: 'image/png', thumbnailBase64: expect.any(String) });
  expect(await readDraftFile(file!.keptAs)).toEqual(content);
  expect(session.pendingInputs).toEqual([]);
  await app.manager.sendMessage(session.id, '/triage today');
  // The app is still missing. Retrying means that the user wants the skill to run without it, so
  // the same check must not hold the message back again.
  await app.manager.retryPreconditionFailure(session.id);
  // The first outcome of the test: neither of the two attempts that were held back has counted as
  // a turn.
  expect(await app.settled(1)).toMatchObject({ reason: 'complete' });
  expect(app.model.turns[0]?.raw).toContain('Sort the inbox by urgency.');
  expect(session.initialTitle).toBe('Triage today');
  expect(session.entries[0]).toMatchObject({ ostral: { badges: [{ label: 'Triage' }] } });

  // The application may end before the user has decided, or the catalog has answered.
  void app.manager.sendMessage(session.id, '/triage this', undefined, [await storeImage(session)]);
  // The send above is not awaited, so this catches the message while the check may still be open.
  // It has to be on disk by then, held and with its picture.
  await app.manager.flushAllSessions();
  await app.restart();
  expect(await app.manager.getSession(session.id)).toMatchObject({
    runtime: { pendingInputs: [{ content: '/triage this', isHeld: true, storedAttachments: [{}] }] },
  });
});
