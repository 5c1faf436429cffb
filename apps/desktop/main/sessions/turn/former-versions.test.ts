import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { type Reply, type Responder, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { startSessionManager } from '../session-manager.fixture';

test('a command that writes over what the user has corrected is told at once where that is kept', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter', workingDirectory: folder });
  const letter = join(folder, 'letter (1).md');
  const shellPath = letter.replaceAll('\\', '/');
  const build = (words: string, end = '') =>
    toolUse('Bash', { command: `echo '${words}' > '${shellPath}'${end}` });
  /** What the agent's last step knows of, as it was. */
  const keptBy = async (message: string, ...replies: (Reply | Responder)[]) => {
    app.model.script(...replies, 'Done.');
    await app.turn(session, message);
    const notes = JSON.stringify(app.model.turns.at(-1)!.body.messages.at(-1)).matchAll(
      /kept as \\"(.+?)\\"/g,
    );
    return [...notes].map(([, copy = '']) => readFileSync(JSON.parse(JSON.parse(`"\\"${copy}\\""`)), 'utf8'));
  };
  async function correct(words: string): Promise<void> {
    await fileClockPasses();
    writeFileSync(letter, words);
    await fileClockPasses();
  }

  app.model.script(build('Dear Ms Ito'), text(`Here is [the letter](${letter}).`));
  await app.turn(session, 'Write to Ms Ito');
  await fileClockPasses();
  expect(await keptBy('Add a comma', build('Dear Ms Ito,'))).toEqual([]);
  expect(await keptBy('Add a greeting', build('Dear Ms Ito, hello'))).toEqual([]);

  await correct('Dear Dr Ito,');
  expect(await keptBy('Sign it', toolUse('Bash', { command: `echo ' Ada' >> '${shellPath}'` }))).toEqual([]);
  // Also a command that fails can have written.
  expect(await keptBy('Add a date', build('3 May. Dear Ms Ito', '; exit 1'))).toEqual(['Dear Dr Ito,']);
  expect(await keptBy('Add a place', build('Kyoto, 3 May. Dear Ms Ito'))).toEqual([]);

  await app.restart();
  const correctMeanwhile = async () => {
    await correct('Dear Professor Ito,');
    return build('Dear Ms Ito, 1/2');
  };
  expect(await keptBy('Add a page', toolUse('Read', { file_path: letter }), correctMeanwhile)).toEqual([
    'Dear Professor Ito,',
  ]);
  await app.turn(session, 'Where is my correction?');
  expect(app.model.turns.at(-1)!.raw).toMatch(/letter \(1\)\.md[^)]*; former versions in/);
});
