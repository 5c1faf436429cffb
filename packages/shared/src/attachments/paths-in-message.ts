/*
 * Finds the file paths written in a message, attaches the files and removes the paths from the
 * text. Several patterns collect candidates generously, and the file system decides: a candidate
 * that yields no attachment is skipped and its text stays.
 */
import { toErrorMessage } from '@ostral/core/errors/error-message';
import type { FileAttachment } from '@ostral/core/files/file-attachment';
import { compactWhitespace } from '@ostral/core/text/compact-whitespace';
import { readFileAttachment, resolvePath } from './read-file-attachment';

const QUOTED = /["']([^"']+)["']/g;
/**
 * The lookbehind wants whitespace or the start of the text before the path, so the slash in
 * "and/or" starts none.
 */
const WITH_ESCAPED_SPACES = /(?<!\S)~?\/[^\s"']*(?:\\ [^\s"']*)+/g;
/**
 * Catches plain spaces when the path begins its line, up to the first extension that whitespace or
 * the end follows: "~/a b.txt now" gives "~/a b.txt".
 */
const LINE_UP_TO_EXTENSION = /^~?\/.*?\.[a-zA-Z0-9]{1,10}(?!\S)/gm;
const UNQUOTED = /(?<!\S)~?\/[^\s"']+/g;

function looksLikeFilePath(text: string): boolean {
  return text.length >= 2 && /^~?\//.test(text);
}

/** Everything in a message that may be a path. Some candidates are mere fragments of a path with spaces. */
export function extractFilePaths(input: string): string[] {
  const quoted = [...input.matchAll(QUOTED)].map(([, text = '']) => text).filter(looksLikeFilePath);
  const unquoted = new Set([
    ...(input.match(WITH_ESCAPED_SPACES) ?? []).map((path) => path.replaceAll('\\ ', ' ')),
    ...(input.match(LINE_UP_TO_EXTENSION) ?? []),
    ...(input.match(UNQUOTED) ?? []),
  ]);
  return [...quoted, ...[...unquoted].filter((path) => !quoted.includes(path))];
}

function withoutPath(text: string, path: string): string {
  return text.replace(`"${path}"`, '').replace(`'${path}'`, '').replace(path, '');
}

/** Attaches the files that a message names and takes their paths out of its text. */
export async function processInputWithFiles(
  input: string,
): Promise<{ text: string; attachments: FileAttachment[]; errors: string[] }> {
  const attachments: FileAttachment[] = [];
  const errors: string[] = [];
  let text = input;
  for (const candidate of extractFilePaths(input)) {
    try {
      const attachment = await readFileAttachment(candidate);
      if (!attachment) continue;
      attachments.push(attachment);
      // The message may hold the resolved, the unescaped or the escaped form. Within each form the
      // quoted match goes first, so that no stray quotes remain.
      const spellings = new Set([resolvePath(candidate), candidate, candidate.replaceAll(' ', '\\ ')]);
      text = [...spellings].reduce(withoutPath, text);
    } catch (error) {
      // An oversized file adds its message here and the loop goes on, so the other files are still
      // attached.
      errors.push(toErrorMessage(error));
    }
  }
  return { text: compactWhitespace(text), attachments, errors };
}
