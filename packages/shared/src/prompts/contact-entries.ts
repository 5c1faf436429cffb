import { isSameHandle } from '../imessage/targets';

/** The numbers or addresses in a cell of the contacts table. */
export const listEntries = (cell: string): string[] =>
  cell
    .split(',')
    .map((entry) => entry.trim())
    .filter(Boolean);

export const comparableEntry = (entry: string): string =>
  entry.includes('@') ? entry.trim().toLowerCase() : entry.replace(/\D/g, '');

/** The agent, the user and each address book write a number in a form of their own. */
export function isAmongEntries(entries: readonly string[], entry: string): boolean {
  return entries.some(
    (known) => comparableEntry(known) === comparableEntry(entry) || isSameHandle(known, entry),
  );
}

/** Tells two people of one name apart. */
export const mentionWith = (name: string, entry: string): string => `${name} (${entry})`;
