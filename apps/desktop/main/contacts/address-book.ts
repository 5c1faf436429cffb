/*
 * Finds the contact databases below a home directory and reads them one at a time through the
 * sqlite3 command-line tool. The paths from findAddressBooks go one by one into readAddressBook,
 * which runs the query, validates the printed JSON and keeps the people who can be reached. No
 * state is kept, and a failed run or rows of another shape reject the promise.
 */
import { existsSync, globSync } from 'node:fs';
import { join } from 'node:path';
import type { CommandRunner } from '@ostral/shared/process/command-runner';
import { z } from 'zod';

const SQLITE_TIMEOUT_MS = 10_000;
const DATABASE_NAME = 'AddressBook-v22.abcddb';

const CONTACTS_QUERY = `SELECT
  Z_PK AS card,
  TRIM(COALESCE(ZFIRSTNAME, '') || ' ' || COALESCE(ZLASTNAME, '')) AS name,
  COALESCE(ZORGANIZATION, '') AS org,
  COALESCE(ZJOBTITLE, '') AS title,
  (SELECT GROUP_CONCAT(DISTINCT ZFULLNUMBER) FROM ZABCDPHONENUMBER WHERE ZOWNER = record.Z_PK) AS phones,
  (SELECT GROUP_CONCAT(DISTINCT ZADDRESS) FROM ZABCDEMAILADDRESS WHERE ZOWNER = record.Z_PK) AS emails
FROM ZABCDRECORD AS record
WHERE ZFIRSTNAME IS NOT NULL OR ZLASTNAME IS NOT NULL
ORDER BY ZLASTNAME, ZFIRSTNAME`;

export interface AddressBookContact {
  /** The ids of the person's cards, which outlast every change of a card. */
  cards: string[];
  name: string;
  org: string;
  title: string;
  phones: string[];
  emails: string[];
}

const text = z.string().trim();
/**
 * GROUP_CONCAT gives null when a card has no entries and otherwise joins them with commas, so '+1
 * 1,+1 2' becomes two numbers and null an empty list.
 */
const list = z
  .string()
  .nullable()
  .transform((joined) =>
    (joined ?? '')
      .split(',')
      .map((part) => part.trim())
      .filter(Boolean),
  );
const rowsSchema = z.array(
  z.object({ card: z.number(), name: text, org: text, title: text, phones: list, emails: list }),
);

export function isReachable({ name, phones, emails }: AddressBookContact): boolean {
  return name !== '' && phones.length + emails.length > 0;
}

/** Each account has a database of its own, as have the contacts that are on this Mac alone. */
export function findAddressBooks(home: string): string[] {
  const cwd = join(home, 'Library/Application Support/AddressBook');
  // A glob promises no order, hence the sort. The last path is added unglobbed, so it may not
  // exist until the filter has checked it.
  return [...globSync(`Sources/*/${DATABASE_NAME}`, { cwd }).sort(), DATABASE_NAME]
    .map((path) => join(cwd, path))
    .filter((path) => existsSync(path));
}

/**
 * Row numbers repeat between databases, so a card's id is the database path and the number, as in
 * '<database>:5'.
 */
export async function readAddressBook(database: string, run: CommandRunner): Promise<AddressBookContact[]> {
  const { stdout, stderr, exitCode, timedOut } = await run(
    '/usr/bin/sqlite3',
    ['-json', database, CONTACTS_QUERY],
    {
      timeoutMs: SQLITE_TIMEOUT_MS,
    },
  );
  if (exitCode !== 0) throw new Error(timedOut ? 'sqlite3 timed out' : `sqlite3 failed: ${stderr.trim()}`);
  // For no rows the tool prints nothing at all.
  return rowsSchema
    .parse(JSON.parse(stdout.trim() || '[]'))
    .map(({ card, ...contact }) => ({
      ...contact,
      cards: [`${database}:${card}`],
      emails: contact.emails.map((email) => email.toLowerCase()),
    }))
    .filter(isReachable);
}
