/*
 * Runs whole chats with a scripted model and real files, to check what becomes of a text that the
 * user has corrected and the agent then writes over. The tests read the requests that reach the
 * model, take the paths of the copies from them and look at what those files hold. Between writes
 * they let the clock of the files pass, because a version is known by its time and size.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isFinalAnswer } from '@ostral/core/transcript/turns';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { lastToolResults, type Reply, type Responder, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { eventually, startSessionManager } from '../session-manager.fixture';

test('a command that writes over what the user has corrected is told at once where that is kept', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter', workingDirectory: folder });
  const letter = join(folder, 'letter (1).md');
  const build = (words: string, end = '') =>
    toolUse('Bash', { command: `echo '${words}' > '${letter}'${end}` });
  /** What the agent's last step knows of, as it was. */
  const keptBy = async (message: string, ...replies: (Reply | Responder)[]) => {
    // The added reply ends the turn, so the last request is the one that carries the result of the
    // last tool.
    app.model.script(...replies, 'Done.');
    await app.turn(session, message);
    const notes = JSON.stringify(app.model.turns.at(-1)!.body.messages.at(-1)).matchAll(
      /kept as \\"(.+?)\\"/g,
    );
    // The path is quoted in the note, and the note is escaped again in the request. The inner
    // parse undoes the escapes of the request, the outer one those of the quoted path, which
    // matters for backslashes.
    return [...notes].map(([, copy = '']) => readFileSync(JSON.parse(JSON.parse(`"\\"${copy}\\""`)), 'utf8'));
  };
  async function correct(words: string): Promise<void> {
    // Without a pause on both sides, the correction could have the same time as the agent's write
    // before it or the command after it.
    await fileClockPasses();
    writeFileSync(letter, words);
    await fileClockPasses();
  }

  app.model.script(build('Dear Ms Ito'), text(`Here is [the letter](${letter}).`));
  await app.turn(session, 'Write to Ms Ito');
  await fileClockPasses();
  // Nobody but the agent has written since its last turn, so there is nothing to keep, here or in
  // the next step.
  expect(await keptBy('Add a comma', build('Dear Ms Ito,'))).toEqual([]);
  expect(await keptBy('Add a greeting', build('Dear Ms Ito, hello'))).toEqual([]);

  await correct('Dear Dr Ito,');
  // Also a command that fails can have written.
  expect(await keptBy('Add a date', build('3 May. Dear Ms Ito', '; exit 1'))).toEqual(['Dear Dr Ito,']);

  // A turn without any command lies between this correction and the one that writes over it. The
  // answer merely links to the letter, which must not make the user's version pass for one that
  // the agent knows.
  await correct('Kyoto, 3 May. Dear Dr Ito');
  app.model.script(`It is still [here](${letter}).`);
  await app.turn(session, 'Where is the letter?');
  expect(await keptBy('Add a street', build('Teramachi, Kyoto'))).toEqual(['Kyoto, 3 May. Dear Dr Ito']);

  // As an earlier version of the application has left it.
  delete session.fileVersions;
  await correct('Kyoto. Dear Dr Ito');
  expect(await keptBy('Add a date', build('3 May. Dear Ms Ito'))).toEqual(['Kyoto. Dear Dr Ito']);

  // What it changes of a text that it has just read, it means to change.
  await correct('Kyoto, 4 May. Dear Dr Ito');
  const date = { file_path: letter, old_string: '4 May', new_string: '5 May' };
  expect(
    await keptBy('Date it tomorrow', toolUse('Read', { file_path: letter }), toolUse('Edit', date)),
  ).toEqual([]);

  await app.restart();
  // Runs when the model is asked for its second reply, so the user writes after the Read and
  // before the command. What the agent has read is then no longer what it writes over, and the
  // copy is needed after all.
  const correctMeanwhile = async () => {
    await correct('Dear Professor Ito,');
    return build('Dear Ms Ito, 1/2');
  };
  expect(await keptBy('Add a page', toolUse('Read', { file_path: letter }), correctMeanwhile)).toEqual([
    'Dear Professor Ito,',
  ]);
});

