import { copyFileSync, existsSync, readFileSync, statSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { tempDir } from '@ostral/testkit/temp-dir';
import { expect, test } from 'vitest';
import { FAMILIES } from '../families';
import { Database } from './database';

const PAGE = 4096;

test('a change that could not be committed is gone, and the next one is kept', () => {
  const path = join(tempDir(), 'backend.sqlite');
  const tables = [
    {
      name: 'notes',
      migrations: [
        `CREATE TABLE notes (id INTEGER PRIMARY KEY, text TEXT);
         CREATE TABLE links (note INTEGER REFERENCES notes DEFERRABLE INITIALLY DEFERRED);`,
      ],
    },
  ];
  const db = Database.open(path, tables);
  const addNote = (text: string) => db.run('INSERT INTO notes (text) VALUES (?)', text);
  // Like a full disk, a broken reference shows only as the outermost transaction is committed.
  const breakAtCommit = () => db.run('INSERT INTO links VALUES (99)');

  expect(() =>
    db.transaction(() => {
      addNote('lost');
      db.transaction(breakAtCommit);
    }),
  ).toThrow(/constraint/i);
  db.transaction(() => {
    addNote('kept');
    expect(() =>
      db.transaction(() => {
        addNote('undone');
        throw new Error('changed my mind');
      }),
    ).toThrow('changed my mind');
  });
  db.close();
  expect(Database.open(path, tables).all('SELECT text FROM notes')).toEqual([{ text: 'kept' }]);
});

test('what was deleted is not left in the file', () => {
  const path = join(tempDir(), 'backend.sqlite');
  const db = Database.open(path, [{ name: 'notes', migrations: ['CREATE TABLE notes (text TEXT)'] }]);
  db.run('INSERT INTO notes VALUES (?)', 'a private word '.repeat(1000));
  db.run('DELETE FROM notes');
  db.close();
  expect(readFileSync(path).includes('private')).toBe(false);
});

test('whichever page is damaged, the backend opens with tables that it can read', async () => {
  const folder = tempDir();
  const intact = join(folder, 'intact.sqlite');
  const first = Database.open(intact, FAMILIES);
  const names = first.all<{ name: string }>("SELECT name FROM sqlite_schema WHERE type = 'table'");
  first.close();

  for (let page = 0; page < statSync(intact).size / PAGE; page++) {
    const path = join(folder, `${page}.sqlite`);
    copyFileSync(intact, path);
    const file = await open(path, 'r+');
    await file.write(Buffer.alloc(PAGE, 0xa5), 0, PAGE, page * PAGE);
    await file.close();
    const db = Database.open(path, FAMILIES);
    for (const { name } of names) db.all(`SELECT * FROM "${name}"`);
    db.close();
    expect(existsSync(db.damagedFile ?? '')).toBe(true);
  }
});
