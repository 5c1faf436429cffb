import { isUtf8 } from 'node:buffer';
import { readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { stripBom } from '@ostral/core/json/safe-json-parse';
import { splitCells } from '../parse-csv';

/** Each text has one way to match, or a long cell that does not would be tried in endless ways. */
const QUOTED_CELL = /(?<![^,\r\n])"[^"]*(?:""[^"]*)*"(?![^,\r\n])/g;

/** What would be lost or garbled if the table were read and written again. */
function findLoss(text: string): string | undefined {
  if (text.replace(QUOTED_CELL, '').includes('"')) return 'it has a quotation mark in a cell without quotes';
  const [headers = [], ...lines] = splitCells(text).filter((cells) => cells.some(Boolean));
  if (headers.length === 1 && /[;\t]/.test(headers[0] ?? '')) return 'its cells are not separated by commas';
  const repeated = headers.find((header, column) => header && headers.indexOf(header) < column);
  if (repeated) return `it has two columns called "${repeated}"`;
  const hasStrayText = lines.some((cells) => cells.some((cell, column) => cell && !headers[column]));
  return hasStrayText ? 'it has text in a column without a heading' : undefined;
}

/** The text of a file that people edit too. Throws when it could not be saved again whole. */
export function readRewritableCsv(file: string): string {
  const bytes = readFileSync(file);
  const text = bytes.toString('utf8');
  const reason = isUtf8(bytes) ? findLoss(stripBom(text)) : 'it is not saved as UTF-8';
  if (!reason) return text;
  throw new Error(
    `${basename(file)} was left unchanged, because ${reason}. Ask the user to correct the file, or save to another collection.`,
  );
}
