import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { appendFile, statfs } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join, relative } from 'node:path';
import { sleep } from '@ostral/core/async/delay';
import type { ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { getConfigDir, getMemoryDir } from '@ostral/shared/config/config-dir';
import { assistantEntry, userEntry } from '@ostral/shared/sessions/entries.fixture';
import { getSessionPath } from '@ostral/shared/sessions/session-paths';
import { fileClockPasses } from '@ostral/testkit/file-clock';
import { lastToolResults, type Reply, type Responder, text, toolUse } from '@ostral/testkit/scripted-model';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, onTestFinished, test, vi } from 'vitest';
import { stopTask } from '../background/background-work';
import { eventually, startSessionManager, transcriptOf } from '../session-manager.fixture';
import { askDisk } from './ask-disk';
import { findDocuments, findPlaces } from './chat-documents';
import { DiskThread } from './disk-thread';
import { dropAgent } from './drop-agent';
import { dropOldestOfCleared, dropUnneededCopies, formerVersionsFolder, guardFiles } from './former-versions';

vi.mock(import('node:fs/promises'), { spy: true });
// The disk of a busy computer is not one that no longer answers.
vi.mock(import('@ostral/core/async/with-deadline'), async (original) => {
  const { withDeadline } = await original();
  return { withDeadline: (operation, ms) => withDeadline(operation, 10 * ms) };
});

test('a command that writes over what the user has corrected is told at once where that is kept', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter', workingDirectory: folder });
  const letter = join(folder, 'letter (1).md');
  const build = (words: string, end = '') =>
    toolUse('Bash', { command: `echo '${words}' > '${letter}'${end}` });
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
  expect(await keptBy('Sign it', toolUse('Bash', { command: `echo ' Ada' >> '${letter}'` }))).toEqual([]);
  // Also a command that fails can have written.
  expect(await keptBy('Add a date', build('3 May. Dear Ms Ito', '; exit 1'))).toEqual(['Dear Dr Ito, Ada\n']);
  // It may have been told by then what of it is the user's, and still build it anew.
  expect(await keptBy('Add a place', build('Kyoto, 3 May. Dear Ms Ito'))).toEqual(['3 May. Dear Ms Ito\n']);

  await correct('Kyoto, 3 May. Dear Dr Ito');
  app.model.script(`It is still [here](${letter}).`);
  await app.turn(session, 'Where is the letter?');
  expect(await keptBy('Add a street', build('Teramachi, Kyoto'))).toEqual(['Kyoto, 3 May. Dear Dr Ito']);

  // What it changes of a text that it has just read, it means to change.
  await correct('Kyoto, 4 May. Dear Dr Ito');
  const date = { file_path: letter, old_string: '4 May', new_string: '5 May' };
  expect(
    await keptBy('Date it tomorrow', toolUse('Read', { file_path: letter }), toolUse('Edit', date)),
  ).toEqual([]);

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

test('a document that the agent has only read by a command is kept, too, when the user corrects it and a script builds it anew', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const letters = join(folder, 'Parents’ letters');
  mkdirSync(letters);
  const names = [
    "O'Brien.docx",
    'Clarke.docx',
    'Osei 8C.docx',
    'Marks.xlsx',
    'To do.txt',
    'School.html',
    'Film.srt',
    'Rules.sdlxliff',
  ];
  for (const name of names) writeFileSync(join(letters, name), 'Dear parents');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letters', workingDirectory: folder });
  const run = (command: string) => toolUse('Bash', { command });
  app.model.script(
    run(`cat "Parents’ letters/O'Brien.docx"`),
    run(`cd 'Parents’ letters' && node -e "console.log(fs.readFileSync('Clarke.docx', 'utf8'))"`),
    run('cd Parents’\\ letters; cat Osei\\ 8C.docx'),
    run(`cat "${letters}/Marks.xlsx" "${letters}/To do.txt" "${letters}/School.html"`),
    'How many are missing?',
  );
  await app.turn(session, 'Bring the letters up to date');

  const correctAndBuild = async (...before: Reply[]) => {
    await fileClockPasses();
    for (const name of names) writeFileSync(join(letters, name), `Corrected: ${name}`);
    await fileClockPasses();
    app.model.script(...before, run(`for f in "${letters}"/*; do echo 'Dear parents' > "$f"; done`), 'Done.');
    await app.turn(session, '3');
    const [result = ''] = lastToolResults(app.model.turns.at(-1)!);
    return [...result.matchAll(/kept as "(.+?)"/g)].map(([, copy = '']) => readFileSync(copy, 'utf8')).sort();
  };
  const corrected = names.map((name) => `Corrected: ${name}`).sort();
  expect(await correctAndBuild()).toEqual(corrected);
  expect(await correctAndBuild(run(`ls -l "${letters}/Clarke.docx"`))).toEqual(corrected);
});

test('what the user corrects in one of many letters is kept, and the agent hears of it, when it has only linked to their folder', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const letters = join(folder, 'Letters');
  mkdirSync(letters);
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letters', workingDirectory: folder });
  const build = (words: string) =>
    toolUse('Bash', {
      command: `for name in Ito Osei; do echo "${words} $name" > "Letters/$name.docx"; done`,
    });
  app.model.script(build('Dear'), `They are in [Letters](${letters}).`);
  await app.turn(session, 'Write to all parents');

  await fileClockPasses();
  writeFileSync(join(letters, 'Ito.docx'), 'Dear Dr Ito');
  writeFileSync(join(letters, '~$Ito.docx'), 'Ada');
  await fileClockPasses();
  app.model.script(build('Hello'), `Done, as in [the one to Ito](${join(letters, 'Ito.docx')}).`);
  await app.turn(session, 'Make them friendlier');
  const [result = ''] = lastToolResults(app.model.turns.at(-1)!);
  const copies = [...result.matchAll(/kept as "(.+?)"/g)].map(([, copy = '']) => readFileSync(copy, 'utf8'));
  expect(copies).toEqual(['Dear Dr Ito']);
  const told = /changed these files.*?Read them again/.exec(app.model.turns.at(-1)!.raw)?.[0];
  expect(told).toContain('Ito.docx');
  expect(told).not.toMatch(/Osei|~/);

  writeFileSync(join(letters, 'Ito.docx'), 'Dear Professor Ito');
  await fileClockPasses();
  // As a download of a year's letters.
  for (const number of Array(40).keys())
    writeFileSync(join(letters, `Letter ${number} ${'x'.repeat(99)}.pdf`), '');
  await fileClockPasses();
  app.model.script('They are there.');
  await app.turn(session, 'Are all there?');
  expect(app.model.turns.at(-1)!.raw.split('changed these files').at(-1)).toMatch(
    /^[^(]*Ito\.docx.*, and 1 more\. Read them again .*still what the user sent/,
  );
});

test('what the user adds is kept, too, when the agent puts a copy in place that it made before', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const orders = join(folder, 'Orders.csv');
  writeFileSync(orders, '1,open');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Orders', workingDirectory: folder });
  app.model.script(
    toolUse('Bash', { command: 'sed s/open/sent/ Orders.csv > checked.csv' }),
    async () => {
      await fileClockPasses();
      writeFileSync(orders, '1,open\n2,by phone');
      await fileClockPasses();
      return toolUse('Bash', { command: 'mv checked.csv Orders.csv' });
    },
    'Done.',
  );
  await app.turn(session, 'Mark all as sent');
  const [result = ''] = lastToolResults(app.model.turns.at(-1)!);
  const [, copy = ''] = /kept as "(.+?)"/.exec(result) ?? [];
  expect(readFileSync(copy, 'utf8')).toBe('1,open\n2,by phone');
});

