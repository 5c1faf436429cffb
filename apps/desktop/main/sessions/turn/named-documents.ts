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
/** Between two quotes of a kind, also those of a script within the command, or a word that begins after a sign. */
const DOCUMENT = new RegExp(
  String.raw`(?<=")[^"\n]+${END}(?=")|(?<=')[^'\n]+${END}(?=')|(?<![^\s"'=;|&<>()])(?:\\.|[^\s\\"'=;|&<>()])+${END}(?![\w.])`,
  'gi',
);
const CHANGE_OF_FOLDER = /^\s*cd\s+(["']?)(.+?)\1\s*(?:&&|;|\n|$)/;

const withoutEscapes = (word: string) => word.replace(/\\(?=[\s"'()&;])/g, '');

/**
 * Follows the shell commands of a chat, the agent's only way to read and write office documents and often its way with
 * notes, and answers where those can be that each one names. The shell stays in the folder that a command has led to,
 * unless the engine takes it back.
 */
export function followCommands(start: string): (command: string) => string[] {
  let folder = start;
  return (command) => {
    const [, , target] = CHANGE_OF_FOLDER.exec(command) ?? [];
    if (target) folder = expandPath(withoutEscapes(target), folder);
    if (!HOLDS_DOCUMENT.test(command)) return [];
    return [...command.matchAll(DOCUMENT)].flatMap(([name]) =>
      [start, folder].map((place) => expandPath(withoutEscapes(name), place)),
    );
  };
}
