import mammoth from 'mammoth';
import TurndownService from 'turndown';
import WordExtractor from 'word-extractor';
import { markdownTable } from './markdown-table';

// XML cannot hold these two characters, so no document text is mistaken for them.
const CELL_END = '\u001f';
const ROW_END = '\u001e';

function rowsToTable(content: string): string {
  const rows = content.split(ROW_END).slice(0, -1);
  return markdownTable(
    rows.map((row) =>
      row
        .split(CELL_END)
        .slice(0, -1)
        .map((cell) => cell.trim().replace(/\n+/g, ' ')),
    ),
  );
}

function convertTablePart(content: string, { nodeName }: { nodeName?: string }): string | undefined {
  if (nodeName === 'TD' || nodeName === 'TH') return content + CELL_END;
  if (nodeName === 'TR') return content + ROW_END;
  return nodeName === 'TABLE' ? `\n\n${rowsToTable(content)}\n\n` : undefined;
}

const turndown = new TurndownService({
  headingStyle: 'atx',
  bulletListMarker: '-',
  // An empty cell still holds its column.
  blankReplacement: (content, node) => convertTablePart(content, node) ?? '',
}).addRule('tables', {
  filter: ['table', 'tr', 'td', 'th'],
  replacement: (content, node) => convertTablePart(content, node) ?? content,
});

export async function docxToMarkdown(buffer: Buffer): Promise<string> {
  // Pictures are left out: as data URLs they would bury the text.
  const convertImage = mammoth.images.imgElement(async () => ({ src: '' }));
  return turndown.turndown((await mammoth.convertToHtml({ buffer }, { convertImage })).value);
}

/** The old binary format yields its text only. */
export async function docToMarkdown(buffer: Buffer): Promise<string> {
  return (await new WordExtractor().extract(buffer)).getBody().trim();
}
