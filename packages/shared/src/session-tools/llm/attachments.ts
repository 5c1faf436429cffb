/*
 * Reads the files named in a call and turns them into content blocks for the model, each framed by
 * a file tag with its path. A file is first measured, then taken as an image if its extension is a
 * known one, and otherwise decoded as text. Limits on bytes and lines are checked as early as the
 * facts are known: the size before the read, the line count after it. Refusals are thrown as
 * LlmCallError, and the loop over the attachments puts the number of the failing one in front.
 */
import { existsSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type {
  Base64ImageSource,
  ImageBlockParam,
  TextBlockParam,
} from '@anthropic-ai/sdk/resources/messages';
import { toErrorMessage } from '@ostral/core/errors/error-message';
import { decodeText } from '@ostral/core/files/decode-text';
import { getFileExtension } from '@ostral/core/files/file-extensions';
import { escapeXml } from '@ostral/core/text/escape-markup';
import { outlineFile } from './file-outline';
import { type LlmAttachment, LlmCallError } from './llm-input';

const MAX_FILE_LINES = 2000;
const MAX_FILE_BYTES = 500_000;
const MAX_IMAGE_BYTES = 5_000_000;
/**
 * Counts the text of the attachments together. Images add nothing to it and have just their own
 * limit.
 */
const MAX_TOTAL_CONTENT_BYTES = 2_000_000;

const IMAGE_TYPES = new Map<string, Base64ImageSource['media_type']>([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
]);

export type ContentBlock = TextBlockParam | ImageBlockParam;

interface AttachedFile extends Exclude<LlmAttachment, string> {
  /** For messages, escaped as in the tags. */
  name: string;
  hasRange: boolean;
}

function toFile(attachment: LlmAttachment): AttachedFile {
  const file = typeof attachment === 'string' ? { path: attachment } : attachment;
  return { ...file, name: escapeXml(basename(file.path)), hasRange: Boolean(file.startLine ?? file.endLine) };
}

function imageTypeOf({ path }: AttachedFile) {
  return IMAGE_TYPES.get(getFileExtension(path));
}

/**
 * Goes by the extension and does not touch the disk, so a call can be refused for its images
 * before a file is looked for.
 */
export function isImageAttachment(attachment: LlmAttachment): boolean {
  return imageTypeOf(toFile(attachment)) !== undefined;
}

/**
 * Gives the error back instead of throwing it, so that callers can throw it from within their
 * catch handlers.
 */
function accessFailure({ name }: AttachedFile, action: string, error: unknown): LlmCallError {
  const message = toErrorMessage(error);
  return new LlmCallError(
    /EACCES|permission/.test(message)
      ? `Permission denied reading "${name}". Check file permissions.`
      : `${action} "${name}": ${message}`,
  );
}

/**
 * Gives the size in bytes, once the path is known to lead to a regular file. Both loaders rely on
 * this check having come first.
 */
async function measure(file: AttachedFile): Promise<number> {
  const { path, name } = file;
  if (!path) throw new LlmCallError('Invalid path (got string)');
  if (!existsSync(path)) throw new LlmCallError(`File not found: ${path}`);
  // The path existed a moment ago, so ENOENT here means that the file went away between the two
  // calls.
  const stats = await stat(path).catch((error: unknown) => {
    throw /ENOENT|ELOOP/.test(toErrorMessage(error))
      ? new LlmCallError(`Broken symlink or file moved: ${path}`)
      : accessFailure(file, 'Cannot access', error);
  });
  if (stats.isDirectory())
    throw new LlmCallError(`"${name}" is a directory, not a file. Use Glob to find files in directories.`);
  // Reading a pipe waits for its writer, and holds up all other work on files.
  if (!stats.isFile()) throw new LlmCallError(`"${name}" is not a regular file.`);
  return stats.size;
}

async function loadImage({ path, name, hasRange }: AttachedFile, size: number): Promise<string> {
  if (hasRange) throw new LlmCallError('Line ranges not supported for images. Remove startLine/endLine.');
  if (size > MAX_IMAGE_BYTES)
    throw new LlmCallError(`Image too large (${(size / 1_000_000).toFixed(1)}MB, max 5MB): ${name}`);
  return readFile(path, 'base64').catch((error: unknown) => {
    throw new LlmCallError(`Failed to read image "${name}": ${toErrorMessage(error)}`);
  });
}

/**
 * Compares the ends when both are given, counting both lines: 1 to 2000 makes 2000 and passes, 1
 * to 2001 is refused. An open end can't be judged before the file is read.
 */
function assertSoundRange({ startLine, endLine }: AttachedFile): void {
  if (!startLine || !endLine) return;
  if (startLine > endLine)
    throw new LlmCallError(`startLine (${startLine}) cannot be greater than endLine (${endLine})`);
  const count = endLine - startLine + 1;
  if (count > MAX_FILE_LINES)
    throw new LlmCallError(
      `Line range too large (${count} lines, max ${MAX_FILE_LINES}). Reduce the range or split into multiple calls.`,
    );
}

function tooLarge({ path }: AttachedFile, measures: string, ...advice: string[]): LlmCallError {
  return new LlmCallError(
    `File too large (${measures}).\n\nUse a line range to select a portion:`,
    `  { path: "${path}", startLine: 1, endLine: 500 }\n`,
    ...advice,
  );
}

async function loadText(file: AttachedFile, size: number): Promise<{ note: string; text: string }> {
  const { path, name, hasRange, startLine = 1 } = file;
  assertSoundRange(file);
  // Without a range the size alone decides, and a large file is never loaded. With one the file
  // must be read whole, since its lines can be found only in the decoded text.
  if (size > MAX_FILE_BYTES && !hasRange)
    throw tooLarge(
      file,
      `${Math.round(size / 1024)}KB, max 500KB`,
      'Tip: Try reading a smaller section first to understand the file structure.',
    );
  const bytes = await readFile(path).catch((error: unknown) => {
    throw accessFailure(file, 'Failed to read file', error);
  });
  const text = decodeText(bytes);
  if (text === undefined)
    throw new LlmCallError(
      `"${name}" appears to be a binary file, not text. Only text files and images (png, jpg, gif, webp) are supported.`,
    );
  if (!text.trim())
    throw new LlmCallError(`"${name}" is empty or contains only whitespace. Nothing to process.`);

  // A newline at the very end yields one more, empty line: 2000 lines that each end in a newline
  // count as 2001.
  const lines = text.split('\n');
  const total = lines.length;
  if (hasRange) {
    if (startLine > total)
      throw new LlmCallError(`startLine (${startLine}) exceeds file length (${total} lines)`);
    // An end beyond the file is cut back, so 2 to 9 in a file of three lines becomes 2 to 3. The
    // slice takes indexes 1 and 2, because startLine counts from 1 and the end of a slice is
    // exclusive.
    const last = Math.min(file.endLine ?? total, total);
    return {
      note: `[Lines ${startLine}-${last} of ${total}]\n`,
      text: lines.slice(startLine - 1, last).join('\n'),
    };
  }
  // Reached only without a range. The outline spares the agent a blind guess at which lines to ask
  // for next.
  if (total > MAX_FILE_LINES)
    throw tooLarge(
      file,
      `${total} lines, ${Math.round(text.length / 1024)}KB, max ${MAX_FILE_LINES} lines`,
      `File structure (${total} lines total):`,
      ...outlineFile(lines),
    );
  return { note: '', text };
}

/** Under its whole path: in the folders of twenty clients, each invoice can have the same name. */
const openTag = ({ path }: AttachedFile) => `<file path="${escapeXml(path)}">`;

async function processAttachment(file: AttachedFile): Promise<{ blocks: ContentBlock[]; textBytes: number }> {
  const size = await measure(file);
  const imageType = imageTypeOf(file);
  if (imageType)
    return {
      blocks: [
        { type: 'text', text: openTag(file) },
        {
          type: 'image',
          source: { type: 'base64', media_type: imageType, data: await loadImage(file, size) },
        },
        { type: 'text', text: '</file>' },
      ],
      textBytes: 0,
    };
  const { note, text } = await loadText(file, size);
  // A closing tag within the text would end the frame early, and the rest would read as if it
  // stood outside the file.
  const content = text.replaceAll('</file>', '&lt;/file>');
  return {
    blocks: [{ type: 'text', text: `${openTag(file)}\n${note}${content}\n</file>` }],
    textBytes: Buffer.byteLength(text),
  };
}

/** One after another, so that nothing is read after the first refusal. */
export async function loadAttachments(attachments: LlmAttachment[]): Promise<ContentBlock[]> {
  const blocks: ContentBlock[] = [];
  let totalBytes = 0;
  for (const [index, attachment] of attachments.entries()) {
    // The files are counted from 1 in messages, as a reader would count them.
    const { blocks: own, textBytes } = await processAttachment(toFile(attachment)).catch((error: unknown) => {
      throw new LlmCallError(`Attachment ${index + 1}: ${toErrorMessage(error)}`);
    });
    totalBytes += textBytes;
    // Checked after each file, so the rest stay unread once the sum passes the limit; exactly
    // 2,000,000 bytes still pass. Being outside the catch above, this error names no single
    // attachment.
    if (totalBytes > MAX_TOTAL_CONTENT_BYTES) {
      throw new LlmCallError(
        'Total attachment size exceeds 2MB limit.\n\nOptions:',
        '1. Use line ranges to reduce content: {path: "...", startLine: X, endLine: Y}',
        '2. Split into multiple call_llm calls',
        '3. Remove some attachments',
      );
    }
    blocks.push(...own);
  }
  return blocks;
}
