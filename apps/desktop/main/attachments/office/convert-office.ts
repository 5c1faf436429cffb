import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';

type Converter = (bytes: Buffer) => string | Promise<string>;

/** The readers are large, so each is loaded at its first use. */
const CONVERTERS = new Map<string, () => Promise<Converter>>([
  ['.xlsx', async () => (await import('./workbook')).xlsxToMarkdown],
  ['.xls', async () => (await import('./workbook')).xlsxToMarkdown],
  ['.docx', async () => (await import('./document')).docxToMarkdown],
  ['.doc', async () => (await import('./document')).docToMarkdown],
  ['.pptx', async () => (await import('./slides')).pptxToMarkdown],
  ['.ppt', async () => (await import('./legacy-slides')).pptToMarkdown],
]);

/** The format is told by the name that the user gave: a stored name may have lost its ending. */
export async function convertOfficeToMarkdown(storedPath: string, attachmentName: string): Promise<string> {
  const convert = await CONVERTERS.get(extname(attachmentName).toLowerCase())?.();
  return convert ? convert(await readFile(storedPath)) : '';
}
