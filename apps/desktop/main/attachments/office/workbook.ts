import { read, utils, type WorkSheet } from '@e965/xlsx';
import { markdownTable } from './markdown-table';

function sheetToMarkdown(name: string, sheet: WorkSheet | undefined): string[] {
  const table =
    sheet &&
    markdownTable(utils.sheet_to_json<unknown[]>(sheet, { header: 1, defval: '', blankrows: false }));
  return table ? [`## ${name}\n\n${table}`] : [];
}

/** One table for each sheet that has content, with the cells' values rather than their displayed text. */
export function xlsxToMarkdown(bytes: Buffer): string {
  const { SheetNames, Sheets } = read(bytes, { type: 'buffer' });
  return SheetNames.flatMap((name) => sheetToMarkdown(name, Sheets[name])).join('\n\n');
}
