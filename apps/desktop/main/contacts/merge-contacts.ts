import { writeContactsFile } from '@ostral/shared/prompts/contacts-file';
import { type ContactsRow, formatContactsTable } from '@ostral/shared/prompts/contacts-table';
import { readContactsTable } from '@ostral/shared/prompts/prompt-templates';
import type { AddressBookContact } from './address-book';

const keyOf = (name: string) => name.trim().toLowerCase();

/** An address book often has several cards for one person, each with other numbers. */
function joinCards(cards: readonly AddressBookContact[]): Iterable<AddressBookContact> {
  const people = new Map<string, AddressBookContact>();
  for (const card of cards) {
    const known = people.get(keyOf(card.name)) ?? card;
    people.set(keyOf(card.name), {
      ...(known.org ? known : card),
      phones: [...new Set([...known.phones, ...card.phones])],
      emails: [...new Set([...known.emails, ...card.emails])],
    });
  }
  return people.values();
}

/** The agent and the user write a number in another form than the address book does. */
const comparable = (entry: string) => (entry.includes('@') ? keyOf(entry) : entry.replace(/\D/g, ''));

/** The user and the agent add to the cell as well, so nothing in it is replaced. */
function addToCell(cell: string, entries: readonly string[]): string {
  const known = cell.split(',').map(comparable);
  return [cell, ...entries.filter((entry) => !known.includes(comparable(entry)))].filter(Boolean).join(', ');
}

function mergeContactsIntoTable(
  existing: readonly ContactsRow[],
  contacts: readonly AddressBookContact[],
): ContactsRow[] {
  const rows = existing.map((row) => ({ ...row }));
  // Reversed, so that the earlier of two equal names is the one kept.
  const byName = new Map(rows.toReversed().map((row) => [keyOf(row.canonicalName), row]));
  const mentions = new Set(rows.map(({ mention }) => keyOf(mention)));
  for (const { name, org, title, phones, emails } of joinCards(contacts)) {
    const known = byName.get(keyOf(name));
    if (known) {
      known.phone = addToCell(known.phone, phones);
      known.email = addToCell(known.email, emails);
      continue;
    }
    // Repairing the table keeps one row per mention, so a second Anna goes by her whole name.
    const firstName = name.split(' ')[0] || name;
    const mention = mentions.has(keyOf(firstName)) ? name : firstName;
    mentions.add(keyOf(mention));
    rows.push({
      mention,
      canonicalName: name,
      phone: phones.join(', '),
      email: emails.join(', '),
      relationship: '',
      context: org && title ? `${org} — ${title}` : org,
      channels: '',
      confidence: 'address-book',
      updated: '',
    });
  }
  return rows;
}

/** Synchronous, so that no other write comes between reading the file and replacing it. Answers its row count. */
export function mergeIntoContactsFile(contacts: readonly AddressBookContact[]): number {
  const table = readContactsTable();
  const rows = mergeContactsIntoTable(table.rows, contacts);
  writeContactsFile(formatContactsTable({ ...table, rows }));
  return rows.length;
}
