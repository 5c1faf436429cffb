import { basename, extname, join } from 'node:path';
import {
  IMAGE_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  PDF_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
} from '@ostral/core/files/file-extensions';
import { expandPath } from '@ostral/shared/paths/portable-path';

const WRITTEN_EXTENSIONS = [
  ...OFFICE_DOCUMENT_EXTENSIONS,
  ...SPREADSHEET_EXTENSIONS,
  ...MARKDOWN_EXTENSIONS,
  ...PDF_EXTENSIONS,
  'html',
  'htm',
  'txt',
];
const DOCUMENT_EXTENSIONS = [...WRITTEN_EXTENSIONS, ...IMAGE_EXTENSIONS];
/** Not the pictures, of which a folder can get thousands, nor what Word keeps beside an open letter: "~$letter.docx". */
const WRITTEN_DOCUMENT = new RegExp(String.raw`^[^.~].*\.(?:${WRITTEN_EXTENSIONS.join('|')})$`, 'i');
const END = String.raw`\.(?:${DOCUMENT_EXTENSIONS.join('|')})`;
/** Of a long chat's commands, most name none, and are read before each call. */
const HOLDS_DOCUMENT = new RegExp(END, 'i');
const CHANGE_OF_FOLDER = String.raw`(?<![^\s;&|(])cd\s+(?<quote>["']?)(?<target>(?:\\.|[^\\\n])+?)\k<quote>\s*(?=[;&|)\n]|$)`;
/** Between two quotes of a kind, also those of a script within the command, or a word that begins after a sign. */
const DOCUMENT = String.raw`(?<=")[^"\n]+${END}(?=")|(?<=')[^'\n]+${END}(?=')|(?<![^\s"'=;|&<>()])(?:\\.|[^\s\\"'=;|&<>()])+${END}(?![\w.])`;
const STEP = new RegExp(`${CHANGE_OF_FOLDER}|${DOCUMENT}`, 'gi');

/** These options stand before or after the document, in a command or in a script's list of words. */
const CONVERSION = /--convert-to[\s"',]+(\w+)/;
const OUTPUT_FOLDER = /--outdir(?:["'],)?\s*(?:(["'])(.+?)\1|((?:\\.|\S)+))/;

const WORD = String.raw`"[^"\n]+"|'[^'\n]+'|(?:\\.|[^\s\\"';&|()<>])+`;
/** Follows a document, and ends its command, but for where that writes its output. */
const LAST_WORD = new RegExp(
  String.raw`["']?(?:(?:[^\S\n]|\\\n)+(?!\d?>)(${WORD}))+[^\S\n]*(?=[;&|)\n]|\d?>|$)`,
  'y',
);

export const isWrittenDocument = (name: string): boolean => WRITTEN_DOCUMENT.test(name);

const withoutEscapes = (word: string) => word.replace(/\\(?=[\s"'()&;])/g, '');

/** LibreOffice names what it writes after what it reads, and puts it into the current folder unless told another. */
function convertedFrom(document: string, command: string, folder: string): string[] {
  const [, ending] = CONVERSION.exec(command) ?? [];
  if (!ending) return [];
  const [, , quoted, word = '.'] = OUTPUT_FOLDER.exec(command) ?? [];
  const name = `${basename(document, extname(document))}.${ending}`;
  return [join(expandPath(withoutEscapes(quoted ?? word), folder), name)];
}

/** The last word of a command such as "cp" can be a folder, into which the document goes under its own name. */
function movedTo(document: string, command: string, end: number, folder: string): string[] {
  LAST_WORD.lastIndex = end;
  const [, word] = LAST_WORD.exec(command) ?? [];
  if (!word) return [];
  const target = withoutEscapes(word.replace(/^(["'])(.+)\1$/, '$2'));
  return [join(expandPath(target, folder), basename(document))];
}

/**
 * The documents that a shell command names. The agent has no other way to write those of an office and pictures, and often
 * takes it with notes and web pages, too. Each command starts in the chat's folder.
 */
export function documentsIn(command: string, start: string): string[] {
  if (!HOLDS_DOCUMENT.test(command)) return [];
  let folder = start;
  const documents: string[] = [];
  for (const { 0: name, 2: target, index } of command.matchAll(STEP))
    if (target) folder = expandPath(withoutEscapes(target), folder);
    else {
      const document = expandPath(withoutEscapes(name), folder);
      const moved = movedTo(document, command, index + name.length, folder);
      documents.push(document, ...moved, ...convertedFrom(document, command, folder));
    }
  return documents;
}