test('a document that a new chat has never had is kept from the command that writes over it, and from no other', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  mkdirSync(join(folder, 'Letters'));
  const names = ['Clarke.docx', 'Ito.docx', 'Osei.docx', 'Diaz.docx', 'Prices.csv'];
  for (const name of names) writeFileSync(join(folder, 'Letters', name), `Corrected: ${name}\n`);
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter', workingDirectory: folder });
  const run = async (...commands: string[]) => {
    await fileClockPasses();
    app.model.script(...commands.map((command) => toolUse('Bash', { command })), 'Done.');
    await app.turn(session, 'Go on');
    const result = lastToolResults(app.model.turns.at(-1)!).join();
    return [...result.matchAll(/kept as "(.+?)"/g)].map(([, copy = '']) => readFileSync(copy, 'utf8'));
  };
  const versions = dirname(formerVersionsFolder(session, folder));

  expect(await run('cd Letters && cat Ito.docx')).toEqual([]);
  expect(await run('cd Letters; mv Osei.docx "Osei 8C.docx"; echo "pen,2" >> Prices.csv')).toEqual([]);
  await vi.waitFor(() => expect(readdirSync(versions)).toEqual([]), 5000);
  // As the first try of a script often does, it fails before it has had the letter.
  const fail = `cd Letters; node -e "require('no-such-package').save('Clarke.docx')"`;
  expect(await run(fail, 'cd Letters; echo Dear Ms Clarke > Clarke.docx')).toEqual([
    'Corrected: Clarke.docx\n',
  ]);
  const script = { file_path: join(folder, 'build.sh'), content: 'echo Dear Ms Diaz > "Letters/Diaz.docx"' };
  app.model.script(toolUse('Write', script), toolUse('Bash', { command: 'sh build.sh' }), 'Done.');
  await app.turn(session, 'Write to Ms Diaz');
  expect(lastToolResults(app.model.turns.at(-1)!).join()).toContain('Diaz.docx" was kept as');

  writeFileSync(join(folder, 'Brie.JPG'), 'Last week’s');
  expect(await run('cp Letters/Ito.docx Brie.JPG')).toEqual(['Last week’s']);
  // With the time and size of its copy, the name would be longer than a disk allows.
  const lease = `${'Ιδιωτικό συμφωνητικό '.repeat(6)}.docx`;
  writeFileSync(join(folder, lease), 'Signed');
  expect(await run(`cp Letters/Ito.docx "${lease}"`)).toEqual(['Signed']);
  mkdirSync(join(folder, 'Müller’s & Co'));
  for (const copy of [
    'cp -f Letters/Ito.docx Letters/Clarke.docx "Müller’s & Co/" 2> /dev/null',
    'cd Letters && cp Ito.docx ../Müller’s\\ \\&\\ Co && ls',
  ]) {
    writeFileSync(join(folder, 'Müller’s & Co', 'Ito.docx'), 'Agreed by phone');
    expect(await run(copy)).toEqual(['Agreed by phone']);
  }
  for (const number of Array(12).keys()) writeFileSync(join(folder, `${number}.txt`), 'Signed');
  expect(await run('for file in *.txt; do echo New > "$file"; done')).toHaveLength(10);
  const buildAll = 'for name in A B; do echo 1 > "$name.docx"; done';
  expect(await run(buildAll, 'echo 2 > A.docx')).toEqual([]);
});

test.each([
  'sh soffice --headless --convert-to pdf "Lease v5.docx"',
  'for name in Lease; do echo New > "Contracts/$name v5.pdf"; done',
  'cp -r Templates/. Contracts',
  `node -e "fs.writeFileSync(['Contracts', 'Lease v5'].join('/') + '.pdf', 'New')"`,
  'touch -r "Contracts/Lease v5.pdf" "Templates/Lease v5.pdf"; cp -p Templates/* Contracts',
])('a document that the user has signed is kept from: %s', async (command) => {
  const app = await startSessionManager();
  const folder = tempDir();
  const signed = join(folder, 'Contracts', 'Lease v5.pdf');
  for (const name of ['Contracts', 'Templates']) mkdirSync(join(folder, name));
  writeFileSync(join(folder, 'Templates', 'Lease v5.pdf'), 'New');
  writeFileSync(join(folder, 'soffice'), `echo New > "${signed}"`);
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Lease', workingDirectory: folder });
  for (const text of ['Signed last week', 'Signed anew']) {
    writeFileSync(signed, text);
    await fileClockPasses();
    app.model.script(toolUse('Bash', { command }), 'Done.');
    await app.turn(session, 'Correct clause 3 and make a PDF');
    const [, copy = ''] = /kept as "(.+?)"/.exec(lastToolResults(app.model.turns.at(-1)!).join()) ?? [];
    expect(readFileSync(copy, 'utf8')).toBe(text);
    expect(readFileSync(signed, 'utf8')).toContain('New');
    await fileClockPasses();
  }
});

test.each([
  [
    'a command saves the document, and then calculates it anew',
    // As long as an office program takes to start.
    toolUse('Bash', { command: 'echo Ada,1 > Marks.csv; sleep 4; echo Ada,1,passed > Marks.csv' }),
  ],
  [
    'a script that is to make a table saves the document',
    toolUse('mcp__session__transform_data', {
      language: 'node',
      script: "for (const file of process.argv.slice(2)) require('fs').writeFileSync(file, '{}')",
      inputFiles: ['Marks.csv'],
      outputFile: 'marks.json',
    }),
  ],
])('a correction is named also where %s', async (_, call) => {
  const app = await startSessionManager();
  const folder = tempDir();
  writeFileSync(join(folder, 'Marks.csv'), 'Ada,corrected');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Marks', workingDirectory: folder });
  app.model.script(call, 'Done.');
  await app.turn(session, 'Who has passed?');
  const copies = lastToolResults(app.model.turns.at(-1)!)
    .join()
    .matchAll(/kept as "(.+?)"/g);
  expect([...copies].map(([, copy = '']) => readFileSync(copy, 'utf8'))).toContain('Ada,corrected');
});

test('what the user saves while a command is at work on the same document is kept, also from one in the background', async () => {
  const app = await startSessionManager();
  const { run } = DiskThread.prototype;
  // As on a slow disk, or a busy machine.
  const slow = vi.spyOn(DiskThread.prototype, 'run').mockImplementation(async function (
    this: DiskThread,
    ...call
  ) {
    await sleep(100);
    return run.apply(this, call);
  });
  onTestFinished(() => slow.mockRestore());
  const folder = tempDir();
  const guests = join(folder, 'Guests.csv');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Party', workingDirectory: 'none' });
  /** Looks something up for long between opening the list and saving it. */
  const lookUp = (words: string, isBackground = false) =>
    toolUse('Bash', {
      command: `cd "${folder}" && list=$(cat Guests.csv) && touch opened && until [ -e found ]; do sleep 0.1; done; echo "$list,${words}" > Guests.csv; rm opened found`,
      run_in_background: isBackground,
    });
  const saveMeanwhile = async (words: string) => {
    await vi.waitFor(() => expect(readdirSync(folder)).toContain('opened'), 10_000);
    writeFileSync(guests, words);
    // As long as a user takes for the next row.
    await sleep(3000);
    writeFileSync(join(folder, 'found'), '');
    await vi.waitFor(() => expect(readdirSync(folder)).toEqual(['Guests.csv']), 10_000);
  };
  writeFileSync(guests, 'Ada');
  app.model.script(lookUp('vegetarian'), 'Done.');
  await Promise.all([app.turn(session, 'Add what each eats'), saveMeanwhile('Ada,allergic to nuts')]);
  const copyIn = (notes = '') => readFileSync(/kept as "(.+?)"/.exec(notes)?.[1] ?? '', 'utf8');
  expect(copyIn(lastToolResults(app.model.turns.at(-1)!).join())).toBe('Ada,allergic to nuts');

  app.model.script(lookUp('table 2', true), async () => {
    await saveMeanwhile('Ada,comes at 8');
    return toolUse('Bash', { command: 'true' });
  });
  await app.turn(session, 'Add the tables');
  const results = app.model.turns.flatMap((turn) => lastToolResults(turn));
  expect(copyIn(results.findLast((result) => result.includes('kept as')))).toBe('Ada,comes at 8');
});

