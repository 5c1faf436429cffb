import { constants } from 'node:fs';
import { access, readdir, stat } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import {
  getFileExtension,
  IMAGE_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  PDF_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
} from '@ostral/core/files/file-extensions';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { isOutOfReach } from '@ostral/shared/files/folder-reach';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { isForeignPath } from '../../platform/validate-file-path';
import type { SessionInstance } from '../session-instance';
import { engineFolderOf, listKnownFiles, ownFolderOf } from './known-files';

const DOCUMENT_EXTENSIONS = new Set([
  ...OFFICE_DOCUMENT_EXTENSIONS,
  ...SPREADSHEET_EXTENSIONS,
  ...MARKDOWN_EXTENSIONS,
  ...PDF_EXTENSIONS,
  ...IMAGE_EXTENSIONS,
  'html',
  'htm',
  'txt',
]);
/** Below a second. */
const MAX_ENTRIES = 10_000;
const MAX_NAMED_PATHS = 200;

/** Folders of programs, not of the user's documents. */
const IS_INTERNAL = /[\\/](?:\.[^.\\/]|node_modules(?:[\\/]|$))/;

/** Not what Word keeps beside an open letter: "~$letter.docx". */
const isDocument = (name: string) => !/^[.~]/.test(name) && DOCUMENT_EXTENSIONS.has(getFileExtension(name));

const ROOT = String.raw`(?:~|\$HOME|\$\{HOME\}|[a-z]:)?[\\/]`;
const IS_WHOLE_PATH = new RegExp(`^${ROOT}`, 'i');
/** Whole paths in a command or a script, between quotes or as a word of their own. */
const WHOLE_PATHS = new RegExp(
  String.raw`(["'\x60])(${ROOT}(?:(?!\1).)*)|(?<![^\s=(:,<>])(${ROOT}(?:\\.|[^\s\\"'\x60;|&<>()])*)`,
  'gi',
);
/** Where a path goes on with what only the shell or the script knows, such as "*.docx". */
const PLACEHOLDER = /[^\\/]*[*?{$%[].*$/s;

const pathsOfInput = new WeakMap<object, string[]>();

function pathsIn(input: unknown): string[] {
  if (typeof input !== 'object' || input === null) return [];
  const known = pathsOfInput.get(input);
  if (known) return known;
  const paths: string[] = [];
  JSON.stringify(input, (_, value) => {
    if (typeof value !== 'string') return value;
    if (IS_WHOLE_PATH.test(value)) paths.push(value);
    for (const [, , quoted, word = ''] of value.matchAll(WHOLE_PATHS))
      paths.push(quoted ?? word.replace(/\\(?=[^\w\\])/g, ''));
    return undefined;
  });
  const folders = paths.map((path) =>
    expandPath(path.replace(/^\$(?:HOME|\{HOME\})/, '~').replace(PLACEHOLDER, '')),
  );
  pathsOfInput.set(input, folders);
  return folders;
}

export interface Place {
  folder: string;
  /** With the folders in it. Beside a single file lies what may be another's business. */
  isWhole: boolean;
  /** One that the chat knows, of any kind. */
  file?: string;
}

/** A command also names programs, in folders where it can change nothing. */
const isWritable = (folder: string) =>
  access(folder, constants.W_OK).then(
    () => true,
    () => false,
  );

/** Where a chat works: its folder, those that it names with their whole path, and beside the files that it knows. */
export async function findPlaces(session: SessionInstance, next?: ToolCall): Promise<Place[]> {
  const folders = [engineFolderOf(session), ownFolderOf(session)];
  const named = new Set(pathsIn(next?.tool_input));
  for (const entry of session.entries.toReversed())
    for (const block of blocksOf(entry))
      if (block.type === 'tool_use') for (const path of pathsIn(block.input)) named.add(path);
  const places = folders.map((folder): Place => ({ folder, isWhole: true }));
  const known = listKnownFiles(session).files;
  const copies = dirname(getFormerVersionsPath(session.workspace.rootPath, session.id));
  for (const path of new Set([...known.keys(), ...[...named].slice(0, MAX_NAMED_PATHS)])) {
    if (isForeignPath(path, folders) || isOutOfReach(path) || pathStartsWith(path, copies)) continue;
    if (!known.has(path) && IS_INTERNAL.test(path)) continue;
    const isWhole = (await stat(path).catch(() => undefined))?.isDirectory();
    if (isWhole === undefined) continue;
    const folder = isWhole ? path : dirname(path);
    if (await isWritable(folder))
      places.push({ folder, isWhole, file: !isWhole && known.has(path) ? path : undefined });
  }
  return places;
}

export interface FoundFile {
  path: string;
  changedAt: number;
  bytes: number;
  /** On its disk, wherever there it is moved to. */
  id: number;
  /** A copy of what only a cloud holds would fetch it whole. A small file can lie in its folder's own records. */
  isHere: boolean;
  /** In a program for documents, where the user may be at work on it. */
  isOpen?: boolean;
}

export async function lookAt(path: string): Promise<FoundFile | undefined> {
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) return undefined;
  const { mtimeMs: changedAt, size: bytes, ino: id, blocks } = found;
  return { path, changedAt, bytes, id, isHere: blocks > 0 || bytes < 4096 };
}

/** These hold far more than a chat works with. */
const holdsAll = (folder: string) => [homedir(), tmpdir(), '/tmp'].some((all) => pathStartsWith(all, folder));

/**
 * While Word has "My letter.docx" open, "~$ letter.docx" lies beside it; beside "List.xlsx", "~$List.xlsx". LibreOffice
 * calls it ".~lock.List.xlsx#".
 */
function listOpen(names: readonly string[]): (name: string) => boolean {
  const open = new Set(names.flatMap((name) => /^(?:~\$|\.~lock\.)(.+?)#?$/.exec(name)?.[1] ?? []));
  return (name) => open.has(name) || open.has(name.slice(2));
}

/** The documents in the places, each once. One by one: a disk that does not answer holds a thread for each look. */
export async function findDocuments(places: readonly Place[]): Promise<FoundFile[]> {
  const queue = [...places];
  const seen = new Map<string, boolean>();
  const documents = new Map<string, FoundFile>();
  for (const { file } of places) {
    const document = file && !documents.has(file) ? await lookAt(file) : undefined;
    if (document) documents.set(document.path, document);
  }
  let count = 0;
  for (const { folder, isWhole } of queue) {
    if (seen.get(folder) || (seen.has(folder) && !isWhole)) continue;
    const isDeep = isWhole && !holdsAll(folder);
    seen.set(folder, isWhole);
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const isOpen = listOpen(entries.map(({ name }) => name));
    for (const entry of entries) {
      count += 1;
      if (count > MAX_ENTRIES) return [...documents.values()];
      const path = join(folder, entry.name);
      if (entry.isDirectory()) {
        if (isDeep && !IS_INTERNAL.test(path.slice(folder.length))) queue.push({ folder: path, isWhole });
      } else if (isDocument(entry.name)) {
        const document = documents.get(path) ?? (await lookAt(path));
        if (document) documents.set(path, { ...document, isOpen: isOpen(entry.name) });
      }
    }
  }
  return [...documents.values()];
}
