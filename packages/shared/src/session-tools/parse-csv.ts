import { stripBom } from '@ostral/core/json/safe-json-parse';
import { writesCommas } from '@ostral/core/text/csv-field';

export interface CsvTable {
  headers: string[];
  rows: Record<string, string>[];
}

/** What stands between the cells. A new list has what the user's spreadsheet program expects. */
export function separatorOf(text: string): string {
  const [, found] = /^(?:[^",;\r\n]|"[^"]*")*([,;])/.exec(text) ?? [];
  return found ?? (writesCommas() ? ';' : ',');
}

/** A quote counts wherever it stands in a cell, and nothing is trimmed. */
export function splitCells(text: string): string[][] {
  const separator = separatorOf(text);
  const ends = `${separator}\r\n`;
  const lines: string[][] = [];
  let line: string[] = [];
  let cell = '';
  let inQuotes = false;

  for (let index = 0; index < text.length; index++) {
    const char = text.charAt(index);
    if (inQuotes && text.startsWith('""', index)) {
      cell += '"';
      index++;
    } else if (char === '"') {
      inQuotes = !inQuotes;
    } else if (inQuotes || !ends.includes(char)) {
      cell += char;
    } else {
      line.push(cell);
      cell = '';
      if (char === separator) continue;
      lines.push(line);
      line = [];
    }
  }
  return [...lines, [...line, cell]];
}

/** The first row names the columns. Rows without any content, and columns without a name, are dropped. */
export function parseCsv(text: string): CsvTable {
  // A spreadsheet application puts a byte-order mark in front of a file that it saves.
  const [headers = [], ...lines] = splitCells(stripBom(text)).filter((cells) => cells.some(Boolean));
  const toRow = (cells: string[]) =>
    Object.fromEntries(headers.flatMap((header, column) => (header ? [[header, cells[column] ?? '']] : [])));
  return { headers, rows: lines.map(toRow) };
}
