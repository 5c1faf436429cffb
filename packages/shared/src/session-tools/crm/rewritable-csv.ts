import { isUtf8 } from 'node:buffer';
import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { stripBom } from '@ostral/core/json/safe-json-parse';
import { isWriteProtected } from '../../files/write-protection';
import { separatorOf, splitCells } from '../parse-csv';

/** Each text has one way to match, or a long cell that does not would be tried in endless ways. */
const quotedCells = (separator: string) =>
  new RegExp(`(?<![^${separator}\\r\\n])"[^"]*(?:""[^"]*)*"(?![^${separator}\\r\\n])`, 'g');

/** Why reading the table would lose or garble some of it. */
export function findCsvLoss(bytes: Buffer): string | undefined {
  if (!isUtf8(bytes)) return 'it is not saved as UTF-8';
  const text = stripBom(bytes.toString('utf8'));
  if (text.replace(quotedCells(separatorOf(text)), '').includes('"'))
    return 'it has a quotation mark in a cell without quotes';
  const [headers = [], ...lines] = splitCells(text).filter((cells) => cells.some(Boolean));
  if (headers.length === 1 && /[;\t]/.test(headers[0] ?? ''))
    return 'its cells are not separated by commas or semicolons';
  const repeated = headers.find((header, column) => header && headers.indexOf(header) < column);
  if (repeated) return `it has two columns called "${repeated}"`;
  const hasStrayText = lines.some((cells) => cells.some((cell, column) => cell && !headers[column]));
  return hasStrayText ? 'it has text in a column without a heading' : undefined;
}

/** The text of a file that people edit too. Throws when it could not be saved again whole. */
export function readRewritableCsv(file: string): string {
  const bytes = readFileSync(file);
  const reason = isWriteProtected(file) ? 'it is write-protected' : findCsvLoss(bytes);
  if (!reason) return bytes.toString('utf8');
  throw new Error(
    `${basename(file)} was left unchanged, because ${reason}. Ask the user to correct the file, or save to another collection.`,
  );
}
