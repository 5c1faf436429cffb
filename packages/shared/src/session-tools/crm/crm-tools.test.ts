import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { newScope, openSession } from '../session-tools.fixture';

test('rows merge across sessions by their first identifier', async () => {
  const first = await openSession();
  const second = await openSession({}, newScope(first.workspaceRootPath));
  await first.call('save_to_crm', {
    collection: '../Le ads',
    rows: [{ website: 'a.example', note: 'says "hi",\nbye', email: 'x@a.example' }, { note: 'anonymous' }],
  });
  const rows: object[] = [
    { website: ' https://www.A.example/', email: '', constructor: 'Acme' },
    { note: 'another' },
    { domain: 'b.example' },
    { domain: 'B.example' },
  ];

  expect((await second.call('save_to_crm', { collection: 'leads', rows })).text).toContain(
    '2 new rows added, 2 existing rows updated, 4 total rows in "leads".',
  );
  expect(readFileSync(join(first.workspaceRootPath, 'crm', 'leads.csv'), 'utf8')).toBe(
    'website,note,email,constructor,domain\n https://www.A.example/,"says ""hi"",\nbye",,Acme,\n,anonymous,,,\n,another,,,\n,,,,B.example',
  );
  expect((await first.call('read_crm', { collection: 'leads', limit: 2 })).text).toMatch(
    /^\*\*leads\*\* — 4 rows.*anonymous[ |]+\n\n\(Showing 2 of 4 rows\)/s,
  );
  expect((await first.call('read_crm', { collection: 'jobs' })).text).toBe(
    'No "jobs" collection found. Available collections: leads.',
  );
  expect((await first.call('read_crm', { collection: '..' })).isError).toBe(true);
});

test.each([
  ['name', ''],
  ['contact_name', ''],
  ['business_name', ''],
  ['company', ''],
  ['job_title', ''],
  ['email', '@acme.example'],
])(
  'people, branches and jobs that share the website of their company stay apart by %s',
  async (column, ending) => {
    const { call } = await openSession();
    const save = (...people: string[]) => {
      const rows = people.map((person) => ({ [column]: person + ending, website: 'acme.example' }));
      return call('save_to_crm', { collection: 'people', rows });
    };
    await save('Ada', 'Bo');
    expect((await save('ada', 'Cy')).text).toContain(
      '1 new rows added, 1 existing rows updated, 3 total rows',
    );
  },
);

test('people without a profile stay apart, whatever stands in its place', async () => {
  const { call } = await openSession();
  const rows = ['N/A', 'N/A', 'not found', 'not found', '-', '-'].map((linkedin_url, index) => ({
    name: `Ek ${index}`,
    linkedin_url,
  }));
  expect((await call('save_to_crm', { collection: 'people', rows })).text).toContain('6 total rows');
});

test('a person is found again under another address, and under another form of the name', async () => {
  const { call } = await openSession();
  const save = (...rows: object[]) => call('save_to_crm', { collection: 'people', rows });
  const website = 'acme.example';
  await save(
    { name: 'José Cruz', website, email: 'info@acme.example' },
    { name: 'Robert Ek', email: 'r@ek.example' },
  );
  const again = await save(
    { name: 'Cruz, Jose', website, email: 'jc@acme.example' },
    { name: 'Bob Ek', email: 'r@ek.example' },
  );
  expect(again.text).toContain('2 existing rows updated, 2 total rows');
});

test('a family that shares the address of its company stays apart', async () => {
  const { call } = await openSession();
  const rows = ['Ada Ek', 'Bo Ek'].map((name) => ({ name, email: 'info@ek.example' }));
  expect((await call('save_to_crm', { collection: 'people', rows })).text).toContain('2 total rows');
});

async function openLeads(content: string | Buffer, row: object = { name: 'Bo' }) {
  const session = await openSession();
  const file = join(session.workspaceRootPath, 'crm', 'leads.csv');
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  const answer = await session.call('save_to_crm', { collection: 'leads', rows: [row] });
  const shown = await session.call('read_crm', { collection: 'leads' });
  return { answer, saved: readFileSync(file), shown: shown.text };
}

test('a table whose headings the user has written anew keeps them', async () => {
  const { saved } = await openLeads('Name,LinkedIn URL,E-mail\nBo,in/bo,', {
    name: 'Bo',
    linkedin_url: 'in/bo',
    email: 'bo@a.example',
  });
  expect(saved.toString()).toBe('Name,LinkedIn URL,E-mail\nBo,in/bo,bo@a.example');
});

test.each([
  ['not saved as UTF-8', Buffer.from('name\nRené', 'latin1')],
  ['two columns called "name"', 'name,name\nAda,Lovelace'],
  ['text in a column without a heading', 'name,\nAda,x'],
  ['text in a column without a heading', 'name\nAda,x'],
  ['not separated by commas', 'name;email\nAda;a@example.com'],
  ['a quotation mark', 'size,note\n5" pipe,6" pipe'],
  ['a quotation mark', 'size (in "),note\n5,pipe'],
  ['a quotation mark', 'note\n"We will call you back on Monday, or on Tuesday" said Bo'],
])('a file with a loss to fear (%s) is not saved over, nor shown as whole', async (reason, content) => {
  const { answer, saved, shown } = await openLeads(content);
  expect(shown).toContain(reason);
  expect(answer).toMatchObject({ isError: true, text: expect.stringContaining(reason) });
  expect(saved).toEqual(Buffer.from(content));
});

test('a column has a name, which is no formula either', async () => {
  const { call } = await openSession();
  const save = (row: object) => call('save_to_crm', { collection: 'leads', rows: [row] });
  expect((await save({ '': 'x' })).text).toBe('Error saving to CRM: Every column needs a name.');
  await save({ '=WEBSERVICE(A1)': 'x' });
  expect((await call('read_crm', { collection: 'leads' })).text).toContain("| '=WEBSERVICE(A1) |");
});

test('a file from a spreadsheet program keeps its byte-order mark and formulas, and gets no new ones', async () => {
  const { saved } = await openLeads('\uFEFFname,note\r\nRené,"=A1&""b"",c"\r\n', { name: '=WEBSERVICE(A1)' });
  expect(saved.toString()).toBe(`\uFEFFname,note\nRené,"=A1&""b"",c"\n'=WEBSERVICE(A1),`);
});