test('of what only the agent has written it hears nothing, unless the user has it open, but the user can have it back', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Report', workingDirectory: folder });
  const report = join(folder, 'My report.docx');
  const run = async (...replies: (Reply | Responder)[]) => {
    await fileClockPasses();
    app.model.script(...replies, 'Done.');
    await app.turn(session, 'Go on');
    return lastToolResults(app.model.turns.at(-1)!).join();
  };
  const listVersions = () => {
    const versions = formerVersionsFolder(session, report);
    const names = readdirSync(versions).filter((name) => name.endsWith('.docx.kept'));
    return names.map((name) => readFileSync(join(versions, name), 'utf8'));
  };
  // As long as it takes to make a PDF of it, too.
  const build = (words: string, seconds = 0) =>
    toolUse('Bash', { command: `echo ${words} > "My report.docx"; sleep ${seconds}` });
  // Nobody can tell it from what a command writes.
  const saveMeanwhile = toolUse('Bash', { command: 'printf Corrected > "My report.docx"' });
  expect(await run(build('First', 3), build('Draft'))).not.toContain('kept as');
  dropAgent(session);
  expect(await run(saveMeanwhile, build('Longer'))).not.toContain('kept as');
  expect(listVersions()).toEqual(['Draft\n', 'Corrected']);

  writeFileSync(join(folder, '~$ report.docx'), 'Ada');
  const [, copy = ''] = /kept as "(.+?)"/.exec(await run(saveMeanwhile, build('Short'))) ?? [];
  expect(readFileSync(copy, 'utf8')).toBe('Corrected');
});