test('what the user corrects in one of many letters is kept, and the agent hears of it, when it has only linked to their folder', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const letters = join(folder, 'Letters');
  mkdirSync(letters);
  writeFileSync(join(letters, 'Old.docx'), 'Dear Ms Adler');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letters', workingDirectory: folder });
  // Writes Ito.docx and Osei.docx but not Old.docx, so of the two letters that the user corrects
  // below, the command destroys just one.
  const build = (words: string) =>
    toolUse('Bash', {
      command: `for name in Ito Osei; do echo "${words} $name" > "Letters/$name.docx"; done`,
    });
  await fileClockPasses();
  app.model.script(build('Dear'), `They are in [Letters](${letters}).`);
  await app.turn(session, 'Write to all parents');

  await fileClockPasses();
  for (const name of ['Ito', 'Old']) writeFileSync(join(letters, `${name}.docx`), 'Dear Dr Ito');
  const list = join(folder, 'List.md');
  writeFileSync(list, 'Ito, Osei');
  await fileClockPasses();
  app.model.script(build('Hello'), `They are in [a list](${list}), too.`);
  await app.turn(session, 'Make them friendlier');
  const [result = ''] = lastToolResults(app.model.turns.at(-1)!);
  const copies = [...result.matchAll(/kept as "(.+?)"/g)].map(([, copy = '']) => readFileSync(copy, 'utf8'));
  // Old.docx has the same new words, but the command leaves it alone. A second entry here would
  // mean that it was reported, too.
  expect(copies).toEqual(['Dear Dr Ito']);
  const told = () => /changed these files.*?Read them again/.exec(app.model.turns.at(-1)!.raw)?.[0];
  expect(told()).toContain('Ito.docx');
  // Osei.docx was changed by the agent's own command alone, and Old.docx is a file that the agent
  // has neither written nor named.
  expect(told()).not.toMatch(/Osei|Old/);

  // Both letters have changed since its last answer. Of the list, nothing was said there.
  const [firstAnswer] = session.entries.filter(isFinalAnswer);
  // This chat ends at the first answer and knows nothing of the second command. What that command
  // wrote to Osei.docx is therefore news to it, as is the change to Ito.docx.
  const earlier = await app.manager.forkSessionAtMessage(session.id, firstAnswer!.uuid);
  await app.turn(earlier, 'Where are they?');
  for (const name of ['Ito', 'Osei']) expect(told()).toContain(`${name}.docx`);
  expect(told()).not.toContain('List.md');

  await fileClockPasses();
  for (const name of ['Osei', 'New']) writeFileSync(join(letters, `${name}.docx`), 'Dear Dr Osei');
  const fork = await app.manager.forkSessionAtMessage(session.id, session.entries.at(-1)!.uuid);
  app.model.script(build('Good day'), 'Done.');
  await app.turn(fork, 'Make them more formal');
  // The fork takes the earlier messages along, and a note in them may name other files. Only what
  // follows the last note is about this turn.
  const heard = app.model.turns.at(-1)!.raw.split('changed these files').at(-1);
  expect(heard).toMatch(/Osei\.docx.*was kept as/);
  expect(heard).not.toContain('New.docx');
});

test('after a stop the agent hears where a list is kept that its command was changing, until the chat is deleted', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const prices = join(folder, 'Prices.csv');
  writeFileSync(prices, 'pen,1');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Prices', workingDirectory: folder });
  app.model.script(toolUse('Read', { file_path: prices }), 'It is 1.');
  await app.turn(session, 'What is a pen?');
  await fileClockPasses();
  writeFileSync(prices, 'pen,2');
  await fileClockPasses();
  app.model.script(toolUse('Bash', { command: 'echo "pen,3" > Prices.csv; sleep 30' }));
  // Sent without waiting for the end of the turn, as the command sleeps for 30 seconds and is to
  // be stopped in the middle.
  await app.manager.sendMessage(session.id, 'Raise the prices');
  // The stop has to come after the command has written. Before that, "pen,2" would still be in its
  // place and no copy would be needed.
  await eventually(() => expect(readFileSync(prices, 'utf8')).toContain('pen,3'));
  await app.manager.cancelProcessing(session.id);

  await app.turn(session, 'What were they before?');
  // The stopped command gave no result that could carry the note, so it is looked for in the
  // request of the next message.
  const [, copy = ''] = /kept as \\"(.+?)\\"/.exec(app.model.turns.at(-1)!.raw) ?? [];
  expect(readFileSync(copy, 'utf8')).toBe('pen,2');
  await app.manager.deleteSessionWhole(session.id);
  expect(existsSync(copy)).toBe(false);
});

test('what is kept of earlier corrections does not fill the disk', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const letter = join(folder, 'Letter.md');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter', workingDirectory: folder });
  app.model.script(toolUse('Write', { file_path: letter, content: 'Dear' }), 'Done.');
  await app.turn(session, 'Write it');
  // Of runs that were cleared away.
  const copies = dirname(getFormerVersionsPath(session.workspace.rootPath, session.id));
  for (const day of [1, 2, 3]) {
    const film = join(copies, `run-${day}`, 'Film.mov.kept');
    mkdirSync(dirname(film), { recursive: true });
    writeFileSync(film, '');
    // Gives the file its size without writing the bytes. Three of them come to 600 MB, of which
    // the test expects 400 to stay.
    truncateSync(film, 200 * 1024 * 1024);
    // The copies are ordered by when they were last touched. With equal times it would be open
    // which film is the oldest.
    await fileClockPasses();
  }
  writeFileSync(letter, 'Dear Ada');
  await app.turn(session, 'Is it right?');
  const names = readdirSync(copies, { recursive: true, encoding: 'utf8' });
  const kept = names.filter((name) => name.endsWith('.kept')).map((name) => name.split(/[\\/ ]/).at(0));
  // A folder appears once for each copy in it, so this also shows that the chat has exactly one.
  // The film of run-1, kept first, is the one to go.
  expect(kept.sort()).toEqual([session.id, 'run-2', 'run-3'].sort());
});
