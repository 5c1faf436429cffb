import { constants, existsSync } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import {
  IMAGE_EXTENSIONS,
  MARKDOWN_EXTENSIONS,
  OFFICE_DOCUMENT_EXTENSIONS,
  PDF_EXTENSIONS,
  SPREADSHEET_EXTENSIONS,
} from '@ostral/core/files/file-extensions';
import { blocksOf } from '@ostral/core/transcript/entry-blocks';
import type { ToolCall } from '@ostral/shared/agent/hooks/file-guard';
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { isOutOfReach } from '@ostral/shared/files/folder-reach';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { isRecordName } from '@ostral/shared/sessions/storage';
import { isForeignPath } from '../../platform/validate-file-path';
import type { SessionInstance } from '../session-instance';
import type { DiskThread, FoundFile } from './disk-thread';
import { engineFolderOf, listKnownFiles, ownFolderOf } from './known-files';

const DOCUMENT_EXTENSIONS = [
  ...OFFICE_DOCUMENT_EXTENSIONS,
  ...SPREADSHEET_EXTENSIONS,
  ...MARKDOWN_EXTENSIONS,
  ...PDF_EXTENSIONS,
  ...IMAGE_EXTENSIONS,
  'html',
  'htm',
  'css',
  'txt',
];
const DOCUMENT_NAME = new RegExp(String.raw`\.(?:${DOCUMENT_EXTENSIONS.join('|')})$`, 'i');
/** Some tenths of a second. */
const MAX_ENTRIES = 30_000;
const MAX_NAMED_PATHS = 200;

/** Folders of programs, not of the user's documents. Before a look into "Photos Library.photoslibrary" a Mac asks its user. */
const INNER_FOLDER = /^(?:\..+|node_modules|.+\.(?:app|[a-z]+library))$/i;
const isInner = (path: string) => path.split(/[\\/]/).some((name) => INNER_FOLDER.test(name));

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
    // A script may put them together: Path.home() / "Documents".
    if (/home/i.test(value))
      for (const [name] of value.matchAll(/(?<=["'`])[^"'`\n\\/]+(?=["'`])/g))
        if (existsSync(join(homedir(), name))) paths.push(`~/${name}`);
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
  /** One that the chat knows. */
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
    if (!known.has(path) && isInner(path)) continue;
    const isWhole = (await stat(path).catch(() => undefined))?.isDirectory();
    if (isWhole === undefined) continue;
    const folder = isWhole ? path : dirname(path);
    if (await isWritable(folder))
      places.push({ folder, isWhole, file: !isWhole && known.has(path) ? path : undefined });
  }
  return places;
}

/** These hold far more than a chat works with. */
const holdsAll = (folder: string) => [homedir(), tmpdir(), '/tmp'].some((all) => pathStartsWith(all, folder));

/** The user's files in the places, whatever they are, and in a project of programs only documents. The latest first. */
export async function findDocuments(
  disk: DiskThread,
  session: SessionInstance,
  places: readonly Place[],
): Promise<FoundFile[]> {
  const ownFolder = ownFolderOf(session);
  const found = await disk.run('search', {
    places: places.map(({ folder, isWhole, file }) => ({
      folder,
      isDeep: isWhole && !holdsAll(folder),
      isOfPrograms: pathStartsWith(folder, getConfigDir()) && !pathStartsWith(folder, ownFolder),
      file,
    })),
    documentName: DOCUMENT_NAME,
    innerFolder: INNER_FOLDER,
    maxEntries: MAX_ENTRIES,
  });
  return found
    .filter(({ path }) => !isRecordName(basename(path)))
    .sort((one, other) => other.changedAt - one.changedAt);
}
