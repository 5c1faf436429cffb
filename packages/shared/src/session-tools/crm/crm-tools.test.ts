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

const WEBSITE = { website: 'acme.example' };
const COMPANY_PAGE = { linkedin_url: 'https://www.linkedin.com/company/acme' };

test.each([
  ['people', { name: 'Ada Ek' }, { name: 'Bo Ek' }, WEBSITE],
  ['people whose profile is unknown', { name: 'Ada' }, { name: 'Bo' }, COMPANY_PAGE],
  ['contacts', { contact_name: 'Ada' }, { contact_name: 'Bo' }, { company: 'Acme', ...WEBSITE }],
  ['mailboxes', { email: 'ada@acme.example' }, { email: 'bo@acme.example' }, WEBSITE],
  ['a family', { name: 'Ada Ek' }, { name: 'Bo Ek' }, { email: 'info@ek.example' }],
  ['jobs', { job_title: 'Engineer' }, { job_title: 'Senior engineer' }, { company: 'Acme', ...COMPANY_PAGE }],
  ['events', { event: 'Fair' }, { event: 'Talk' }, WEBSITE],
  ['branches', { business_name: 'Acme Berlin' }, { business_name: 'Acme Bonn' }, WEBSITE],
  [
    'posts',
    { post_url: 'l.example/1' },
    { post_url: 'l.example/2' },
    { name: 'Ada', linkedin_url: 'in/ada' },
  ],
  ['invoices', { invoice_no: '17' }, { invoice_no: '18' }, { name: 'Acme', email: 'pay@acme.example' }],
  ['calls', { date: '2026-12-01' }, { date: '2026-12-02' }, { name: 'Ada', email: 'ada@acme.example' }],
  ['a person and the company', { name: 'Ada', linkedin_url: 'in/ada' }, { status: 'won' }, WEBSITE],
  [
    'a job with a page',
    { linkedin_url: 'linkedin.com/jobs/view/1' },
    { salary: '1' },
    { title: 'Engineer', ...WEBSITE },
  ],
  ['branches by address', { address: '1 Oak St' }, { address: '2 Oak St' }, { name: 'Acme', ...WEBSITE }],
])('%s of one company or person stay apart and are found again', async (_, one, other, common) => {
  const { call } = await openSession();
  const save = (row: object) => call('save_to_crm', { collection: 'leads', rows: [{ ...row, ...common }] });
  await save(one);
  expect((await save(other)).text).toContain('1 new rows added, 2 total rows');
  expect((await save(one)).text).toContain('1 existing rows updated, 2 total rows');
});

test('rows that are listed at once stay apart by any column, and each is found again', async () => {
  const { call, workspaceRootPath } = await openSession();
  const save = (plan: string, ...seats: string[]) => {
    const rows = seats.map((seat) => ({ seat, plan, website: 'acme.example' }));
    return call('save_to_crm', { collection: 'licences', rows });
  };
  await save('old', 'A', 'B');
  const { text } = await save('new', 'A', 'B');
  expect(text).toContain('2 existing rows updated, 2 total rows');
  expect(text).toContain('- A: plan was "old"\n- B: plan was "old"');
  expect(readFileSync(join(workspaceRootPath, 'crm', 'licences.csv'), 'utf8')).toBe(
    'seat,plan,website\nA,new,acme.example\nB,new,acme.example',
  );
});

test('what one person wrote stays apart when it is listed at once', async () => {
  const { call } = await openSession();
  const rows = ['Hello', 'Goodbye'].map((post) => ({ author: 'Ada', linkedin_url: 'in/ada', post }));
  expect((await call('save_to_crm', { collection: 'posts', rows })).text).toContain('2 total rows');
});