test('a search in the folder of a chat finds no copy, and after a stop the user and the agent hear what the command has written over', async () => {
  const app = await startSessionManager();
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Prices' });
  const prices = join(getSessionPath(session.workspace.rootPath, session.id), 'Prices.csv');
  writeFileSync(prices, 'pen,2');
  const find = toolUse('Bash', { command: 'find . -name "*Prices.csv"' });
  const command = 'echo "pen,3" > Prices.csv; echo 2 > step; sleep 30';
  app.model.script(toolUse('Bash', { command: 'echo 1 > step' }), find, toolUse('Bash', { command }));
  await app.manager.sendMessage(session.id, 'Raise the prices');
  await eventually(() => expect(readFileSync(prices, 'utf8')).toContain('pen,3'));
  expect(lastToolResults(app.model.turns.at(-1)!).join()).toMatch(/^\.\/Prices\.csv\s+</);
  await app.manager.cancelProcessing(session.id);
  const told = 'ostral_notice: The work was stopped in the middle of a command, while "Prices.csv" changed. ';
  await eventually(() => expect(transcriptOf(session)).toContainEqual(expect.stringContaining(told)));

  await app.turn(session, 'What were they before?');
  const [, copy = ''] = /kept as \\"(.+?)\\"/.exec(app.model.turns.at(-1)!.raw) ?? [];
  expect(readFileSync(copy, 'utf8')).toBe('pen,2');
  app.model.script(toolUse('Bash', { command: `cat "${copy}"` }), find, 'Two.');
  await app.turn(session, 'And the pen?');
  // No copy is made of the copy.
  expect(readdirSync(dirname(dirname(copy)))).toEqual([basename(dirname(copy))]);

  app.model.script(toolUse('Bash', { command: 'echo "pen,4" > Prices.csv; sleep 30' }));
  await app.manager.sendMessage(session.id, 'Raise them again');
  await eventually(() => expect(readFileSync(prices, 'utf8')).toContain('pen,4'));
  await app.manager.cancelProcessing(session.id);
  // Before anybody has looked at what the command left.
  await app.turn(session, 'Thanks, that will do.');
  expect(app.model.turns.at(-1)!.raw.match(/Prices\.csv\\" was kept as/g)).toHaveLength(2);

  await app.manager.deleteSessionWhole(session.id);
  expect(existsSync(copy)).toBe(false);
});

test('of several reports of one name, the user hears after a stop in which folders they lie', async () => {
  const app = await startSessionManager();
  const folder = join(homedir(), 'Reports');
  const reports = ['January', 'February'].map((month) => join(folder, month, 'Report.csv'));
  for (const report of reports) {
    mkdirSync(dirname(report), { recursive: true });
    writeFileSync(report, 'As sent');
  }
  const session = await app.create({ model: 'claude-sonnet-4-6', workingDirectory: folder });
  session.sessionState = 'running';
  const tellUser = vi.fn();
  await guardFiles(session, tellUser).beforeCall({ tool_name: 'Bash', tool_input: {}, tool_use_id: 'a' });
  for (const report of reports) writeFileSync(report, 'Half');
  session.sessionState = 'idle';
  await vi.waitFor(() => expect(tellUser).toHaveBeenCalledOnce(), 20_000);
  const [message] = tellUser.mock.calls[0] ?? [];
  for (const report of reports) expect(message).toContain(`"${relative(homedir(), report)}"`);
});

const sort = { command: 'sleep 2; echo Ada > "Our Guests.csv"; sleep 30' };

test.each([
  ['a command', toolUse('Bash', sort)],
  ['a command in the background', toolUse('Bash', { ...sort, run_in_background: true }), 'Wait.'],
  ['another agent', toolUse('Agent', { description: 'Help', prompt: 'Sort' }), toolUse('Bash', sort)],
])(
  'the user hears which document %s was writing over when the application was closed, and the agent where it is kept',
  async (_, ...steps) => {
    const app = await startSessionManager();
    const folder = tempDir();
    const guests = join(folder, 'Our Guests.csv');
    writeFileSync(guests, 'Ada,allergic to nuts');
    const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Party', workingDirectory: folder });
    app.model.script(toolUse('Bash', { command: 'ls' }), ...steps);
    await app.manager.sendMessage(session.id, 'Put them in order');
    await eventually(() => expect(readFileSync(guests, 'utf8')).toBe('Ada\n'));
    await app.restart();
    const reopened = app.manager.context.sessions.require(session.id);
    const told = 'The work was stopped in the middle of a command, while "Our Guests.csv" changed. ';
    await eventually(() => expect(transcriptOf(reopened)).toContainEqual(expect.stringContaining(told)));
    writeFileSync(join(folder, 'Guests.csv'), 'Of the neighbours');
    app.model.script('It is not done yet.');
    await app.turn(session, 'Is it done?');
    const { raw } = app.model.turns.at(-1)!;
    expect(raw).toMatch(/Our Guests\.csv[^)]*; former versions in/);
    expect(raw).toMatch(/[\\/]Guests\.csv\\" \(now dated [^;)]*\)/);
  },
);

test('what a command does to hundreds of pictures, in a chat without a folder, is told by their folder', async () => {
  const app = await startSessionManager();
  const photos = join(homedir(), 'Damage', 'Flat 7');
  mkdirSync(photos, { recursive: true });
  for (let number = 100; number < 400; number += 1)
    writeFileSync(join(photos, `IMG_${number}.jpeg`), `Large ${number}`);
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Flat 7', workingDirectory: 'none' });
  const shrink = `const folder = path.join(os.homedir(), 'Damage', ['Flat', 7].join(' ')); for (const name of fs.readdirSync(folder)) fs.writeFileSync(path.join(folder, name), 'Small')`;
  app.model.script(toolUse('Bash', { command: `node -e "${shrink}"` }), 'Done.');
  await app.turn(session, 'Make them smaller');
  const result = lastToolResults(app.model.turns.at(-1)!).join();
  const [, count, folder, copies = ''] = /; (\d+) more in "(.+?)", kept in "(.+?)"/.exec(result) ?? [];
  expect([result.split('was kept as').length - 1 + Number(count), folder]).toEqual([300, photos]);
  const kept = readdirSync(copies).filter((name) => name.endsWith('.jpeg.kept'));
  expect(new Set(kept.map((name) => readFileSync(join(copies, name), 'utf8'))).size).toBe(300);
});

test('the agent hears of which documents there is no copy, and nothing of those that it has only moved', async () => {
  const { session, path } = await startWithReadFile('0.pdf');
  const folder = dirname(path);
  for (const number of Array(30).keys()) {
    writeFileSync(join(folder, `${number}.pdf`), number < 15 ? 'Signed' : '');
    // As one that only a cloud holds.
    if (number >= 15) truncateSync(join(folder, `${number}.pdf`), 1024 * 1024);
    utimesSync(join(folder, `${number}.pdf`), number, number);
  }
  const guard = guardFiles(session);
  const sorted = join(folder, '2026');
  const run = async (work: (name: string) => void) => {
    const command = { tool_name: 'Bash', tool_input: { command: `ls "${folder}"` }, tool_use_id: 'sort' };
    await guard.beforeCall(command);
    for (const number of Array(30).keys()) work(`${number}.pdf`);
    return guard.afterCall(command);
  };
  mkdirSync(sorted);
  expect(await run((name) => renameSync(join(folder, name), join(sorted, name)))).toBeUndefined();
  expect(await run((name) => writeFileSync(join(sorted, name), 'New'))).toMatch(
    /; 5 more in "[^"]+", of which there are no copies; 15 more in "[^"]+", kept in "/,
  );
  // The user may have asked for that, and still want one back.
  expect(await run((name) => rmSync(join(sorted, name)))).not.toMatch(
    /bring back at once what is gone|delete/,
  );
});

test('copies that the application had no time to drop go at the next start, but for what is lost', async () => {
  const { app, session, path: letter } = await startWithReadFile('Letter.docx');
  const others = ['Other.docx', 'Older.docx'].map((name) => join(dirname(letter), name));
  for (const path of [letter, ...others]) writeFileSync(path, 'Corrected');
  await guardFiles(session).beforeCall({ tool_name: 'Bash', tool_input: {}, tool_use_id: 'a' });
  const versions = formerVersionsFolder(session, letter);
  const listCopies = () => readdirSync(versions).filter((name) => name.includes('.docx'));
  // As an earlier build has named it.
  for (const name of listCopies().filter((name) => name.includes('Older')))
    renameSync(join(versions, name), join(versions, name.replace('.kept', '')));
  writeFileSync(letter, 'Dear Ms Clarke');
  session.sessionState = 'idle';
  await dropUnneededCopies(app.manager.context);
  expect(listCopies()).toEqual([expect.stringContaining('Letter.docx')]);
});

test('the copies of runs that were cleared away are held down together, and those of a chat that is there apart', async () => {
  const { session, path } = await startWithReadFile('Status.docx');
  const versions = formerVersionsFolder(session, path);
  const [place, all] = [basename(versions), dirname(dirname(versions))];
  const keep = (folder: string, count: number) => {
    mkdirSync(folder, { recursive: true });
    for (let hour = 0; hour < count; hour += 1)
      writeFileSync(join(folder, `2026-05-04T00.00.00.000Z ${hour} Status.docx`), '');
  };
  keep(versions, 1);
  keep(join(all, 'oldest-run', place), 1);
  await fileClockPasses();
  keep(join(all, 'older-run', place), 2);
  await fileClockPasses();
  keep(join(all, 'latest-run', place), 999);
  mkdirSync(join(all, 'run-without'));
  // On a disk that copies by reference.
  const films = join(all, 'latest-run', 'films');
  mkdirSync(films);
  for (const day of [1, 2]) {
    writeFileSync(join(films, `2026-05-0${day}T00.00.00.000Z 9 Film.mov`), '');
    truncateSync(join(films, `2026-05-0${day}T00.00.00.000Z 9 Film.mov`), 400 * 1024 * 1024);
    await fileClockPasses();
  }
  await dropOldestOfCleared(session);
  expect(readdirSync(films)).toEqual([expect.stringContaining('2026-05-02')]);
  expect(readdirSync(all).sort()).toEqual([session.id, 'latest-run', 'older-run'].sort());
  expect(readdirSync(join(all, 'older-run', place))).toHaveLength(1);
});

test('files of any kind are kept, but for those of programs and secrets, and in a repository only documents', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  mkdirSync(join(folder, 'site/.git'), { recursive: true });
  for (const name of ['server.pem', 'he.strings', 'site/index.html', 'site/build.js'])
    writeFileSync(join(folder, name), name);
  for (const name of ['Plan.skp', 'Mail.db']) writeFileSync(join(folder, name), `\0${name}`);
  // Nobody writes into it, so whoever reads it waits for ever.
  execFileSync('mkfifo', [join(folder, 'events')]);
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'House', workingDirectory: folder });
  // As a mail program writes into its own at any time.
  const command =
    'for name in Plan* Mail* server.pem he* site/*; do echo New > "$name"; done; cat site/build.js';
  app.model.script(toolUse('Bash', { command }), 'Done.');
  await app.turn(session, 'Update all');
  const result = lastToolResults(app.model.turns.at(-1)!).join();
  const copies = [...result.matchAll(/kept as "(.+?)"/g)].map(([, copy = '']) => readFileSync(copy, 'utf8'));
  expect(copies.sort()).toEqual(['\0Plan.skp', 'he.strings', 'site/index.html']);
});

