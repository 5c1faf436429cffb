import { createHash } from 'node:crypto';
import {
  comparableEntry,
  isAmongEntries,
  listEntries,
  mentionWith,
} from '@ostral/shared/prompts/contact-entries';
import { writeContactsFile } from '@ostral/shared/prompts/contacts-file';
import { type ContactsRow, formatContactsTable } from '@ostral/shared/prompts/contacts-table';
import { readContactsTable } from '@ostral/shared/prompts/prompt-templates';
import type { AddressBookContact } from './address-book';

const keyOf = (name: string) => name.trim().toLowerCase();

const entriesOf = ({ phones, emails }: AddressBookContact) => [...phones, ...emails];

function isReachedBy(person: AddressBookContact, entries: readonly string[]): boolean {
  return entriesOf(person).some((entry) => isAmongEntries(entries, entry));
}

/**
 * The people behind the cards of one name. Often it is one person, but cards that share no number and no address may be
 * two people's, and a message to one must not reach the other.
 */
function joinCards(cards: readonly AddressBookContact[]): AddressBookContact[] {
  return cards.reduce<AddressBookContact[]>((people, card) => {
    const own = [...people.filter((person) => isReachedBy(person, entriesOf(card))), card];
    const person = {
      ...(own.find(({ org }) => org) ?? card),
      cards: own.flatMap(({ cards }) => cards),
      phones: [...new Set(own.flatMap(({ phones }) => phones))],
      emails: [...new Set(own.flatMap(({ emails }) => emails))],
    };
    return [...people.filter((other) => !own.includes(other)), person];
  }, []);
}

/** Repairing the table keeps one row per mention, so a second Anna goes by her whole name. */
function chooseMention(person: AddressBookContact, taken: ReadonlySet<string>): string {
  const { name } = person;
  const unique = mentionWith(name, entriesOf(person)[0] ?? '');
  return [name.split(' ')[0] || name, name].find((mention) => !taken.has(keyOf(mention))) ?? unique;
}

/** Stands for a number or an address of a name or a card. A search of the memory folder does not find them by it. */
const stampOf = (owner: string, entry: string) =>
  createHash('sha256')
    .update(`${keyOf(owner)}\n${comparableEntry(entry)}`)
    .digest('base64url');

export const stampEntries = (contacts: readonly AddressBookContact[]): string[] =>
  contacts.flatMap((contact) =>
    entriesOf(contact).flatMap((entry) =>
      [contact.name, ...contact.cards].map((owner) => stampOf(owner, entry)),
    ),
  );

/** The stamps of all that the address books held at the last merge, and hold at this one. */
interface Change {
  before: ReadonlySet<string>;
  now: ReadonlySet<string>;
}

/**
 * The rows with what reaches a person, or reached them at the last merge: all of it may have changed. Whom the user calls
 * "Mom" and "Maria" has two.
 */
function findRows(rows: readonly ContactsRow[], person: AddressBookContact, { before }: Change) {
  const isOf = (entry: string) =>
    isReachedBy(person, [entry]) || person.cards.some((card) => before.has(stampOf(card, entry)));
  return rows.filter(({ phone, email }) => listEntries(`${phone},${email}`).some(isOf));
}

/** Only what has changed in the address book: the user and the agent delete, correct and add, too. */
function applyChange(name: string, known: string[], listed: string[], { before, now }: Change): string[] {
  const isOld = (entry: string) => before.has(stampOf(name, entry));
  const kept = known.filter((entry) => !isOld(entry) || now.has(stampOf(name, entry)));
  for (const entry of listed) if (!isOld(entry) && !isAmongEntries(kept, entry)) kept.push(entry);
  return kept;
}

/** A mention that tells namesakes apart by a number goes with that number. */
function updateRow(row: ContactsRow, phone: string, email: string): void {
  const isMentioned = (entry: string) => row.mention === mentionWith(row.canonicalName, entry);
  const mentioned = listEntries(`${row.phone},${row.email}`).find(isMentioned);
  const entries = listEntries(`${phone},${email}`);
  if (mentioned && entries[0] && !isAmongEntries(entries, mentioned))
    row.mention = mentionWith(row.canonicalName, entries[0]);
  Object.assign(row, { phone, email });
}

function mergeContactsIntoTable(
  existing: readonly ContactsRow[],
  contacts: readonly AddressBookContact[],
  change: Change,
): ContactsRow[] {
  const rows = existing.map((row) => ({ ...row }));
  const rowsByName = Map.groupBy(rows, ({ canonicalName }) => keyOf(canonicalName));
  const mentions = new Set(rows.map(({ mention }) => keyOf(mention)));
  for (const [key, cards] of Map.groupBy(contacts, ({ name }) => keyOf(name))) {
    const named = rowsByName.get(key) ?? [];
    const namesakes = joinCards(cards);
    const isOnly = namesakes.length === 1 && named.length === 1;
    // All are found before the first row changes: one row can be that of two cards.
    const found = namesakes.map((person) => ({
      person,
      known: isOnly ? named : findRows(named, person, change),
    }));
    for (const { person, known } of found) {
      const { name, org, title } = person;
      const merge = (cell: string, listed: string[]) =>
        applyChange(name, listEntries(cell), listed, change).join(', ');
      for (const row of known)
        updateRow(row, merge(row.phone, person.phones), merge(row.email, person.emails));
      const [phone, email] = [merge('', person.phones), merge('', person.emails)];
      if (known.length > 0 || !(phone || email)) continue;

      const mention = chooseMention(person, mentions);
      mentions.add(keyOf(mention));
      rows.push({
        mention,
        canonicalName: name,
        phone,
        email,
        relationship: '',
        context: org && title ? `${org} — ${title}` : org,
        channels: '',
        confidence: 'address-book',
        updated: '',
      });
    }
  }
  return rows;
}

/** Synchronous, so that no other write comes between reading the file and replacing it. Answers its row count. */
export function mergeIntoContactsFile(
  contacts: readonly AddressBookContact[],
  change: Change = { before: new Set(), now: new Set() },
): number {
  const table = readContactsTable();
  const rows = mergeContactsIntoTable(table.rows, contacts, change);
  writeContactsFile(formatContactsTable({ ...table, rows }));
  return rows.length;
}
