import { readFileSync } from 'node:fs';
import { join } from 'node:path';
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
    { website: ' A.example', email: '', constructor: 'Acme' },
    { note: 'another' },
    { domain: 'b' },
    { domain: 'B' },
  ];

  expect((await second.call('save_to_crm', { collection: 'leads', rows })).text).toContain(
    '2 new rows added, 2 existing rows updated, 4 total rows in "leads".',
  );
  expect(readFileSync(join(first.workspaceRootPath, 'crm', 'leads.csv'), 'utf8')).toBe(
    'website,note,email,constructor,domain\n A.example,"says ""hi"",\nbye",,Acme,\n,anonymous,,,\n,another,,,\n,,,,B',
  );
  expect((await first.call('read_crm', { collection: 'leads', limit: 2 })).text).toMatch(
    /^\*\*leads\*\* — 4 rows.*anonymous[ |]+\n\n\(Showing 2 of 4 rows\)/s,
  );
  expect((await first.call('read_crm', { collection: 'jobs' })).text).toBe(
    'No "jobs" collection found. Available collections: leads.',
  );
  expect((await first.call('read_crm', { collection: '..' })).isError).toBe(true);
});