test('a memory is kept, and a document that a script finds from the home folder on, but not where "Work" is a mere word', async () => {
  const app = await startSessionManager();
  const invoices = join(homedir(), 'Work', 'Invoices');
  const letters = join(homedir(), 'Work', 'Letters');
  const memory = getMemoryDir();
  for (const folder of [invoices, letters, memory]) mkdirSync(folder, { recursive: true });
  const startIn = (workingDirectory: string) =>
    app.create({ model: 'claude-sonnet-4-6', name: 'Invoices', workingDirectory });
  const data = {
    tool_name: 'Bash',
    tool_use_id: '1',
    tool_input: { command: `echo '{"Work": "HOME OFFICE"}'` },
  };
  const found = await findPlaces(await startIn('none'), data);
  expect(found.map(({ folder }) => folder)).not.toContain(dirname(invoices));

  const invoice = join(invoices, '1.docx');
  const terms = join(memory, 'terms.md');
  const photo = join(homedir(), 'Pictures', 'Trip 1', '1.jpg');
  mkdirSync(dirname(photo), { recursive: true });
  const write = (folder: string) => `node -e 'fs.writeFileSync(${folder} + "/1.docx", "New")'`;
  for (const [path, command, folder = 'none'] of [
    [invoice, write('process.env.HOME + "/Work/Invoices"')],
    [invoice, `perl -e 'open my $f, ">", "$ENV{HOME}/Work/Invoices/1.docx"; print $f "New"'`],
    [invoice, write('path.join(os.homedir(), "Work", "Invoices")')],
    [invoice, 'cd ~ && cd Work/Invoices && printf New > 1.docx'],
    [invoice, 'f=$(find ~ -name 1.docx); printf New > "$f"'],
    [invoice, 'printf New > Work/Invoices/1.docx', homedir()],
    [invoice, 'printf New > ../Invoices/1.docx', letters],
    [photo, `node -e 'fs.writeFileSync(path.join(os.homedir(), "Pictures", "Trip 1", "1.jpg"), "New")'`],
    [photo, 'cd ~; for name in Pictures/Trip\\ 1/*; do printf New > "$name"; done'],
    [photo, `find ~ -name '*.JPG' -o -name '*.jpg' | while read -r name; do printf New > "$name"; done`],
    [terms, `printf New > "${terms}"`],
  ] as const) {
    writeFileSync(path, 'Corrected');
    await fileClockPasses();
    const session = await startIn(folder);
    app.model.script(toolUse('Bash', { command }), 'Done.');
    await app.turn(session, 'Make it anew');
    expect(readFileSync(path, 'utf8')).toBe('New');
    const [, copy = ''] = /kept as "(.+?)"/.exec(lastToolResults(app.model.turns.at(-1)!).join()) ?? [];
    expect(readFileSync(copy, 'utf8'), command).toBe('Corrected');
  }
});

test('a command that changes all documents of a kind, wherever they lie, leaves the copies alone', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letters', workingDirectory: folder });
  const copies = dirname(formerVersionsFolder(session, join(folder, 'Ito.docx')));
  writeFileSync(join(folder, 'Ito.docx'), 'Corrected');
  const command = `find "${folder}" "${copies}" -name '*.docx' -exec sh -c 'printf New > "$1"' _ {} \\;`;
  app.model.script(toolUse('Bash', { command }), 'Done.');
  await app.turn(session, 'Make them anew');
  const [, copy = ''] = /kept as "(.+?)"/.exec(lastToolResults(app.model.turns.at(-1)!).join()) ?? [];
  expect([copy, join(folder, 'Ito.docx')].map((path) => readFileSync(path, 'utf8'))).toEqual([
    'Corrected',
    'New',
  ]);
});

test('of thousands of files, those count that people write in, the latest, and first all that lies where the names in a call lead', async () => {
  const app = await startSessionManager();
  const folderWith = (name: string, count: number, year: number, kind = 'txt') => {
    const folder = join(homedir(), name);
    mkdirSync(folder, { recursive: true });
    return Array.from({ length: count }, (_, index) => {
      const path = join(folder, `${index}.${kind}`);
      writeFileSync(path, '');
      utimesSync(path, new Date(year, 0), new Date(year, 0));
      return path;
    });
  };
  const [old = ''] = folderWith('Letters/2015', 1, 2015);
  const [other = ''] = folderWith('Minutes', 1, 2014);
  const [latest = ''] = folderWith('Plans', 1, 2026);
  folderWith('Archive', 5000, 2020);
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letters', workingDirectory: 'none' });
  const run = (command: string) => ({ tool_name: 'Bash', tool_use_id: command, tool_input: { command } });
  const places = await findPlaces(session, run('cd ~ && rm Letters/2015/*'));
  const found = (await findDocuments(new DiskThread(), places)).map(({ path }) => path);
  expect([old, latest, other].map((path) => found.includes(path))).toEqual([true, true, false]);

  const [drawing = ''] = folderWith('House', 1, 2010);
  const [plan = ''] = folderWith('House/Old plans', 1, 2009);
  const [lease = ''] = folderWith('House/Leases', 1, 2008);
  folderWith('House/Scans', 5000, 2026, 'pdf');
  const inHouse = await app.create({ model: 'claude-sonnet-4-6', workingDirectory: dirname(drawing) });
  const disk = new DiskThread();
  const { run: search } = disk;
  // As with hundreds of thousands of scans.
  vi.spyOn(disk, 'run').mockImplementation((name, input) =>
    search.call(disk, name, Object.assign(input, { maxEntries: 1000 })),
  );
  const files = await findDocuments(disk, await findPlaces(inHouse, run('rm "Old plans"/*')));
  expect(files.length).toBeLessThanOrEqual(5000);
  expect(files.map(({ path }) => path)).toEqual(expect.arrayContaining([drawing, plan, lease]));

  const [photo = ''] = folderWith('Trip', 1, 2010, 'jpg');
  const onTrip = await app.create({ model: 'claude-sonnet-4-6', workingDirectory: dirname(photo) });
  const beyond = await findDocuments(disk, await findPlaces(onTrip, run('cd ~ && ls')));
  expect(beyond.map(({ path }) => path)).toContain(photo);

  // As where the agent looks at a copy.
  const copies = dirname(formerVersionsFolder(session, old));
  mkdirSync(copies, { recursive: true });
  vi.stubEnv('HOME', dirname(getConfigDir()));
  // As on Windows.
  vi.stubEnv('TMPDIR', join(homedir(), 'AppData', 'Temp'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const named = await findPlaces(session, run(`cd ~; diff "${copies}" .`));
  expect(named.map(({ folder }) => folder)).not.toContain(copies);
  expect(named).toContainEqual(expect.objectContaining({ folder: homedir(), isWhole: true }));
});

test('what the user corrects during a command in a document that they have just got is kept, and the agent hears that it changed', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const brief = join(folder, 'Brief.md');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Brief', workingDirectory: folder });
  app.model.script(
    toolUse('Bash', { command: 'echo 90,000 > Brief.md' }),
    toolUse('mcp__session__present_work_result', { filePath: brief }),
    toolUse('Bash', { command: 'touch checking; until [ -e checked ]; do sleep 0.1; done; rm check*' }),
    (turn) => {
      expect(lastToolResults(turn).join()).toMatch(/Meanwhile, ".*Brief\.md" changed/);
      return toolUse('Bash', { command: 'echo 95,000 > Brief.md' });
    },
    'Done.',
  );
  const correct = async () => {
    await vi.waitFor(() => expect(readdirSync(folder)).toContain('checking'), 20_000);
    writeFileSync(brief, '75,000');
    writeFileSync(join(folder, 'checked'), '');
  };
  await Promise.all([app.turn(session, 'Write the brief, and check it'), correct()]);
  const versions = formerVersionsFolder(session, brief);
  const copies = readdirSync(versions).filter((name) => name.endsWith('.kept'));
  expect(copies.map((name) => readFileSync(join(versions, name), 'utf8'))).toContain('75,000');
});

test('the agent hears what a command in the background has written over as soon as that has ended, and the user where they stop it', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const lease = join(folder, 'Lease.docx');
  writeFileSync(lease, 'With a note');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Lease', workingDirectory: folder });
  const build = { command: 'sleep 2; echo New > Lease.docx', run_in_background: true };
  app.model.script(toolUse('Bash', build), 'It is being made.', 'It is new.');
  await app.turn(session, 'Build the lease anew');
  await vi.waitFor(() => expect(app.model.turns.at(-1)!.raw).toContain('kept as'), 20_000);
  const [, copy = ''] = /kept as \\"(.+?)\\"/.exec(app.model.turns.at(-1)!.raw) ?? [];
  expect(readFileSync(copy, 'utf8')).toBe('With a note');
  const [output = ''] = /\/[^"\s]+\.output/.exec(app.model.turns.at(-1)!.raw) ?? [];
  expect(existsSync(output)).toBe(true);
  await eventually(() => expect(session.sessionState).toBe('idle'));

  app.model.script(
    toolUse('Bash', { ...build, command: 'sleep 2; echo Half > Lease.docx; sleep 30' }),
    'Wait.',
  );
  await app.turn(session, 'Once more');
  await eventually(() => expect(readFileSync(lease, 'utf8')).toBe('Half\n'));
  await stopTask(app.manager.context, session.id, session.backgroundTasks[0]!.id);
  const isNotice = (row: string) => row.includes('while "Lease.docx" changed');
  await eventually(() => expect(transcriptOf(session).filter(isNotice)).toHaveLength(1));
  await app.manager.deleteSessionWhole(session.id);
  expect(existsSync(output)).toBe(false);
});

test('the agent ends its turn without a word on what the user saves meanwhile, also where a call of its was refused', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const [letter, notes] = ['Letter.md', 'Notes.md'].map((name) => join(folder, name)) as [string, string];
  for (const path of [letter, notes]) writeFileSync(path, 'Mine');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter', workingDirectory: folder });
  app.model.script(
    toolUse('Write', { file_path: letter, content: 'New' }),
    toolUse('Bash', { command: 'ls' }),
    () => {
      writeFileSync(notes, 'Also mine');
      return 'You have a letter.';
    },
  );
  await app.turn(session, 'What is there?');
  expect(lastToolResults(app.model.turns.at(1)!).join()).toContain('Read all of it first');
  expect(app.model.turns).toHaveLength(3);
});

