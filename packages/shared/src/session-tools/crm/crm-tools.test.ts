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

test('rows merge across sessions by their first identifier', async () => {
  const first = await openSession();
  const second = await openSession({}, newScope(first.workspaceRootPath));
  await first.call('save_to_crm', {
    collection: '../Le ads',
    rows: [{ website: 'a.example', note: 'says "hi",\nbye', email: 'x@a.example' }, { note: 'anonymous' }],
  });
  await second.call('read_crm', { collection: 'leads' });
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
    '\uFEFFwebsite,note,email,constructor,domain\na.example,"says ""hi"",\nbye",,Acme,\n,anonymous,,,\n,another,,,\n,,,,b.example',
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

test.each([
  ['people', { name: 'Ada Ek' }, { name: 'Bo Ek' }, WEBSITE],
  ['a couple', { name: 'Jo Weiß' }, { name: 'Joe Weiss' }, WEBSITE],
  ['jobs', { company_name: 'Acme', title: 'Engineer' }, { company_name: 'Acme', title: 'Designer' }, WEBSITE],
  [
    'contacts',
    { company: 'Acme', contact: 'Jean', email: 'jean@acme.example' },
    { company: 'Acme', contact: 'Marie', email: 'marie@acme.example' },
    WEBSITE,
  ],
  ['products', { produit: 'Étagère', prix: '49 €' }, { produit: 'Table', prix: '99 €' }, WEBSITE],
  ['children', { kind: 'Mia' }, { kind: 'Lea' }, { elternteil: 'Eva Ek', email: 'ek@example.com' }],
  [
    'children below a parent',
    { parent: 'Eva Ek', child: 'Mia' },
    { parent: 'Eva Ek', child: 'Lea' },
    { class: '3b', email: 'ek@example.com' },
  ],
  [
    'children above a name',
    { child: 'Mia', parent_name: 'Eva Ek' },
    { child: 'Lea', parent_name: 'Eva Ek' },
    { email: 'ek@example.com' },
  ],
  [
    'children below a name',
    { name: 'Eva Ek', child: 'Mia' },
    { name: 'Eva Ek', child: 'Lea' },
    { email: 'ek@example.com' },
  ],
])('%s with one address stay apart and are found again', async (_, one, other, common) => {
  const { call } = await openSession();
  const save = (row: object) => call('save_to_crm', { collection: 'leads', rows: [{ ...row, ...common }] });
  await save(one);
  expect((await save(other)).text).toContain('1 new rows added, 2 total rows');
  expect((await save(one)).text).toContain('1 existing rows updated, 2 total rows');
});

test('the staff of a whole company are saved without holding up the application', {
  timeout: 10_000,
}, async () => {
  const { call } = await openSession();
  const rows = Array.from({ length: 600 }, (_, index) => ({
    name: `Jo Weiß${index}`,
    website: 'acme.example',
  }));
  expect((await call('save_to_crm', { collection: 'staff', rows })).text).toContain('600 total rows');
});

test.each([
  [
    { company: 'Acme', status: 'new', website: 'acme.example', city: 'Bonn' },
    { company: 'Acme Inc.', status: 'won', website: 'https://www.acme.example/', city: 'Berlin' },
    ['- acme.example: company "Acme", status "new", city "Bonn"'],
  ],
  [
    { found: '2026-05-03', company: 'Acme', email: 'info@acme.example', website: 'acme.example' },
    { found: '2026-05-04', company: 'Acme', email: 'sales@acme.example', website: 'acme.example' },
    ['- Acme: found "2026-05-03", email "info@acme.example"'],
  ],
  [
    { name: 'José Cruz', email: 'jc@acme.example', title: 'CTO' },
    { name: 'Cruz, Jose', email: 'jc@acme.example', title: 'CEO', linkedin_url: 'in/jc' },
    ['- jc@acme.example: name "José Cruz", title "CTO"'],
  ],
  [
    { name: 'Jonas Weiß', email: 'weiss@example.com' },
    { name: 'Jonas Weiss', email: 'weiss@example.com', income: '3,200 €' },
    ['- weiss@example.com: name "Jonas Weiß"'],
  ],
  [
    { name: 'Mueller, Isil', email: 'im@example.com' },
    { name: 'Işıl Müller', email: 'im@example.com' },
    ['- im@example.com: name "Mueller, Isil"'],
  ],
  [
    { tenant: 'Jonas Weiß', email: 'weiss@example.com', rent: '900' },
    { email: 'weiss@example.com', rent: '950' },
    ['- Jonas Weiß: rent "900"'],
  ],
  [
    { since: '2025', name: 'Jonas Weiß', title: 'Tenant', flat: '2', email: 'weiss@example.com' },
    { since: '2026', name: 'Jonas Weiß', title: 'Caretaker', flat: '3', email: 'weiss@example.com' },
    ['- Jonas Weiß: since "2025", title "Tenant", flat "2"'],
  ],
  [
    { name: 'Ada', linkedin_url: 'in/ada', email: 'ada@ek.example' },
    { linkedin_url: 'in/ada', email: 'N/A' },
    null,
  ],
])('a saved row is found again and the agent told what it said (%#)', async (before, after, replaced) => {
  const { call } = await openSession();
  await call('save_to_crm', { collection: 'leads', rows: [before] });
  const { text } = await call('save_to_crm', { collection: 'leads', rows: [after] });
  expect(text).toContain('1 existing rows updated, 1 total rows');
  expect(text.match(/^- .*/gm)).toEqual(replaced);
});

test('what the user has corrected, cleared or deleted in a list stays so until the agent knows it', async () => {
  const { call, workspaceRootPath } = await openSession();
  const file = join(workspaceRootPath, 'crm', 'people.csv');
  const save = async (...rows: object[]) => (await call('save_to_crm', { collection: 'people', rows })).text;
  const ada = { name: 'Ada', email: 'ada@example.com', phone: '1', status: 'new' };
  const bo = { ...ada, name: 'Bo', email: 'bo@example.com' };
  const di = { ...ada, name: 'Di', email: 'di@example.com' };
  await save(ada, bo, di);
  const own = 'name,email,phone,status\nAda,ada@example.com,1,won\nBo,bo@example.com,,new';
  writeFileSync(file, own);

  const again = [{ ...ada, status: 'asked' }, bo, di];
  const text = await save(...again, { name: 'Ed' });
  expect(text.match(/^- .*/gm)).toEqual([
    '- Ada: email "ada@example.com", phone "1", status "won"',
    '- Bo: email "bo@example.com", phone "", status "new"',
    '- Di: no longer there under this name and address',
  ]);
  expect(text).toContain('1 new rows added, 3 total rows');
  expect(readFileSync(file, 'utf8')).toBe(`\uFEFF${own}\nEd,,,`);
  expect(await save(...again)).toContain('1 new rows added, 2 existing rows updated, 4 total rows');

  const { call: callOther } = await openSession({}, newScope(workspaceRootPath));
  const saveOther = async (row: object) =>
    (await callOther('save_to_crm', { collection: 'people', rows: [row] })).text;
  const withCity = { name: ada.name, email: ada.email, city: 'Bonn' };
  expect(await saveOther(withCity)).toContain('1 existing rows updated');
  expect(await saveOther(ada)).toMatch(/^These rows were not saved.*- Ada: .*status "asked", city "Bonn"/s);
  expect(await saveOther(ada)).toContain('1 existing rows updated');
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
  expect(text).toContain('- A: plan "old"\n- B: plan "old"');
  expect(readFileSync(join(workspaceRootPath, 'crm', 'licences.csv'), 'utf8')).toBe(
    '\uFEFFseat,plan,website\nA,new,acme.example\nB,new,acme.example',
  );
});

test('companies without a website stay apart, whatever stands in its place', async () => {
  const { call } = await openSession();
  const save = (company: string, website: string) =>
    call('save_to_crm', { collection: 'companies', rows: [{ company, website }] });
  await save('Acme', 'N/A');
  expect((await save('Bolt', 'N/A')).text).toContain('2 total rows');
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

test('a table that a German spreadsheet program has saved keeps its semicolons', async () => {
  const { saved } = await openLeads('\uFEFFname;city\r\n"Ek; Ada";Bonn, Berlin', { name: 'Bo' });
  expect(saved.toString()).toBe('\uFEFFname;city\n"Ek; Ada";"Bonn, Berlin"\nBo;');
});

test('a table whose headings the user has written anew keeps them', async () => {
  const { saved } = await openLeads('Name,LinkedIn URL,E-mail\nBo,in/bo,', {
    name: 'Bo',
    linkedin_url: 'in/bo',
    email: 'bo@a.example',
  });
  expect(saved.toString()).toBe('\uFEFFName,LinkedIn URL,E-mail\nBo,in/bo,bo@a.example');
});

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
  const save = (name: string) => call('save_to_crm', { collection: 'leads', rows: [{ name }] });
  await save('Ada');
  chmodSync(file, 0o444);
  const answer = await save('Bo');
  chmodSync(file, 0o644);
  expect(answer).toMatchObject({ isError: true, text: expect.stringContaining('write-protected') });
  expect(readFileSync(file, 'utf8')).not.toContain('Bo');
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

test.runIf(process.platform === 'win32')(
  'a save waits for a spreadsheet program, keeps what the user changes there, and holds nothing else up',
  async () => {
    const { call, workspaceRootPath } = await openSession();
    const save = (website: string) => call('save_to_crm', { collection: 'leads', rows: [{ website }] });
    await save('a.example');
    const path = join(workspaceRootPath, 'crm', 'leads.csv');
    const spreadsheet = openSync(path, 'a');
    setTimeout(() => {
      appendFileSync(spreadsheet, '\nb.example');
      closeSync(spreadsheet);
    }, 200);
    await save('c.example');
    expect(readFileSync(path, 'utf8')).toBe('\uFEFFwebsite\na.example\nb.example\nc.example');
  },
);
