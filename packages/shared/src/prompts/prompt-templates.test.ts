/*
 * Runs the preparation of the memory folder against real files and checks what is left on disk.
 * The contacts tests write a file and read it back through the template reader, which migrates and
 * heals it on the way. That happens once per configuration folder, so the file must be written
 * before the first read. Each of these tests also formats the parsed text again and expects no
 * difference, which shows that healed text is stable. The last test calls the seeder directly,
 * once per simulated release.
 */
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { setUpWorkspace, writeFiles } from '../workspaces/workspace.fixture';
import { formatContactsRow, formatContactsTable, parseContactsTable } from './contacts-table';
import { seedDefaultMemories } from './default-memories';
import { readContactsTable, readPromptTemplate } from './prompt-templates';

test('a legacy contacts file is moved and healed into the current table', () => {
  const { configDir } = setUpWorkspace();
  // The header has six columns, but Cy's row has two cells and Bo's has seven, the extra one
  // mixing phone, e-mail and handle.
  const legacy = [
    '## People',
    '| Mention | Canonical Name | Role | Note | Confidence | Updated |',
    '|:---|---|---|---|---|---|',
    '| Cy | Cy Lo |',
    '| Al | Al Ng | boss | tall | high | 2026-01-02 |',
    '| AL | Al Ng | mentor | tall | | 2026-09-09 |',
    '| al | Al Bo | | | | 2026-01-01 |',
    '| Bo | Bo Yu | friend | gym | iMessage: +1 (555) 010-2030, email: bo@x.io, @bo | high | 2026-03-04 |',
  ];
  writeFiles(configDir, { 'prompts/RELATIONSHIP.md': legacy.join('\n') });

  const { rows } = readContactsTable();
  // The two "Al Ng" rows become one: the roles are joined, "tall" is kept once, "high" outlives
  // the empty cell and the later date wins. "al" for Al Bo clashes with that mention, so the full
  // name replaces it. Rows run from the newest date to the oldest, with the undated one last.
  expect(rows.map(formatContactsRow)).toEqual([
    '| Al | Al Ng |  |  | boss; mentor | tall |  | high | 2026-09-09 |',
    '| Bo | Bo Yu | +1 (555) 010-2030 | bo@x.io | friend | gym | @bo | high | 2026-03-04 |',
    '| Al Bo | Al Bo |  |  |  |  |  |  | 2026-01-01 |',
    '| Cy | Cy Lo |  |  |  |  |  |  |  |',
  ]);
  const text = readPromptTemplate('relationship');
  expect(formatContactsTable(parseContactsTable(text))).toBe(text);
  expect(existsSync(join(configDir, 'prompts/RELATIONSHIP.md'))).toBe(false);
  // A pipe within a cell survives the round trip, while a line break turns into a space, since a
  // row must stay on one line.
  const [row] = parseContactsTable(formatContactsRow({ ...rows[0]!, context: 'a|b\nc' })).rows;
  expect(row?.context).toBe('a|b c');
});

test('two people of one name stay two, with what reaches each of them', () => {
  const { configDir } = setUpWorkspace();
  // Rows one and three share a number, written as +49 151 and 0151. Rows two and four share an
  // address that differs only in case. The last two share a phone, and the empty name gives way to
  // "Maria Rossi".
  const rows = [
    '| Hans Weber | Hans Weber | +49 151 1234567 | hans@kanzlei.example | client |',
    '| Hans Weber | Hans Weber | | hw@example.com | tenant |',
    '| Hans Weber | Hans Weber | 0151 1234567 | | golf |',
    '| hans weber | hans weber | +49 160 2 | HW@example.com | |',
    '| Mom | | +39 06 1234567 | | |',
    '| Mom | Maria Rossi | +39 06 1234567 | | |',
  ];
  writeFiles(configDir, { 'memory/contacts.md': rows.join('\n') });
  const text = readPromptTemplate('relationship');
  expect(parseContactsTable(text).rows).toMatchObject([
    { mention: 'Hans Weber', email: 'hans@kanzlei.example', relationship: 'client; golf' },
    { mention: 'Hans Weber (hw@example.com)', phone: '+49 160 2', relationship: 'tenant' },
    { mention: 'Mom', canonicalName: 'Maria Rossi' },
  ]);
  expect(formatContactsTable(parseContactsTable(text))).toBe(text);
});

test('what the user writes beside the contacts stays', () => {
  const { configDir } = setUpWorkspace();
  const notes = '# Family\n\nAsk before texting Tom.\n\n    - never on Sundays';
  writeFiles(configDir, {
    'memory/contacts.md': `\uFEFF---\nname: People\n---\n\n${notes}\n\n| Mention | Canonical Name |\n|---|---|\n| Tom | Tom Oak |\n`,
  });
  const text = readPromptTemplate('relationship');
  // Without the m flag, ^ matches only at the very start, so the byte order mark must be gone. The
  // notes stood above the table and now follow it.
  expect(text).toMatch(/^---\nname: People\n[\s\S]*\| Tom \| Tom Oak \|.*\n\n# Family/);
  expect(text.endsWith(`${notes}\n`)).toBe(true);
  expect(formatContactsTable(parseContactsTable(text))).toBe(text);
});

test('a new release updates only the default memories that the user left alone', () => {
  const { configDir, resources } = setUpWorkspace();
  const memory = join(configDir, 'memory');
  const names = ['untouched.md', 'edited.md', 'deleted.md', 'own.md'];
  // The seeder is called directly because ensurePromptTemplates would run it only once for the
  // same configuration folder.
  const release = (text: string) => {
    for (const name of names) writeFiles(resources, { [`default-memories/${name}`]: text });
    seedDefaultMemories();
  };
  writeFiles(memory, { 'own.md': 'first' });
  release('first');
  writeFiles(memory, { 'edited.md': 'mine' });
  rmSync(join(memory, 'deleted.md'));
  release('second');

  const texts = names.map(
    (name) => existsSync(join(memory, name)) && readFileSync(join(memory, name), 'utf8'),
  );
  // The false stands for the deleted file, which does not come back. own.md had the very text of
  // the first release and still stays: being there before the first seeding counts, not its
  // content.
  expect(texts).toEqual(['second', 'mine', false, 'first']);
});