test('the agent is told of new rows that may only correct a saved one', async () => {
  const { call } = await openSession();
  const save = async (...rows: object[]) =>
    (await call('save_to_crm', { collection: 'suppliers', rows })).text.match(/^- .*/gm);
  const glass = { name: 'Glass', website: 'glass.example' };
  const wood = { name: 'Wood', website: 'wood.example' };
  const first = [
    { ...glass, city: 'Bonn' },
    { ...wood, contact: 'Eva' },
    { name: 'Steel' },
    { name: 'Steel' },
  ];
  expect(await save(...first)).toBeNull();
  expect(
    await save(
      { ...glass, city: 'Kiel' },
      { ...wood, contact: 'Ida' },
      { name: 'Steel', website: 'steel.example' },
      { name: 'Cork', website: 'glass.example' },
    ),
  ).toEqual(['- Glass, glass.example, Kiel', '- Wood, wood.example, Ida', '- Steel, steel.example']);
});

test('people without a profile stay apart, whatever stands in its place', async () => {
  const { call } = await openSession();
  const rows = ['N/A', 'N/A', 'not found', 'not found', '-', '-'].map((linkedin_url, index) => ({
    name: `Ek ${index}`,
    linkedin_url,
  }));
  expect((await call('save_to_crm', { collection: 'people', rows })).text).toContain('6 total rows');
});

test.each([
  [
    { name: 'José Cruz', website: 'acme.example', email: 'info@acme.example' },
    { name: 'Cruz, Jose', website: 'acme.example', email: 'jc@acme.example' },
  ],
  [
    { name: 'Ada Ek', email: 'ada@acme.example', title: 'CTO', location: 'Bonn' },
    { name: 'Ada Ek', email: 'ada@acme.example', title: 'CEO', location: 'Berlin' },
  ],
  [
    { name: 'Ada Ek', linkedin_url: 'https://uk.linkedin.com/in/ada/?trk=x' },
    { name: 'Ada Lovelace', linkedin_url: 'https://www.linkedin.com/in/ada' },
  ],
  [
    { name: 'Ada Ek', linkedin_url: 'linkedin.com/in/ada', title: 'CTO' },
    { linkedin_url: 'linkedin.com/in/ada', title: 'CEO' },
  ],
  [
    { startup: 'Acme', website: 'acme.example', status: 'new' },
    { website: 'acme.example', status: 'won' },
  ],
  [
    { company: 'Acme', website: 'acme.example' },
    { company: 'Acme', website: 'acme.example', linkedin_url: 'linkedin.com/company/acme' },
  ],
  [
    { name: 'Ada Ek', linkedin_url: 'in/ada', email: 'ada@acme.example' },
    { name: 'Ada Ek', email: 'ada@acme.example', phone: '1' },
  ],
  [
    { name: 'Acme', website: 'acme.example', location: 'London, UK', address: 'N/A' },
    { name: 'Acme Inc.', website: 'acme.example', location: 'London, England', address: '1 Oak St' },
  ],
])('who has moved on, or is written otherwise, is found again (%#)', async (before, after) => {
  const { call } = await openSession();
  await call('save_to_crm', { collection: 'leads', rows: [before] });
  expect((await call('save_to_crm', { collection: 'leads', rows: [after] })).text).toContain(
    '1 existing rows updated, 1 total rows',
  );
});

test('what was found once is kept when it is not found again, and cleared only by an empty text', async () => {
  const { call, workspaceRootPath } = await openSession();
  const save = (row: object) =>
    call('save_to_crm', { collection: 'people', rows: [{ name: 'Ada', linkedin_url: 'in/ada', ...row }] });
  await save({ email: 'ada@ek.example', phone: '1', fax: 'N/A' });
  await save({ email: 'N/A', phone: '', fax: '-' });
  expect(readFileSync(join(workspaceRootPath, 'crm', 'people.csv'), 'utf8')).toBe(
    'name,linkedin_url,email,phone,fax\nAda,in/ada,ada@ek.example,,N/A',
  );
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

test('a table whose columns the user has put in another order still keeps its rows apart', async () => {
  const row = { startup: 'Bo', status: 'new', website: 'fair.example' };
  expect((await openLeads('status,startup,website\nnew,Ada,fair.example', row)).answer.text).toContain(
    '2 total rows',
  );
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
