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

/** The cells of a data row; none for a header, a separator or any other line. */
function splitRow(line: string): string[] {
  const text = line.trim();
  const isSeparator = /^\|[|\s:-]*\|$/.test(text);
  const isHeader = /\bMention\b/i.test(text) && /\bCanonical Name\b/i.test(text);
  if (!text.startsWith('|') || isSeparator || isHeader) return [];
  const cells = text.slice(1).replace(/\|$/, '').split('|');
  return migrateOldFormatRow(cells.map((cell) => cell.trim()));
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

export function parseContactsRow(line: string): ContactsRow | null {
  const cells = splitRow(line);
  return cells.length === COLUMNS.length ? toRow(cells) : null;
}

/** The table has no escaping, so "|" in a value becomes "/" and a line break a blank. */
export function formatContactsRow(row: ContactsRow): string {
  const cells = COLUMNS.map((column) => row[column].replaceAll('|', '/').replace(/[\r\n]+/g, ' '));
  return `| ${cells.join(' | ')} |`;
}

export function buildContactsFileContent(
  rows: readonly ContactsRow[],
  frontMatter = DEFAULT_CONTACTS_FRONT_MATTER,
): string {
  return frontMatter + TABLE_HEAD + rows.map((row) => `${formatContactsRow(row)}\n`).join('');
}

/** The file as data only: its front matter and one nine-cell row per mention, most recently updated first. */
export function healContactsTable(content: string): { text: string; rowCount: number; wasLegacy: boolean } {
  const block = /^---\r?\n[\s\S]*?\n---[\r\n]*/.exec(content)?.[0];
  const frontMatter = block && !block.endsWith('\n') ? `${block}\n` : block;

  const byMention = new Map<string, ContactsRow>();
  for (const cells of content.split('\n').map(splitRow)) {
    const key = cells[0]?.toLowerCase();
    if (key && cells.length >= 2 && !byMention.has(key)) byMention.set(key, toRow(cells));
  }
  const rows = [...byMention.values()].sort((a, b) => b.updated.localeCompare(a.updated));
  const wasLegacy = /\bCanonical Name\b\W+(?:Role|Relationship)\b/i.test(content);
  return { text: buildContactsFileContent(rows, frontMatter), rowCount: rows.length, wasLegacy };
}
