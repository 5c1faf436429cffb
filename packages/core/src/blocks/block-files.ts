import { tryParseExactJson } from '../json/exact-json';
import { fieldsOf, firstNonBlankString, recordsOf, textOf } from '../json/loose-values';

const FILE_BLOCKS = ['datatable', 'spreadsheet', 'html-preview', 'pdf-preview', 'image-preview'];

/** What a block calls the files that it shows. The place where they lie is nothing for others. */
export function nameBlockFiles(language: string, code: string): string | undefined {
  if (!FILE_BLOCKS.includes(language)) return undefined;
  const body = fieldsOf(tryParseExactJson(code));
  const names = [body, ...recordsOf(body.items)]
    .filter(({ src }) => textOf(src))
    .map(({ src, label }) => firstNonBlankString(label) ?? textOf(src).replace(/^.*[\\/]/, ''));
  return names.length > 0 ? (firstNonBlankString(body.title) ?? names.join(', ')) : undefined;
}