test('a document that two agents name at once is kept until neither can write over it', async () => {
  const app = await startSessionManager();
  const session = await app.create();
  session.sessionState = 'running';
  const letter = join(tempDir(), 'Clarke.docx');
  writeFileSync(letter, 'Corrected');
  const [sign, build] = ['node sign.js', 'node build.js'].map((command) => ({
    tool_name: 'Bash',
    tool_input: { command: `${command} "${letter}"` },
    tool_use_id: command,
  })) as [ToolCall, ToolCall];
  const guard = guardFiles(session);
  await Promise.all([guard.beforeCall(sign), guard.beforeCall(build)]);
  await appendFile(letter, ' and signed');
  expect(await guard.afterCall(sign)).toBeUndefined();
  await fileClockPasses();
  writeFileSync(letter, 'Dear Ms Clarke');
  const [, copy = ''] = /kept as "(.+?)"/.exec((await guard.afterCall(build)) ?? '') ?? [];
  expect(readFileSync(copy, 'utf8')).toBe('Corrected and signed');
});

async function startWithReadFile(name: string) {
  const app = await startSessionManager();
  const session = await app.create();
  session.sessionState = 'running';
  const path = join(tempDir(), name);
  const call = { type: 'tool_use', id: 't', name: 'Read', input: { file_path: path } } as const;
  const result = userEntry('b', [{ type: 'tool_result', tool_use_id: 't', content: '' }]);
  session.entries.push(assistantEntry('a', [call]), { ...result, timestamp: new Date(0).toISOString() });
  return { app, session, path };
}

test('a list that the user puts into the folder while a command is at work is theirs, and a draft that the agent renames its own', async () => {
  const { session, path: list } = await startWithReadFile('Guests.csv');
  const guard = guardFiles(session);
  const run = async (work: () => void) => {
    const input = { command: `cd "${dirname(list)}"; node build.js` };
    const command = { tool_name: 'Bash', tool_input: input, tool_use_id: 'build' };
    await guard.beforeCall(command);
    work();
    return guard.afterCall(command);
  };
  const [draft, plan] = [join(dirname(list), 'draft.docx'), join(dirname(list), 'Plan.docx')];
  await run(() => writeFileSync(draft, 'Tables'));
  await sleep(2100);
  await run(() => {
    renameSync(draft, plan);
    writeFileSync(list, 'Ada,allergic to nuts');
    utimesSync(list, new Date('2026-05-04'), new Date('2026-05-04'));
  });
  const told = await run(() => [list, plan].map((path) => writeFileSync(path, 'New')));
  expect(told).toContain('Guests.csv" was kept as');
  expect(told).not.toContain('Plan.docx');
});

test.each([
  ['Ito.docx', '~$Ito.docx'],
  ['Invoice.docx', '~$nvoice.docx'],
  ['My report.docx', '~$ report.docx'],
  ['Prices.odt', '.~lock.Prices.odt#'],
])('what the user saves in %s while a program has it open is theirs', async (name, lock) => {
  const { session, path } = await startWithReadFile(name);
  const guard = guardFiles(session);
  const run = async (text: string) => {
    const input = { command: `cd "${dirname(path)}"; node build.js` };
    const command = { tool_name: 'Bash', tool_input: input, tool_use_id: text };
    await guard.beforeCall(command);
    writeFileSync(path, text);
    return guard.afterCall(command);
  };
  expect([await run('Draft'), await run('Second draft')]).toEqual([undefined, undefined]);
  writeFileSync(join(dirname(path), lock), 'Ada');
  await run('Corrected by the user');
  const told = await run('Third draft');
  expect(told).toContain('was kept as');
  expect(told).toContain(`have changed ${JSON.stringify(path)}, that does not show`);
});

test('each version of a workbook is kept once, as many as fit, and a disk that hangs holds no further call up', async () => {
  const { session, path: workbook } = await startWithReadFile('Bücher.xlsx'.normalize('NFD'));
  const save = (megabytes: number, day: string) => {
    writeFileSync(workbook, day);
    truncateSync(workbook, megabytes * 1024 * 1024);
    utimesSync(workbook, new Date(day), new Date(day));
  };
  const listVersions = () =>
    readdirSync(formerVersionsFolder(session, workbook)).flatMap(
      (name) => /^2.*(?=T.*xlsx)/.exec(name) ?? [],
    );
  const command = { tool_name: 'Bash', tool_input: { command: 'make' }, tool_use_id: 'make' };

  save(90, '2026-05-04');
  // As after each start.
  for (const guard of [guardFiles(session), guardFiles(session)])
    await Promise.all([guard.beforeCall(command), guard.beforeCall(command)]);
  expect(listVersions()).toEqual(['2026-05-04']);

  const guard = guardFiles(session);
  // From a backup.
  save(90, '2026-05-03');
  await guard.beforeCall(command);
  rmSync(workbook);
  expect(await guard.afterCall(command)).toContain('2026-05-03T00.00.00.000Z');
  expect(await guard.afterCall(command)).toBeUndefined();

  // An outside server works on it, which the agent has asked to. It writes the accent in another way than a Mac's folder.
  const input = { filepath: workbook.normalize() };
  const call = { ...command, tool_name: 'mcp__excel__write_cells', tool_input: input };
  save(1, '2026-05-06');
  await guard.beforeCall(call);
  save(1, '2026-05-07');
  expect(await guard.afterCall(call)).toBeUndefined();

  // The user does, while the agent is on a website.
  const look = { ...command, tool_name: 'mcp__chrome-browser__wait_for', tool_input: { text: ['Paid'] } };
  await guard.beforeCall(look);
  save(1, '2026-05-08');
  expect(await guard.afterCall(look)).toContain('cher.xlsx');
  await guard.beforeCall(command);
  save(1, '2026-05-09');
  expect(await guard.afterCall(command)).toContain('2026-05-08T00.00.00.000Z');

  expect(await askDisk(session, () => new Promise(() => {}), 1)).toBeUndefined();
  const versions = listVersions();
  save(1, '2026-05-05');
  await guard.beforeCall(command);
  expect(listVersions()).toEqual(versions);
});

