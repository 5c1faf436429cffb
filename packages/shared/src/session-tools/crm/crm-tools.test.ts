/*
 * Drives save_to_crm and read_crm through the `call` of a test session and compares both the
 * answer to the agent and the exact text of the CSV file, byte-order mark included. Sessions
 * opened with `newScope` on the same workspace path share the CSV folder, yet each has its own
 * record of the rows its agent has seen, so they stand for separate chats. Where a test needs a
 * file that the tools did not write, it puts one on disk first, mostly through `openLeads`, and
 * then saves to it.
 */
import {
  appendFileSync,
  chmodSync,
  closeSync,
  mkdirSync,
  openSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { newScope, openSession } from '../session-tools.fixture';

// The name "../Le ads" is lowercased and stripped to "leads", so both sessions work on one file.
test('rows merge across sessions by their first identifier', async () => {
  const first = await openSession();
  const second = await openSession({}, newScope(first.workspaceRootPath));
  await first.call('save_to_crm', {
    collection: '../Le ads',
    rows: [{ website: 'a.example', note: 'says "hi",\nbye', email: 'x@a.example' }, { note: 'anonymous' }],
    names: ['website'],
  });
  // Without this read, the second session would not have seen the saved email, and clearing it
  // below would be held back.
  await second.call('read_crm', { collection: 'leads' });
  const rows: object[] = [
    { website: ' https://www.A.example/', email: '', constructor: 'Acme' },
    { note: 'another' },
    { domain: 'b.example' },
    { domain: 'B.example' },
  ];

  const names = ['website', 'domain'];
  expect((await second.call('save_to_crm', { collection: 'leads', rows, names })).text).toContain(
    '2 new rows added, 2 existing rows updated, 4 total rows in "leads".',
  );
  expect(readFileSync(join(first.workspaceRootPath, 'crm', 'leads.csv'), 'utf8')).toBe(
    '\uFEFFwebsite,note,email,constructor,domain\na.example,"says ""hi"",\nbye",,Acme,\n,anonymous,,,\n,another,,,\n,,,,b.example',
  );
  expect((await first.call('read_crm', { collection: 'leads', limit: 2 })).text).toMatch(
    /^\*\*leads\*\* — 4 rows.*anonymous[ |]+\n\n\(Showing 2 of 4 rows\)/s,
  );
  expect((await first.call('read_crm', { collection: 'jobs' })).text).toBe(
    'No "jobs" collection found. Available collections: leads.',
  );
  // Nothing is left of ".." once the characters that a name may not have are gone, so there is no
  // file to read.
  expect((await first.call('read_crm', { collection: '..' })).isError).toBe(true);
});

const WEBSITE = { website: 'acme.example' };
const MAILBOX = { email: 'ek@example.com' };

// Each case has two rows with the same website or email whose names are close: one more letter,
// one differing column out of two, a suffix, a sign as in "C++" and "C#", or swapped digits in a
// date. A comparison that drops too much would merge them.
test.each([
  [['name'], { name: 'Jo Weiß' }, { name: 'Joe Weiss' }, WEBSITE],
  [['Firma', 'Kontakt'], { Firma: 'Acme', Kontakt: 'Jean' }, { Firma: 'Acme', Kontakt: 'Marie' }, WEBSITE],
  [['name', 'child'], { name: 'Eva', child: 'Mia' }, { name: 'Eva', child: 'Lea' }, MAILBOX],
  [['name'], { name: 'Eva Ek' }, { name: 'Eva Ek jun.' }, MAILBOX],
  [['курс'], { курс: 'C++' }, { курс: 'C#' }, WEBSITE],
  [['date'], { date: '2026-01-02' }, { date: '2026-02-01' }, MAILBOX],
])(
  'rows with one address and another %s stay apart and are found again',
  async (names, one, other, common) => {
    const { call } = await openSession();
    const save = (row: object) => call('save_to_crm', { collection: 'leads', rows: [row], names });
    await save({ ...one, ...common });
    // A total of 2 shows that the shared address alone did not make the second row an update of
    // the first.
    expect((await save({ ...other, ...common })).text).toContain('1 new rows added, 2 total rows');
    // In any order of the columns.
    expect((await save({ ...common, ...one })).text).toContain('1 existing rows updated, 2 total rows');
  },
);

test('the agent hears that it has named no column', async () => {
  const { call } = await openSession();
  const rows = [{ nom: 'Ada', ...WEBSITE }];
  // The row has "nom" but the call names "name". Accepting it would leave nothing to tell rows
  // with the same website apart.
  expect(await call('save_to_crm', { collection: 'leads', rows, names: ['name'] })).toMatchObject({
    isError: true,
    text: expect.stringContaining('no column "name"'),
  });
});

// All 600 rows share one website, so only the names tell them apart, and the cost of comparing
// them shows here if it grows too fast.
test('the staff of a whole company are saved without holding up the application', {
  timeout: 10_000,
}, async () => {
  const { call } = await openSession();
  const rows = Array.from({ length: 600 }, (_, index) => ({
    name: `Jo Weiß${index}`,
    website: 'acme.example',
  }));
  const { text } = await call('save_to_crm', { collection: 'staff', rows, names: ['name'] });
  expect(text).toContain('600 total rows');
});

// The third element lists what the agent must be told was replaced. "ACME" and the longer URL
// count as the same name and website, so only the date and status are listed. "Isil Mueller" finds
// "Işıl Müller", but the spelling is a replaced value, while the new income replaces nothing.
// "N/A" for an email is not reported as replacing the saved address.
test.each([
  [
    { found: '2026-05-03', name: 'Acme', status: 'new', website: 'acme.example' },
    { name: 'ACME', website: 'https://www.acme.example/', found: '2026-05-04', status: 'won' },
    ['- Acme, acme.example: found "2026-05-03", status "new"'],
  ],
  [
    { name: 'Işıl Müller', email: 'im@example.com' },
    { name: 'Isil Mueller', email: 'im@example.com', income: '3,200 €' },
    ['- Işıl Müller, im@example.com: name "Işıl Müller"'],
  ],
  [
    { name: 'Ada', linkedin_url: 'in/ada', email: 'ada@ek.example' },
    { name: 'Ada', linkedin_url: 'in/ada', email: 'N/A' },
    null,
  ],
])('a saved row is found again and the agent told what it said (%#)', async (before, after, replaced) => {
  const { call } = await openSession();
  const save = (row: object) => call('save_to_crm', { collection: 'leads', rows: [row], names: ['name'] });
  await save(before);
  const { text } = await save(after);
  expect(text).toContain('1 existing rows updated, 1 total rows');
  // `match` gives null, not an empty list, when no line starts with a dash, hence the null in the
  // third case.
  expect(text.match(/^- .*/gm)).toEqual(replaced);
});

test('what the user has corrected, cleared or deleted in a list stays so until the agent knows it', async () => {
  const { call, workspaceRootPath } = await openSession();
  const file = join(workspaceRootPath, 'crm', 'people.csv');
  const names = ['name'];
  const save = async (...rows: object[]) =>
    (await call('save_to_crm', { collection: 'people', rows, names })).text;
  const ada = { name: 'Ada', email: 'ada@example.com', phone: '1', status: 'new' };
  const bo = { ...ada, name: 'Bo', email: 'bo@example.com' };
  const di = { ...ada, name: 'Di', email: 'di@example.com' };
  await save(ada, bo, di);
  // The user's version: Ada's status is now "won", Bo's phone is cleared and Di's row is gone.
  const own = 'name,email,phone,status\nAda,ada@example.com,1,won\nBo,bo@example.com,,new';
  writeFileSync(file, own);

  // All three differ from what the session last saved, so they are held back, while Ed is new and
  // goes in: Ada, Bo and Ed make 3 rows.
  const again = [{ ...ada, status: 'asked' }, bo, di];
  const text = await save(...again, { name: 'Ed' });
  expect(text.match(/^- .*/gm)).toEqual([
    '- Ada, ada@example.com: phone "1", status "won"',
    '- Bo, bo@example.com: phone "", status "new"',
    '- Di, di@example.com: no longer there',
  ]);
  expect(text).toContain('1 new rows added, 3 total rows');
  expect(readFileSync(file, 'utf8')).toBe(`\uFEFF${own}\nEd,,,`);
  // The refusal has shown the agent the current state, so the same rows now pass: Ada and Bo are
  // updated, and Di is added again as the fourth.
  expect(await save(...again)).toContain('1 new rows added, 2 existing rows updated, 4 total rows');

  // This session has seen nothing of the list. Adding a city takes nothing away and is accepted,
  // but putting "new" in place of the status "asked" is refused once, and accepted after the
  // answer has shown it.
  const { call: callOther } = await openSession({}, newScope(workspaceRootPath));
  const saveOther = async (row: object) =>
    (await callOther('save_to_crm', { collection: 'people', rows: [row], names })).text;
  const withCity = { name: ada.name, email: ada.email, city: 'Bonn' };
  expect(await saveOther(withCity)).toContain('1 existing rows updated');
  expect(await saveOther(ada)).toMatch(/^These rows were not saved.*- Ada, .*status "asked", city "Bonn"/s);
  expect(await saveOther(ada)).toContain('1 existing rows updated');
});

// By company alone, Jean and Marie would be one row, and the later would overwrite the earlier.
// With the contact as well, the two equal Marie rows fall together and 2 remain.
test('names that do not tell the contacts of a company apart are refused before one takes the place of another', async () => {
  const { call } = await openSession();
  const rows = ['Jean', 'Marie', 'Marie'].map((contact) => ({ company: 'Acme', contact, ...WEBSITE }));
  const save = (...names: string[]) => call('save_to_crm', { collection: 'leads', rows, names });
  expect(await save('company')).toMatchObject({
    isError: true,
    text: expect.stringContaining('Acme, acme.example: two rows that differ'),
  });
  expect((await save('company', 'contact')).text).toContain('2 total rows');
});

// "N/A" is no address, so having it in common must not link Acme and Bolt.
test('companies without a website stay apart, whatever stands in its place', async () => {
  const { call } = await openSession();
  const save = (company: string, website: string) =>
    call('save_to_crm', { collection: 'companies', rows: [{ company, website }], names: ['company'] });
  await save('Acme', 'N/A');
  expect((await save('Bolt', 'N/A')).text).toContain('2 total rows');
});

/**
 * Puts a file in place as the user would have left it, then saves one row without reading first,
 * and only then reads. `saved` stays a Buffer so that content which is not UTF-8 can be compared
 * byte for byte.
 */
async function openLeads(content: string | Buffer, row: object = { name: 'Bo' }) {
  const session = await openSession();
  const file = join(session.workspaceRootPath, 'crm', 'leads.csv');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  const answer = await session.call('save_to_crm', { collection: 'leads', rows: [row], names: ['name'] });
  const shown = await session.call('read_crm', { collection: 'leads' });
  return { answer, saved: readFileSync(file), shown: shown.text };
}

test('a table that a German spreadsheet program has saved keeps its semicolons', async () => {
  // The comma in "Bonn, Berlin" gets quotes although the separator is a semicolon, and the CRLF
  // line end becomes a plain newline.
  const { saved } = await openLeads('\uFEFFname;city\r\n"Ek; Ada";Bonn, Berlin', { name: 'Bo' });
  expect(saved.toString()).toBe('\uFEFFname;city\n"Ek; Ada";"Bonn, Berlin"\nBo;');
});

test('a table whose headings the user has written anew keeps them', async () => {
  // The keys "linkedin_url" and "email" find the columns "LinkedIn URL" and "E-mail", so no
  // columns are added. Bo's email cell was empty, so filling it needs no earlier read.
  const { saved } = await openLeads('Name,LinkedIn URL,E-mail\nBo,in/bo,', {
    name: 'Bo',
    linkedin_url: 'in/bo',
    email: 'bo@a.example',
  });
  expect(saved.toString()).toBe('\uFEFFName,LinkedIn URL,E-mail\nBo,in/bo,bo@a.example');
});

// Each case pairs the reason with a file that would not survive being parsed and written again. In
// the last one the closing quotation mark is followed by more text, so the cell does not count as
// a quoted one.
test.each([
  ['not saved as UTF-8', Buffer.from('name\nRené', 'latin1')],
  ['two columns called "name"', 'name,name\nAda,Lovelace'],
  ['text in a column without a heading', 'name,\nAda,x'],
  ['text in a column without a heading', 'name\nAda,x'],
  ['not separated by commas', 'name\temail\nAda\ta@example.com'],
  ['a quotation mark', 'size,note\n5" pipe,6" pipe'],
  ['a quotation mark', 'size (in "),note\n5,pipe'],
  ['a quotation mark', 'note\n"We will call you back on Monday, or on Tuesday" said Bo'],
])('a file with a loss to fear (%s) is not saved over, nor shown as whole', async (reason, content) => {
  const { answer, saved, shown } = await openLeads(content);
  expect(shown).toContain(reason);
  expect(answer).toMatchObject({ isError: true, text: expect.stringContaining(reason) });
  expect(saved).toEqual(Buffer.from(content));
});

test('a write-protected file stays as it is', async () => {
  const { call, workspaceRootPath } = await openSession();
  const file = join(workspaceRootPath, 'crm', 'leads.csv');
  const save = (name: string) =>
    call('save_to_crm', { collection: 'leads', rows: [{ name }], names: ['name'] });
  await save('Ada');
  chmodSync(file, 0o444);
  const answer = await save('Bo');
  // Made writable again before anything is asserted, so that a failing assertion leaves no
  // read-only file behind.
  chmodSync(file, 0o644);
  expect(answer).toMatchObject({ isError: true, text: expect.stringContaining('write-protected') });
  expect(readFileSync(file, 'utf8')).not.toContain('Bo');
});

test('a column has a name, which is no formula either', async () => {
  const { call } = await openSession();
  const save = (row: object) =>
    call('save_to_crm', { collection: 'leads', rows: [row], names: Object.keys(row) });
  expect((await save({ '': 'x' })).text).toBe('Error saving to CRM: Every column needs a name.');
  // The leading apostrophe makes a spreadsheet program take the heading as text instead of running
  // it.
  await save({ '=WEBSERVICE(A1)': 'x' });
  expect((await call('read_crm', { collection: 'leads' })).text).toContain("| '=WEBSERVICE(A1) |");
});

test('a file from a spreadsheet program keeps its byte-order mark and formulas, and gets no new ones', async () => {
  // The formula already in the file is the user's own and stays as it is. The one that arrives
  // through the tool gets an apostrophe in front.
  const { saved } = await openLeads('\uFEFFname,note\r\nRené,"=A1&""b"",c"\r\n', { name: '=WEBSERVICE(A1)' });
  expect(saved.toString()).toBe(`\uFEFFname,note\nRené,"=A1&""b"",c"\n'=WEBSERVICE(A1),`);
});

test.runIf(process.platform === 'win32')(
  'a save waits for a spreadsheet program, keeps what the user changes there, and holds nothing else up',
  async () => {
    const { call, workspaceRootPath } = await openSession();
    const save = (website: string) =>
      call('save_to_crm', { collection: 'leads', rows: [{ website }], names: ['website'] });
    await save('a.example');
    const path = join(workspaceRootPath, 'crm', 'leads.csv');
    // The open handle stands for the spreadsheet program. The timer that closes it can fire only
    // if the waiting save leaves the event loop free, so a blocking wait would never end.
    // "b.example" must come before "c.example", which shows that the file was read after the
    // release.
    const spreadsheet = openSync(path, 'a');
    setTimeout(() => {
      appendFileSync(spreadsheet, '\nb.example');
      closeSync(spreadsheet);
    }, 200);
    await save('c.example');
    expect(readFileSync(path, 'utf8')).toBe('\uFEFFwebsite\na.example\nb.example\nc.example');
  },
);
