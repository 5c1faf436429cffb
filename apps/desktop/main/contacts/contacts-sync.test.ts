/*
 * Runs the whole sync against real SQLite files in a fresh home and checks the contacts file that
 * results. Before each test two accounts are created, one empty and one with five cards; the tests
 * then edit the file or the databases between syncs. What one sync knows of the one before comes
 * from disk, since the helper builds a new ContactsSync each time.
 */
import { existsSync, mkdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { CommandRunner } from '@ostral/shared/process/command-runner';
import {
  getContactsFilePath,
  healContactsFile,
  writeContactsFile,
} from '@ostral/shared/prompts/contacts-file';
import { readContactsTable } from '@ostral/shared/prompts/prompt-templates';
import { freshHome } from '@ostral/testkit/fresh-home';
import { beforeEach, expect, test, vi } from 'vitest';
import { ContactsSync } from './contacts-sync';
import { migrateOldContactsCache } from './legacy-cache';

let home: string;

/**
 * Returns the database open, so the caller has to close it, by close() or with a using
 * declaration.
 */
function createAddressBook(account: string): DatabaseSync {
  const folder = join(home, 'Library/Application Support/AddressBook', account);
  mkdirSync(folder, { recursive: true });
  const db = new DatabaseSync(join(folder, 'AddressBook-v22.abcddb'));
  db.exec(`
    CREATE TABLE ZABCDRECORD (Z_PK, ZFIRSTNAME, ZLASTNAME, ZORGANIZATION, ZJOBTITLE);
    CREATE TABLE ZABCDPHONENUMBER (ZOWNER, ZFULLNUMBER);
    CREATE TABLE ZABCDEMAILADDRESS (ZOWNER, ZADDRESS);`);
  return db;
}

/**
 * Changes card 5 of the icloud account, the Ada Yonath who has a number but no address.
 */
function changeNumber(phone: string): void {
  using db = new DatabaseSync(
    join(home, 'Library/Application Support/AddressBook/Sources/icloud/AddressBook-v22.abcddb'),
  );
  db.prepare('UPDATE ZABCDPHONENUMBER SET ZFULLNUMBER = ? WHERE ZOWNER = 5').run(phone);
}

beforeEach(() => {
  home = freshHome();
  // The old cache is looked for in the config directory, which is why the last test can put
  // contacts.jsonl straight into home.
  vi.stubEnv('OSTRAL_CONFIG_DIR', home);
  // The first account has no contacts.
  createAddressBook('Sources/exchange').close();
  using db = createAddressBook('Sources/icloud');
  // Cards 2 and 5 share a name but no number or address, so they count as two people. Card 3 has
  // no personal name and card 4 nothing to reach it by, so neither gets into the file.
  db.exec(`
    INSERT INTO ZABCDRECORD VALUES (1, 'ada', 'Lovelace', NULL, NULL), (2, 'Ada', 'Yonath', 'Lab', 'Chemist | Chair'),
      (3, NULL, NULL, 'Pizzeria', NULL), (4, 'Unreachable', NULL, NULL, NULL), (5, 'Ada', 'Yonath', NULL, NULL);
    INSERT INTO ZABCDPHONENUMBER VALUES (1, '+1 1'), (1, '+1 2'), (3, '+1 3'), (5, '+1 5');
    INSERT INTO ZABCDEMAILADDRESS VALUES (2, 'Yonath@Example.com');`);
});

/**
 * Takes the database and the query from the arguments after '-json' and runs that same query
 * through node:sqlite, so the SQL itself is tested too.
 */
const sqliteTool: CommandRunner = async (_command, [, database = '', query = '']) => {
  using db = new DatabaseSync(database);
  return { stdout: JSON.stringify(db.prepare(query).all()), stderr: '', exitCode: 0, timedOut: false };
};

const sync = () => new ContactsSync({ showCapabilityBlockNotification() {} }, sqliteTool).syncContacts();

test('a sync adds people and numbers, and loses nothing that only the file knew', async () => {
  const own = '---\nname: My people\n---\n';
  const tooWide = '| Cy | Cy Lo | a | b | c | d | e | f | g | h |';
  writeContactsFile(
    `${own}| Ada | Ada Lovelace | +1 9, +12 | ada@example.com | Friend\n${tooWide}\n| Bo | Bo Yu | | | x \\| y | | | | |\n`,
  );
  await sync();
  // The repair comes before the checks, so they also show that it keeps the rows which the sync
  // wrote.
  healContactsFile();
  const text = readFileSync(getContactsFilePath(), 'utf8');
  expect(text).toContain(tooWide);
  expect(text.startsWith(own)).toBe(true);
  // '+1 2' is not added because '+12' is the same number apart from the space. The mention 'Ada'
  // is taken, so the first Ada Yonath goes by her whole name and the second by name and number.
  expect(readContactsTable().rows).toMatchObject([
    { mention: 'Ada', phone: '+1 9, +12, +1 1', email: 'ada@example.com', relationship: 'Friend' },
    { mention: 'Bo', relationship: 'x | y', context: '' },
    { mention: 'Ada Yonath', phone: '', email: 'yonath@example.com', context: 'Lab — Chemist | Chair' },
    { mention: 'Ada Yonath (+1 5)', canonicalName: 'Ada Yonath', phone: '+1 5', email: '' },
  ]);
});

test('what was deleted or corrected since the last sync stays so, and what is new is added to its own person', async () => {
  await sync();
  const rows = () => readContactsTable().rows.map(({ mention, phone }) => `${mention}: ${phone}`);
  expect(rows()).toEqual(['ada: +1 1, +1 2', 'Ada Yonath: ', 'Ada Yonath (+1 5): +1 5']);
  const path = getContactsFilePath();
  // utimesSync takes seconds and mtimeMs gives milliseconds, so 1 reads back as 1000. That it is
  // still 1000 after the sync shows that an unchanged address book leaves the file unwritten.
  utimesSync(path, 1, 1);
  await sync();
  expect(statSync(path).mtimeMs).toBe(1000);
  const text = readFileSync(path, 'utf8');
  // Plays the user, who deletes one of ada's numbers and the whole row of the Ada Yonath with the
  // address.
  writeContactsFile(text.replace('+1 1, +1 2', '+1 1').replace(/^\| Ada Yonath \| .*\n/m, ''));

  // '+15' equals the '+1 5' of card 5, so the new card joins that person and brings '+1 6' to the
  // existing row.
  using db = createAddressBook('Sources/google');
  db.exec(`
    INSERT INTO ZABCDRECORD VALUES (1, 'Ada', 'Yonath', NULL, NULL), (2, 'Cy', NULL, NULL, NULL);
    INSERT INTO ZABCDPHONENUMBER VALUES (1, '+15'), (1, '+1 6'), (2, '+1 7');`);
  await sync();
  // The deleted number and the deleted row's address were stamped by the earlier syncs, so they
  // count as old and are not added again.
  expect(rows()).toEqual(['ada: +1 1', 'Ada Yonath (+1 5): +1 5, +1 6', 'Cy: +1 7']);

  // '+1 7' was stamped at the last sync and is now gone from the address book, so it leaves the
  // row as '+1 8' comes in.
  db.exec(`UPDATE ZABCDPHONENUMBER SET ZFULLNUMBER = '+1 8' WHERE ZOWNER = 2`);
  await sync();
  expect(rows()).toContain('Cy: +1 8');
});

test('a card of the name of two people whom it does not reach is neither of them', async () => {
  const people = ['| Ada (client) | Ada Lovelace | +1 7 |', '| Ada (aunt) | Ada Lovelace | +1 8 |'];
  writeContactsFile(people.join('\n'));
  await sync();
  // With two rows of the name, the name alone decides nothing and a shared number is needed. '+1
  // 1' and '+1 2' are in neither row, so the card gets a third one. The slice cuts off the two Ada
  // Yonaths that follow.
  expect(
    readContactsTable()
      .rows.map(({ phone }) => phone)
      .slice(0, 3),
  ).toEqual(['+1 7', '+1 8', '+1 1, +1 2']);
});

test('one of two people of a name keeps their row when all that reached them has changed', async () => {
  await sync();
  const path = getContactsFilePath();
  // Fills the empty relationship cell of the row with '+1 5', so that the checks can tell which
  // row was kept.
  writeFileSync(path, readFileSync(path, 'utf8').replace(/(\| \+1 5 \| *\|) *\|/, '$1 Tenant |'));
  using db = createAddressBook('Sources/google');
  // This card has the row number 5 as well, but in another database. Because the path is part of a
  // card's id, it is not taken for the tenant's card.
  db.exec(
    `INSERT INTO ZABCDRECORD VALUES (5, 'Ada', 'Yonath', NULL, NULL); INSERT INTO ZABCDPHONENUMBER VALUES (5, '+1 6')`,
  );
  changeNumber('+1 8');
  await sync();
  expect(readContactsTable().rows.slice(1)).toMatchObject([
    { phone: '', email: 'yonath@example.com', relationship: '' },
    { mention: 'Ada Yonath (+1 8)', phone: '+1 8', relationship: 'Tenant' },
    { phone: '+1 6', relationship: '' },
  ]);
});

test('a person whose number and address are on two cards keeps their rows when the number changes', async () => {
  await sync();
  // The first row belongs to both cards, to card 2 by its address and to card 5 by its number.
  // Merging card 2 removes the outdated '+1 5', so card 5 must have been matched to the row before
  // that. Ada Lovelace stays away because her numbers are already stamped.
  writeContactsFile(
    '| Ada | Ada Yonath | +1 5 | yonath@example.com | Tenant |\n| My tenant | Ada Yonath | +1 5 |\n',
  );
  changeNumber('+1 8');
  await sync();
  expect(readContactsTable().rows).toMatchObject([
    { phone: '+1 8', email: 'yonath@example.com', relationship: 'Tenant' },
    { mention: 'My tenant', phone: '+1 8' },
  ]);
});

test('a refusal asks for Full Disk Access once in a run', async () => {
  const showCapabilityBlockNotification = vi.fn();
  // Both databases refuse in both syncs, which makes four failures but one notification. The flag
  // belongs to the instance, so this test shares one.
  const refuse = async () => ({
    stdout: '',
    stderr: 'Error: authorization denied',
    exitCode: 1,
    timedOut: false,
  });
  const sync = new ContactsSync({ showCapabilityBlockNotification }, refuse);
  await sync.syncContacts();
  await sync.syncContacts();
  expect(showCapabilityBlockNotification).toHaveBeenCalledOnce();
});

test('an old cache is folded in and deleted', () => {
  // The line that is no JSON is skipped, and the fields missing from the other one count as empty.
  writeFileSync(join(home, 'contacts.jsonl'), 'broken\n{"name":"Grace Hopper","phones":["+1 4"]}\n');
  migrateOldContactsCache();
  expect(readFileSync(getContactsFilePath(), 'utf8')).toContain('| Grace | Grace Hopper | +1 4 |');
  expect(existsSync(join(home, 'contacts.jsonl'))).toBe(false);
});
