import { strFromU8, unzipSync } from 'fflate';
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

/** What a document can hold that its markdown does not, and how one of its parts shows it. */
const LEFT_OUT: Record<string, RegExp> = {
  equations: /<m:oMath\b/,
  pictures: /<(?:pic:pic|v:imagedata|c:chart|dgm:relIds)\b/,
  'headers and footers': /<w:(?:hdr|ftr)\b.*<w:t[ >]/s,
  'tracked deletions': /<w:(?:del|moveFrom)\b/,
  'the marks of tracked insertions': /<w:(?:ins|moveTo)\b/,
};

/** An agent that takes the text for all there is answers that a thesis has no equations. */
function describeLeftOut(docx: Buffer): string[] {
  const files = unzipSync(docx, { filter: ({ name }) => /^word\/[^/]+\.xml$/.test(name) });
  const parts = Object.values(files).map((file) => strFromU8(file));
  const names = Object.keys(LEFT_OUT).filter((name) => parts.some((part) => LEFT_OUT[name]?.test(part)));
  return names.length > 0
    ? [`Left out here: ${names.join(', ')}. Where they matter, read the file itself.`]
    : [];
}

export async function docxToMarkdown(buffer: Buffer): Promise<string> {
  // As data URLs, pictures would bury the text.
  const convertImage = mammoth.images.imgElement(async () => ({ src: '' }));
  const styleMap = ['comment-reference => sup'];
  const text = turndown.turndown((await mammoth.convertToHtml({ buffer }, { convertImage, styleMap })).value);
  return text && [...describeLeftOut(buffer), text].join('\n\n');
}

/** The old binary format yields its text only. */
export async function docToMarkdown(buffer: Buffer): Promise<string> {
  const document = await new WordExtractor().extract(buffer);
  const parts = {
    Footnotes: document.getFootnotes(),
    Endnotes: document.getEndnotes(),
    Comments: document.getAnnotations(),
  };
  const notes = Object.entries(parts).flatMap(([name, text]) =>
    text.trim() ? `## ${name}\n\n${text.trim()}` : [],
  );
  return [document.getBody().trim(), ...notes].join('\n\n').trim();
}
