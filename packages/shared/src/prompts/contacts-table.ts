import { stripBom } from '@ostral/core/json/safe-json-parse';
import { isAmongEntries, listEntries, mentionWith } from './contact-entries';

/** One person in "contacts.md". `phone`, `email` and `channels` are lists separated by ", ". */
export interface ContactsRow {
  /** How the user refers to the person: the row's key, unique without regard to case. */
  mention: string;
  canonicalName: string;
  phone: string;
  email: string;
  relationship: string;
  context: string;
  channels: string;
  confidence: string;
  updated: string;
}

const COLUMNS = [
  'mention',
  'canonicalName',
  'phone',
  'email',
  'relationship',
  'context',
  'channels',
  'confidence',
  'updated',
] as const;

export const DEFAULT_CONTACTS_FRONT_MATTER = `---
name: Contacts
description: People the user interacts with — names, relationships, contact channels
type: contacts
---
`;

const TABLE_HEAD = `| Mention | Canonical Name | Phone | Email | Relationship | Context | Channels | Confidence | Updated |
|---|---|---|---|---|---|---|---|---|
`;

function classifyChannel(part: string): ['phone' | 'email' | 'channels', string] {
  const labelledPhone = /^(?:iMessage|WhatsApp|Phone|Signal|SMS):\s*(\+?[\d\s()-]+)$/i.exec(part)?.[1];
  if (labelledPhone) return ['phone', labelledPhone.trim()];
  const labelledEmail = /^email:\s*(.*@.*)$/i.exec(part)?.[1];
  if (labelledEmail) return ['email', labelledEmail];
  if (part.includes('@') && part.includes('.') && !/\s/.test(part)) return ['email', part];
  const isPhone = /^[+(]?\d/.test(part) && /^\+?\d{7,}/.test(part.replace(/[\s()-]/g, ''));
  return [isPhone ? 'phone' : 'channels', part];
}

/** Older tables kept phone numbers and addresses among the channels. */
function extractContactInfoFromChannels(text: string): Pick<ContactsRow, 'phone' | 'email' | 'channels'> {
  const parts = text.split(',').flatMap((part) => (part.trim() ? [classifyChannel(part.trim())] : []));
  const collect = (wanted: string) =>
    parts.flatMap(([kind, value]) => (kind === wanted ? value : [])).join(', ');
  return { phone: collect('phone'), email: collect('email'), channels: collect('channels') };
}

/** Brings the cells of the older six- and seven-column layouts into the current order. */
function migrateOldFormatRow(cells: string[]): string[] {
  if (cells.length !== 6 && cells.length !== 7) return cells;
  const { phone, email, channels } = extractContactInfoFromChannels((cells.length === 7 && cells[4]) || '');
  return [...cells.slice(0, 2), phone, email, ...cells.slice(2, 4), channels, ...cells.slice(-2)];
}

const UNESCAPED_PIPE = /(?<!\\)\|/;
const UNESCAPED_PIPE_AT_END = /(?<!\\)\|$/;

/** The cells of a data row; none for a header, a separator or any other line. */
function splitRow(line: string): string[] {
  const text = line.trim();
  const isSeparator = /^\|[|\s:-]*\|$/.test(text);
  const isHeader = /\bMention\b/i.test(text) && /\bCanonical Name\b/i.test(text);
  if (!text.startsWith('|') || isSeparator || isHeader) return [];
  const cells = text.slice(1).replace(UNESCAPED_PIPE_AT_END, '').split(UNESCAPED_PIPE);
  return migrateOldFormatRow(cells.map((cell) => cell.trim().replaceAll('\\|', '|')));
}

function toRow(cells: string[]): ContactsRow {
  const cell = (column: keyof ContactsRow) => cells[COLUMNS.indexOf(column)] ?? '';
  return {
    mention: cell('mention'),
    canonicalName: cell('canonicalName'),
    phone: cell('phone'),
    email: cell('email'),
    relationship: cell('relationship'),
    context: cell('context'),
    channels: cell('channels'),
    confidence: cell('confidence'),
    updated: cell('updated'),
  };
}

const keyOf = (mention: string) => mention.toLowerCase();
const entriesOf = ({ phone, email }: ContactsRow) => listEntries(`${phone},${email}`);

/** Two people of one name are told apart by what reaches them. */
function isOnePerson(known: ContactsRow, row: ContactsRow): boolean {
  const names = [known, row].flatMap(({ canonicalName }) => keyOf(canonicalName) || []);
  if (new Set(names).size > 1) return false;
  const [entries, others] = [entriesOf(known), entriesOf(row)];
  return (
    entries.length === 0 || others.length === 0 || others.some((entry) => isAmongEntries(entries, entry))
  );
}

/** That of the person's own row, if their mention is taken. A second Anna goes by her whole name, and another by her address. */
function chooseMention(rows: ReadonlyMap<string, ContactsRow>, row: ContactsRow): string {
  const { mention, canonicalName } = row;
  const name = canonicalName || mention;
  if (!rows.has(keyOf(mention))) return mention;
  const mentions = [
    mention,
    name,
    ...[...entriesOf(row), `${rows.size + 1}`].map((entry) => mentionWith(name, entry)),
  ];
  const isOwn = (candidate: string) => {
    const known = rows.get(keyOf(candidate));
    return known !== undefined && isOnePerson(known, row);
  };
  return mentions.find(isOwn) ?? mentions.find((candidate) => !rows.has(keyOf(candidate))) ?? mention;
}

/** The agent may add a row where it should have completed one. */
function joinRows(known: ContactsRow, added: ContactsRow): ContactsRow {
  const join = (column: keyof ContactsRow, separator: string) =>
    [...new Set([known, added].flatMap((row) => row[column].split(separator)))]
      .filter(Boolean)
      .join(separator);
  return {
    mention: known.mention,
    canonicalName: known.canonicalName || added.canonicalName,
    phone: join('phone', ', '),
    email: join('email', ', '),
    relationship: join('relationship', '; '),
    context: join('context', '; '),
    channels: join('channels', ', '),
    confidence: known.confidence || added.confidence,
    updated: [known.updated, added.updated].sort().at(-1) ?? '',
  };
}

export function formatContactsRow(row: ContactsRow): string {
  const cells = COLUMNS.map((column) => row[column].replaceAll('|', '\\|').replace(/[\r\n]+/g, ' '));
  return `| ${cells.join(' | ')} |`;
}

export interface ContactsTable {
  frontMatter?: string;
  /** One row per mention, most recently updated first. */
  rows: ContactsRow[];
  /** Table lines that fit no layout, for the user to mend. */
  unreadable: string[];
  /** What the user or the agent has written beside the table. */
  notes: string;
}

export const isLegacyContactsTable = (content: string) =>
  /\bCanonical Name\b\W+(?:Role|Relationship)\b/i.test(content);

/** In an older file this is the application's own text about the table. */
function readNotes(text: string): string {
  if (isLegacyContactsTable(text)) return '';
  const lines = text.split('\n').filter((line) => !line.trim().startsWith('|'));
  return lines.join('\n').trim();
}

export function parseContactsTable(file: string): ContactsTable {
  const content = stripBom(file);
  const block = /^---\r?\n[\s\S]*?\n---[\r\n]*/.exec(content)?.[0];
  const byMention = new Map<string, ContactsRow>();
  const unreadable: string[] = [];
  for (const line of content.split('\n')) {
    const cells = splitRow(line);
    if (cells.length === 0) continue;
    if (!cells[0] || cells.length < 2 || cells.length > COLUMNS.length) {
      unreadable.push(line.trim());
      continue;
    }
    const row = toRow(cells);
    const mention = chooseMention(byMention, row);
    const known = byMention.get(keyOf(mention));
    byMention.set(keyOf(mention), known ? joinRows(known, row) : { ...row, mention });
  }
  return {
    frontMatter: block && !block.endsWith('\n') ? `${block}\n` : block,
    rows: [...byMention.values()].sort((a, b) => b.updated.localeCompare(a.updated)),
    unreadable,
    notes: readNotes(content.slice(block?.length)),
  };
}

/** The whole file: its front matter, the table, and the notes below it. */
export function formatContactsTable({
  frontMatter = DEFAULT_CONTACTS_FRONT_MATTER,
  rows,
  unreadable,
  notes,
}: ContactsTable): string {
  const lines = [...rows.map(formatContactsRow), ...unreadable, ...(notes ? ['', notes] : []), ''];
  return frontMatter + TABLE_HEAD + lines.join('\n');
}