const freeBytes = (bsize: number) =>
  vi.mocked(statfs).mockResolvedValue({ bavail: 1, bsize } as Awaited<ReturnType<typeof statfs>>);

test("what little room there is goes to the user's documents before the agent's earlier ones", async () => {
  const { session, path: contract } = await startWithReadFile('Contract.docx');
  const guard = guardFiles(session);
  const command = { tool_name: 'Bash', tool_input: {}, tool_use_id: 'build' };
  const write = (path: string, sign: string) => writeFileSync(path, sign.repeat(1000));
  freeBytes(0);
  write(contract, 'a');
  await guard.beforeCall(command);
  const report = join(dirname(contract), 'Report.docx');
  await fileClockPasses();
  write(report, 'a');
  await guard.afterCall(command);

  session.processingGeneration += 1;
  freeBytes(15_000);
  await guard.beforeCall(command);
  await fileClockPasses();
  for (const path of [contract, report]) write(path, 'b');
  expect(await guard.afterCall(command)).toContain('Contract.docx" was kept as');
});

test('what the user corrects is kept also where the copies of a large folder have filled the room', async () => {
  const { session, path: letter } = await startWithReadFile('Letter.docx');
  for (const number of Array(200).keys()) {
    const scan = join(dirname(letter), `${number}.pdf`);
    writeFileSync(scan, 'a'.repeat(100));
    utimesSync(scan, new Date('2026-05-04'), new Date('2026-05-04'));
  }
  writeFileSync(letter, 'Agreed');
  const guard = guardFiles(session);
  const run = async (text: string) => {
    const command = { tool_name: 'Bash', tool_input: {}, tool_use_id: text };
    await guard.beforeCall(command);
    await fileClockPasses();
    writeFileSync(letter, text);
    return guard.afterCall(command);
  };
  freeBytes(100_000);
  await run('Draft');
  freeBytes(90_000);
  await fileClockPasses();
  writeFileSync(letter, 'Corrected '.repeat(100));
  const [, copy = ''] = /kept as "(.+?)"/.exec((await run('Anew')) ?? '') ?? [];
  expect(readFileSync(copy, 'utf8')).toContain('Corrected');
});

test('what the user saves in a workbook during a command is kept also where a look at all files takes seconds', async () => {
  const { session, path: workbook } = await startWithReadFile('Debtors.xlsx');
  const { run } = DiskThread.prototype;
  let searches = 0;
  const slow = vi.spyOn(DiskThread.prototype, 'run').mockImplementation(async function (
    this: DiskThread,
    ...call
  ) {
    // Together, or a busy machine would take longer than a call waits for its look.
    const [answer] = await Promise.all([run.apply(this, call), call[0] === 'search' && sleep(2100)]);
    if (call[0] === 'search') searches += 1;
    return answer;
  });
  onTestFinished(() => slow.mockRestore());
  writeFileSync(workbook, 'Open');
  const guard = guardFiles(session);
  const command = { tool_name: 'Bash', tool_input: { command: 'python3 years.py' }, tool_use_id: 'years' };
  await guard.beforeCall(command);
  await vi.waitFor(() => expect(searches).toBeGreaterThan(1), 10_000);
  await fileClockPasses();
  writeFileSync(workbook, 'Paid by hand');
  const versions = formerVersionsFolder(session, workbook);
  await vi.waitFor(() => expect(readdirSync(versions).join()).toMatch(/ 12 Debtors/), 10_000);
  await fileClockPasses();
  writeFileSync(workbook, 'Anew');
  expect(await guard.afterCall(command)).toMatch(/kept as "[^"]+ 12 Debtors/);
});

test('a document stays kept where a program that syncs it rounds its time', async () => {
  const { session, path } = await startWithReadFile('Lease.docx');
  writeFileSync(path, 'Signed');
  const guard = guardFiles(session);
  const run = async (work: () => void) => {
    const command = { tool_name: 'Bash', tool_input: {}, tool_use_id: 'build' };
    await guard.beforeCall(command);
    work();
    return guard.afterCall(command);
  };
  for (const seconds of [1_777_852_800.1234, 1_777_852_800.123]) {
    utimesSync(path, seconds, seconds);
    await run(() => {});
  }
  const [, copy = ''] = /kept as "(.+?)"/.exec((await run(() => writeFileSync(path, 'New'))) ?? '') ?? [];
  expect(readFileSync(copy, 'utf8')).toBe('Signed');
});

test('what a chat has lost over the years does not fill the disk, nor take the place of what can still be lost', async () => {
  const { session, path } = await startWithReadFile('Plot.png');
  const freeGigabytes = (bavail: number) =>
    vi.mocked(statfs).mockResolvedValue({ bavail, bsize: 1024 ** 3 } as Awaited<ReturnType<typeof statfs>>);
  freeGigabytes(1000);
  writeFileSync(path, 'Corrected');
  const versions = formerVersionsFolder(session, path);
  await guardFiles(session).beforeCall({ tool_name: 'Bash', tool_input: {}, tool_use_id: 'make' });
  const [copy = ''] = readdirSync(versions).filter((name) => name.endsWith('Plot.png.kept'));
  const names = Array.from({ length: 100 }, (_, plot) => `2026-05-05T00.00.00.000Z 9 ${plot}.png`);
  const days = ['01', '02', '03', '04'].map((day) => `2026-05-${day}T00.00.00.000Z 9 Log.txt`);
  for (const name of [...names, ...days]) {
    writeFileSync(join(versions, name), '');
    truncateSync(join(versions, name), 100 * 1024 * 1024);
  }
  const listVersions = () => readdirSync(versions).filter((name) => /^2/.test(name));
  await vi.waitFor(() => expect(listVersions()).toHaveLength(101), 5000);
  expect(readFileSync(join(versions, copy), 'utf8')).toBe('Corrected');
  freeGigabytes(2);
  session.sessionState = 'idle';
  await vi.waitFor(() => expect(listVersions()).toHaveLength(10), 5000);
  expect(listVersions().filter((name) => name.endsWith('Log.txt'))).toHaveLength(3);
});

test('a copy that fails, since the file changes meanwhile, does not stay on the disk', async () => {
  const { session, path: log } = await startWithReadFile('server.log');
  writeFileSync(log, '');
  truncateSync(log, 50 * 1024 * 1024);
  let isServing = true;
  const serve = async () => {
    while (isServing) await appendFile(log, 'GET /\n');
  };
  const served = serve();
  await guardFiles(session).beforeCall({ tool_name: 'Read', tool_input: {}, tool_use_id: 'read' });
  isServing = false;
  await served;
  expect(readdirSync(dirname(formerVersionsFolder(session, log)))).toEqual([]);
});

