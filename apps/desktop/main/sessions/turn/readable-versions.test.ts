/*
 * Checks how the agent gets at files that it cannot read as they are: Word letters, older text
 * files and pictures. `startWithLetter` starts an app and plays a first turn in which the agent
 * hands over a letter. The tests then change files, send messages and look in the recorded model
 * requests for the path of a readable version. Such versions are made in the background, so their
 * content is awaited with `eventually`.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, relative } from 'node:path';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { buildHelperScript } from '@ostral/testkit/helper-script';
import { createMemoryHost } from '@ostral/testkit/memory-host';
import { toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { strToU8, zipSync } from 'fflate';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { eventually, startSessionManager } from '../session-manager.fixture';

const WORD = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
/**
 * Without `preserve`, the blank at the end of a run such as "Dear " could be lost.
 */
const run = (words: string) => `<w:r><w:t xml:space="preserve">${words}</w:t></w:r>`;

/**
 * The worker must lie in the scripts folder before the app starts. The caller chooses between the
 * real one and one that it controls.
 */
async function startWithLetter(putWorker: (folder: string) => unknown) {
  const resources = tempDir();
  await putWorker(join(resources, 'scripts'));
  const { app: build } = createMemoryHost();
  const app = await startSessionManager({ build: { ...build, paths: { ...build.paths, resources } } });
  const letter = join(tempDir(), 'Clarke.docx');
  const save = async (body: string) => {
    // A version is known by the time of its file's change. Two saves within one tick of the file
    // clock would pass for the same state.
    await fileClockPasses();
    const xml = `<w:document ${WORD}><w:body><w:p>${body}</w:p></w:body></w:document>`;
    writeFileSync(letter, zipSync({ 'word/document.xml': strToU8(xml) }));
  };
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter' });
  /** What the agent is told with the message of the letter that it has handed over. */
  const send = async (message: string) => {
    await app.turn(session, message);
    const messages = app.model.turns.at(-1)!.body.messages.map((sent) => JSON.stringify(sent));
    // The requests are searched as JSON, where a quote within a text appears as `\"`. Gives an
    // empty string when the message says nothing of the letter.
    return /Clarke\.docx\\" \((.+?)\)/.exec(messages.find((sent) => sent.includes(message)) ?? '')?.[1] ?? '';
  };
  await save(run('Dear Ms Clarke'));
  // The link in the answer is what hands the letter over, so that later messages can tell of its
  // changes.
  app.model.script(toolUse('Bash', { command: 'ls' }), `Here is [the letter](${letter}).`);
  await send('Write to Ms Clarke');
  return { app, letter, save, send };
}

/**
 * Fits both wordings, the one for a finished version and the one that promises it within a minute.
 */
const versionIn = (told: string) => /readable version.*?: \\"(.+?)\\"/.exec(told)?.[1] ?? '';

test('a letter that the user has corrected in Word comes with its words once', async () => {
  const { app, save, send } = await startWithLetter((folder) =>
    buildHelperScript('attachment-worker', folder),
  );
  // Word keeps a tracked deletion as `w:del` and an insertion as `w:ins`, each with its author.
  // Both must survive in the words that the agent reads.
  await save(
    `${run('Dear ')}<w:del w:author="Ada"><w:r><w:delText>Ms</w:delText></w:r></w:del><w:ins w:author="Ada">${run('Dr')}</w:ins>`,
  );
  const corrected = versionIn(await send('Add a date'));
  // On a busy computer it comes after the message.
  const expectWords = (version: string, words: string) =>
    eventually(() => expect(readFileSync(version, 'utf8')).toBe(words));
  await expectWords(corrected, 'Dear <del by="Ada">Ms</del><ins by="Ada">Dr</ins>');
  await app.restart();
  // The letter has not changed since, so even after a restart the message does not mention it
  // again.
  expect(await send('Add a place')).toBe('');

  await save(run('Dear Professor Clarke'));
  await expectWords(versionIn(await send('And now?')), 'Dear Professor Clarke');
  // Making a version first removes the older ones of the same file.
  expect(existsSync(corrected)).toBe(false);
});

