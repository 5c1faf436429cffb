import {
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
} from '@ostral/core/files/file-extensions';
import { expandPath } from '@ostral/shared/paths/portable-path';

const DOCUMENT_EXTENSIONS = [
  ...OFFICE_DOCUMENT_EXTENSIONS,
  ...SPREADSHEET_EXTENSIONS,
  ...MARKDOWN_EXTENSIONS,
  'txt',
];
const END = String.raw`\.(?:${DOCUMENT_EXTENSIONS.join('|')})`;
/** Of a long chat's commands, most name none, and are read before each call. */
const HOLDS_DOCUMENT = new RegExp(END, 'i');
const CHANGE_OF_FOLDER = String.raw`(?<![^\s;&|(])cd\s+(?<quote>["']?)(?<target>(?:\\.|[^\\\n])+?)\k<quote>\s*(?=[;&|)\n]|$)`;
/** Between two quotes of a kind, also those of a script within the command, or a word that begins after a sign. */
const DOCUMENT = String.raw`(?<=")[^"\n]+${END}(?=")|(?<=')[^'\n]+${END}(?=')|(?<![^\s"'=;|&<>()])(?:\\.|[^\s\\"'=;|&<>()])+${END}(?![\w.])`;
const STEP = new RegExp(`${CHANGE_OF_FOLDER}|${DOCUMENT}`, 'gi');

const withoutEscapes = (word: string) => word.replace(/\\(?=[\s"'()&;])/g, '');

/**
 * The documents that a shell command names, the agent's only way to read and write those of an office and often its way
 * with notes. Each command starts in the chat's folder.
 */
export function documentsIn(command: string, start: string): string[] {
  if (!HOLDS_DOCUMENT.test(command)) return [];
  let folder = start;
  const documents: string[] = [];
  for (const [name, , target] of command.matchAll(STEP))
    if (target) folder = expandPath(withoutEscapes(target), folder);
    else documents.push(expandPath(withoutEscapes(name), folder));
  return documents;
}