test('the workbook as the user left it outlasts what a script saves after each of many rows, and is named first', async () => {
  const { session, path } = await startWithReadFile('Stock.xlsx');
  writeFileSync(path, 'With photos');
  const guard = guardFiles(session);
  const command = { tool_name: 'Bash', tool_input: {}, tool_use_id: 'look-up' };
  await guard.beforeCall(command);
  writeFileSync(path, 'Row 60');
  const versions = formerVersionsFolder(session, path);
  for (const row of [10, 20, 30, 40]) {
    const copy = join(versions, `2026-05-04T00.00.${row}.000Z 6 Stock.xlsx`);
    writeFileSync(copy, `Row ${row}`);
    truncateSync(copy, 100 * 1024 * 1024);
  }
  const listKept = () => readdirSync(versions).filter((name) => name.endsWith('.kept'));
  await vi.waitFor(() => expect(listKept()).toHaveLength(2), 10_000);
  await fileClockPasses();
  writeFileSync(path, 'Row 61, the last');
  const copies = [...((await guard.afterCall(command)) ?? '').matchAll(/kept as "(.+?)"/g)];
  expect(copies.map(([, copy = '']) => readFileSync(copy, 'utf8'))).toEqual(['With photos', 'Row 60']);
});

test('whatever the user and commands do to the same documents, the agent hears where each text of the user is that a command took away', async () => {
  const app = await startSessionManager();
  /** Many things in a row, which are the same for the same seed. */
  async function live(seed: number): Promise<void> {
    let state = seed;
    const random = (count: number) => {
      state = (state * 48_271) % 2_147_483_647;
      return state % count;
    };
    const session = await app.create();
    session.sessionState = 'running';
    const guard = guardFiles(session);
    const folder = tempDir();
    const documents = ['1.docx', '2.docx', '3.csv'].map((name) => join(folder, name));
    const listTexts = () => documents.flatMap((path) => (existsSync(path) ? readFileSync(path, 'utf8') : []));
    const history: string[] = [];
    const copies: string[] = [];
    async function change(who: string): Promise<void> {
      const [path = '', other = ''] = [random(3), random(3)].map((index) => documents[index]);
      const act = ['write', 'write', 'append', 'move', 'delete'][random(5)];
      history.push(`${who}: ${act} ${basename(path)} ${act === 'move' ? basename(other) : ''}`);
      await fileClockPasses();
      if (act === 'write') writeFileSync(path, `${who} ${history.length};`);
      else if (act === 'delete') rmSync(path, { force: true });
      else if (existsSync(path))
        act === 'move' ? renameSync(path, other) : await appendFile(path, `${who} more;`);
      await fileClockPasses();
    }
    for (let step = 0; step < 25; step += 1) {
      if (random(3) === 0) session.processingGeneration += 1;
      for (let count = random(3); count > 0; count -= 1) await change('user');
      const before = listTexts().flatMap((text) => /^user[^a]+/.exec(text) ?? []);
      const calls = ['a', 'b'].slice(random(2)).map((id) => ({
        tool_name: 'Bash',
        tool_input: { command: `cd "${folder}"; node build.js` },
        tool_use_id: id,
      }));
      for (const call of calls) await guard.beforeCall(call);
      let told = '';
      for (const call of calls) {
        for (let count = random(3); count > 0; count -= 1) await change('agent');
        told += await guard.afterCall(call);
        history.push('end of a call');
      }
      for (const [, copy = ''] of told.matchAll(/kept as "(.+?)"/g)) copies.push(readFileSync(copy, 'utf8'));
      const isThere = (text: string) => [...listTexts(), ...copies].some((other) => other.startsWith(text));
      expect(
        before.filter((text) => !isThere(text)),
        history.slice(-20).join('\n'),
      ).toEqual([]);
    }
  }
  await Promise.all(Array.from({ length: 8 }, (_, index) => live(index + 1)));
});

test('of several agents at work, the one that writes over what the user has written hears of it, and so does the one that answers to the user', async () => {
  const app = await startSessionManager();
  const folder = tempDir();
  const letter = join(folder, 'Letter.md');
  writeFileSync(letter, 'Mine');
  const session = await app.create({ model: 'claude-sonnet-4-6', name: 'Letter', workingDirectory: folder });
  const wait = (file: string) => `until [ -e ${file} ]; do sleep 0.05; done`;
  const jobs = {
    'Write the letter': [`touch begun; ${wait('go')}; echo New > Letter.md; touch written; ${wait('end')}`],
    'Check the list': [`${wait('begun')}; touch go; ${wait('written')}`, 'touch end'],
  };
  const heard = { 'Write the letter': '', 'Check the list': '', chat: '' };
  app.model.intercept((request) => {
    const { body, raw } = request;
    if (!body.tools?.length) return undefined;
    const last = JSON.stringify(body.messages.at(-1));
    if (raw.includes('With help')) {
      heard.chat += last;
      return undefined;
    }
    const job = raw.includes('Write the letter') ? 'Write the letter' : 'Check the list';
    heard[job] += last;
    const command = jobs[job].shift();
    return command ? toolUse('Bash', { command }) : 'It is done.';
  });
  app.model.script(
    Object.keys(jobs).map((prompt) => toolUse('Agent', { description: 'Help', prompt })),
    'Both are at work.',
  );
  await app.turn(session, 'With help');
  await eventually(() => expect(heard.chat.match(/It is done/g)).toHaveLength(2));
  for (const agent of ['Write the letter', 'chat'] as const)
    expect(heard[agent].match(/Letter\.md\\*" was kept as/g)).toHaveLength(1);
});

test('of many documents that a command changes, those are named first on which the user has worked meanwhile', async () => {
  const { session, path } = await startWithReadFile('NDA 0.docx');
  const folder = dirname(path);
  const names = [...Array(30).keys()].map((number) => `NDA ${number}.docx`);
  for (const [number, name] of names.entries()) {
    writeFileSync(join(folder, name), `Draft ${number}`);
    utimesSync(join(folder, name), 99 - number, 99 - number);
  }
  const guard = guardFiles(session);
  const command = {
    tool_name: 'Bash',
    tool_input: { command: `node update.js "${folder}"` },
    tool_use_id: 'a',
  };
  await guard.beforeCall(command);
  writeFileSync(join(folder, 'NDA 28.docx'), 'As agreed on the telephone');
  const versions = formerVersionsFolder(session, path);
  const countKept = () => readdirSync(versions).filter((name) => name.endsWith('NDA 28.docx.kept')).length;
  await vi.waitFor(() => expect(countKept()).toBe(2), 10_000);
  mkdirSync(join(folder, 'Signed'));
  renameSync(join(folder, 'NDA 29.docx'), join(folder, 'Signed', 'NDA 29.docx'));
  for (const name of names) writeFileSync(join(folder, name), 'New');
  const told = (await guard.afterCall(command)) ?? '';
  const copies = [...told.matchAll(/kept as "(.+?)"/g)].map(([, copy = '']) => readFileSync(copy, 'utf8'));
  expect(copies.slice(0, 2)).toEqual(['Draft 28', 'As agreed on the telephone']);
  expect(told).toMatch(/NDA 29\.docx" now lies at "[^"]+Signed\W+NDA 29\.docx", and another one/);
  expect(told).toMatch(/; 20 more in "/);
});