test("the agent is led from a contract or an older list that it finds to its words, with the client's changes", async () => {
  const { app, letter, save, send } = await startWithLetter((folder) =>
    buildHelperScript('attachment-worker', folder),
  );
  await save(`${run('Payable ')}<w:ins w:author="Client">${run('after 60 days')}</w:ins>`);
  // The last message of the latest request, which holds the result of the tool call just made.
  const answer = () => JSON.stringify(app.model.turns.at(-1)?.body.messages.at(-1));
  // The second step is a function because the path to read is known only from the answer to the
  // first. The letter is named from `~` here, so that spelling has to be understood too.
  app.model.script(
    toolUse('Read', { file_path: `~/${relative(homedir(), letter)}` }),
    () => toolUse('Read', { file_path: versionIn(answer()) }),
    'Done.',
  );
  await send('What does it say?');
  // Stops before the author's name, whose quotes are escaped in the JSON.
  expect(answer()).toContain('Payable <ins by=');

  const list = join(tempDir(), 'Customers.csv');
  // Writes one byte for each character, which is not valid UTF-8. The umlauts and the euro sign
  // must still come out right below.
  writeFileSync(list, Buffer.from('M\xfcller;M\xf6ller;5 \x80', 'latin1'));
  app.model.script(
    toolUse('Read', { file_path: list }),
    () => toolUse('Read', { file_path: versionIn(answer()) }),
    'Done.',
  );
  await send('Who owes us money?');
  expect(answer()).toContain('Müller;Möller;5 €');

  await fileClockPasses();
  // Replaces the letter under the same path, so the version made of it before must not be offered.
  copyFileSync(join(import.meta.dirname, '../../attachments/locked.fixture.docx'), letter);
  app.model.script(toolUse('Read', { file_path: letter }), 'Done.');
  await send('Print it');
  expect(answer()).toContain('is protected by a password');
});

test('the agent sees a photo of an iPhone that it finds, and a picture from the web', async () => {
  const { app, send } = await startWithLetter((folder) => buildHelperScript('attachment-worker', folder));
  const photo = join(tempDir(), 'IMG_1.HEIC');
  copyFileSync(join(import.meta.dirname, '../../attachments/red-64x48.fixture.heic'), photo);
  const answer = () => JSON.stringify(app.model.turns.at(-1)?.body.messages.at(-1));
  // The photo was never handed over. Reading it has to lead the agent to a version that it can
  // see.
  app.model.script(
    toolUse('Read', { file_path: photo }),
    () => toolUse('Read', { file_path: versionIn(answer()) }),
    'Done.',
  );
  await send('What is on it?');
  expect(answer()).toContain('"media_type":"image/jpeg"');

  const picture = join(tempDir(), 'Seal.avif');
  // The ending of the path makes sharp write an AVIF.
  await sharp({ create: { width: 64, height: 48, channels: 3, background: 'red' } }).toFile(picture);
  app.model.script(
    toolUse('Read', { file_path: picture }),
    () => toolUse('Read', { file_path: versionIn(answer()) }),
    'Done.',
  );
  await send('And on this one?');
  expect(answer()).toContain('"media_type":"image/png"');
});

test('a message does not wait for the words of a large document, and says where they will be', async () => {
  // Works as a gate: the worker below looks for this file every 10 ms and answers only once it
  // exists, so the test decides when the words arrive.
  const isRead = join(tempDir(), 'is-read');
  const { save, send } = await startWithLetter((folder) => {
    mkdirSync(folder);
    writeFileSync(
      join(folder, 'attachment-worker.js'),
      `const watch = setInterval(() => {
        if (!require('node:fs').existsSync(${JSON.stringify(isRead)})) return;
        clearInterval(watch);
        const content = Buffer.from('Dear Dr Clarke');
        require('node:worker_threads').parentPort.postMessage({ content, ending: '.md' });
      }, 10)`,
    );
  });
  await save(run('Dear Dr Clarke'));
  const told = await send('Add a date');
  expect(told).toContain('within a minute');
  // The path is promised before anything lies there.
  expect(existsSync(versionIn(told))).toBe(false);
  writeFileSync(isRead, '');
  await eventually(() => expect(readFileSync(versionIn(told), 'utf8')).toBe('Dear Dr Clarke'));
  // Once the words are there, the promise must not be repeated.
  expect(await send('Sign it')).not.toContain('within a minute');
});
