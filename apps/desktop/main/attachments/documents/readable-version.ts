import { extname } from 'node:path';
import { decodeText } from '@ostral/core/files/decode-text';
import type { UnreadableReason } from '@ostral/core/transcript/unreadable-reason';
import { unpackedSize } from './packed-parts';
import { isPasswordProtected, isPdf } from './password';
import { listPdfNotes } from './pdf-notes';

type Converter = (bytes: Buffer) => string | Promise<string>;

/** What the agent reads in place of the file. */
interface ReadableVersion {
  content: Uint8Array;
  /** Ends the name of the version's own file. */
  ending: string;
}

/** Far above any real document; it keeps a crafted archive from filling the memory. */
const MAX_UNPACKED_BYTES = 1024 ** 3;

/** The readers are large, so each is loaded at its first use. */
const readWorkbook = async () => (await import('./workbook')).workbookToMarkdown;
const readDocument = async () => (await import('./document')).docxToMarkdown;
const readSlides = async () => (await import('./slides')).pptxToMarkdown;
const CONVERTERS = new Map<string, () => Promise<Converter>>([
  ['.xlsx', readWorkbook],
  ['.xlsm', readWorkbook],
  ['.xlsb', readWorkbook],
  ['.xltx', readWorkbook],
  ['.xls', readWorkbook],
  ['.ods', readWorkbook],
  ['.docx', readDocument],
  ['.docm', readDocument],
  ['.dotx', readDocument],
  ['.dotm', readDocument],
  ['.doc', async () => (await import('./document')).docToMarkdown],
  ['.pptx', readSlides],
  ['.pptm', readSlides],
  ['.ppsx', readSlides],
  ['.potx', readSlides],
  ['.ppt', async () => (await import('./legacy-slides')).pptToMarkdown],
]);

/**
 * An office document as markdown, a text in UTF-8, or the notes on a PDF. Undefined for a file that the agent reads itself.
 * The format is told by the name that the user gave, unless the file is a text: the .xls of a bank is often a web page or a
 * list, in which a spreadsheet reader makes 125 of "12,5" and a date of "3-4". A damaged document rejects.
 */
export async function makeReadableVersion(
  bytes: Buffer,
  name: string,
): Promise<ReadableVersion | { unreadable: UnreadableReason } | undefined> {
  if (await isPasswordProtected(bytes)) return { unreadable: 'password' };
  if (isPdf(bytes)) {
    const notes = await listPdfNotes(bytes);
    return notes ? { content: new TextEncoder().encode(notes), ending: '.md' } : undefined;
  }
  const ownText = decodeText(bytes);
  const convert = ownText === undefined ? await CONVERTERS.get(extname(name).toLowerCase())?.() : undefined;
  if (convert && unpackedSize(bytes) > MAX_UNPACKED_BYTES) return { unreadable: 'too_large' };
  const text = convert ? await convert(bytes) : ownText;
  if (text === undefined) return { unreadable: 'failed' };
  if (!text.trim()) return { unreadable: 'no_text' };
  // Under the name of a binary format, the agent's tool would refuse a text.
  return { content: new TextEncoder().encode(text), ending: convert ? '.md' : '.utf-8.txt' };
}
