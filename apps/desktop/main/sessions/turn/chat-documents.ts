import { constants } from 'node:fs';
import { access, readdir, stat } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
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
import { getConfigDir } from '@ostral/shared/config/config-dir';
import { isOutOfReach } from '@ostral/shared/files/folder-reach';
import { pathStartsWith } from '@ostral/shared/paths/compare-paths';
import { expandPath } from '@ostral/shared/paths/portable-path';
import { isSensitivePath } from '@ostral/shared/paths/sensitive-paths';
import { getFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { isRecordName } from '@ostral/shared/sessions/storage';
import { isForeignPath } from '../../platform/validate-file-path';
import type { SessionInstance } from '../session-instance';
import type { DiskThread, FoundFile } from './disk-thread';
import { engineFolderOf, listKnownFiles, ownFolderOf } from './known-files';

/** Of a repository they alone count. What builds and other tools write there is nobody's work. */
const DOCUMENT_KINDS: ReadonlySet<string> = new Set([
  ...OFFICE_DOCUMENT_EXTENSIONS,
  ...SPREADSHEET_EXTENSIONS,
  ...MARKDOWN_EXTENSIONS,
  ...PDF_EXTENSIONS,
  ...IMAGE_EXTENSIONS,
  ...['docm', 'pptm', 'odt', 'odp', 'vcf', 'ics', 'tif', 'tex', 'ipynb'],
  // Translations, their memories and terms.
  ...['xliff', 'sdlxliff', 'mqxliff', 'mxliff', 'xlf', 'tmx', 'sdltm', 'tbx', 'po'],
  // Drawings, layouts and books.
  ...['psd', 'ai', 'eps', 'indd', 'idml', 'dwg', 'dxf', 'odg', 'vsdx', 'drawio', 'epub'],
  // Subtitles.
  ...['srt', 'vtt', 'ass'],
  'html',
  'htm',
  'css',
  'txt',
]);
/** Mail programs, browsers and others write into these at any time, also in the folders of the user. */
const PROGRAM_KINDS: ReadonlySet<string> = new Set([
  ...['db', 'sqlite', 'sqlite3', 'pst', 'ost', 'mbox', 'msf', 'dat'],
  ...['log', 'tmp', 'lock', 'part', 'crdownload'],
]);
/** Some tenths of a second. */
const MAX_ENTRIES = 30_000;
const MAX_ENTRIES_OF_HOME = 10_000;
/** They are copied anew for each turn. While more are copied or dropped than there is time for, the next call has no guard. */
const MAX_FILES = 5000;
const MAX_FILES_OF_HOME = 2000;
const MAX_NAMED_PATHS = 200;
const MAX_NAME_LENGTH = 255;

/** Folders of programs, not of the user's documents. Before a look into "Photos Library.photoslibrary" a Mac asks its user. */
const INNER_FOLDER = /^(?:\..+|node_modules|site-packages|.+\.(?:app|[a-z]+library))$/i;
/** The application's own has documents of the user's in it, such as memories. */
const isInner = (path: string) =>
  (pathStartsWith(path, getConfigDir()) ? path.slice(getConfigDir().length) : path)
    .split(/[\\/]/)
    .some((name) => INNER_FOLDER.test(name));

const START = String.raw`(?:~|\$HOME|\$\{HOME\}|\.\.)`;
const ROOT = String.raw`(?:(?:${START}|[a-z]:)?[\\/]|${START}(?![^\s"'\x60;|&)]))`;
const IS_PATH = new RegExp(`^${ROOT}`, 'i');
/** Paths that lead out of the chat's folder, in a command or a script, between quotes or as a word of their own. */
const PATHS = new RegExp(
  String.raw`(["'\x60])(${ROOT}(?:(?!\1).)*)|(?<![^\s=(:,<>])(${ROOT}(?:\\.|[^\s\\"'\x60;|&<>()])*)`,
  'gi',
);
/** As in Path.home(), os.environ["HOME"] and a lone "cd", but not in "HOME INSURANCE". */
const HOME = /\bhome(?:dir)?\(\)|\.HOME\b|["']HOME["']|(?<!\$)\{\s*HOME\b|\bUSERPROFILE\b|\bcd\s*(?:$|[;&|])/;
/** Where a path goes on with what only the shell or the script knows, such as "*.docx". */
const PLACEHOLDER = /[^\\/]*[*?{$%[].*$/s;

function textsIn(input: object): string[] {
  const texts: string[] = [];
  JSON.stringify(input, (_, value) => {
    if (typeof value !== 'string') return value;
    texts.push(value);
    return undefined;
  });
  return texts;
}

const namedByInput = new WeakMap<object, string[]>();

/** Files and folders. Of a path that a script puts together, its beginning. */
function findNamed(input: object, folder: string): string[] {
  const known = namedByInput.get(input);
  if (known) return known;
  const paths = textsIn(input).flatMap((text) => [
    ...(IS_PATH.test(text) ? [text] : []),
    ...[...text.matchAll(PATHS)].map(
      ([, , quoted, word = '']) => quoted ?? word.replace(/\\(?=[^\w\\])/g, ''),
    ),
    ...(HOME.test(text) ? ['~'] : []),
  ]);
  const named = paths.map((path) =>
    expandPath(path.replace(/^\$(?:HOME|\{HOME\})/, '~').replace(PLACEHOLDER, ''), folder),
  );
  namedByInput.set(input, named);
  return named;
}

export interface Place {
  folder: string;
  /** With the folders in it. Beside a single file lies what may be another's business. */
  isWhole: boolean;
  /** One that the chat knows, of any kind. */
  file?: string;
  /** Only documents count there. */
  isOfPrograms: boolean;
}

const programFolders = () => ['Library', 'AppData'].map((name) => join(homedir(), name));

const wordsByInput = new WeakMap<object, Set<string>>();

/** All that can be the name of a folder in a call. */
function wordsIn(input: object): Set<string> {
  const known = wordsByInput.get(input);
  if (known) return known;
  const words = new Set<string>();
  // Between quotes, a name can have blanks in it.
  for (const text of textsIn(input))
    for (const between of [/["'`/\\]+/, /["'`/\\\s;&|()<>=,]+/])
      for (const word of text.replaceAll('\\ ', ' ').normalize().split(between))
        if (word.length <= MAX_NAME_LENGTH) words.add(word);
  wordsByInput.set(input, words);
  return words;
}

/** Where the names in calls lead from a folder on, as in Path.home() / "Pictures" / "Trip", with the folders on the way. */
async function followNames(
  folder: string,
  calls: Set<string>[],
): Promise<Pick<Place, 'folder' | 'isWhole'>[]> {
  // The application's own has the copies in it.
  const closed = [getConfigDir(), ...programFolders()];
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const folders = entries.filter((entry) => {
    const path = join(folder, entry.name);
    return entry.isDirectory() && !isInner(path) && !closed.some((other) => pathStartsWith(path, other));
  });
  const names = folders.map(({ name }) => name.normalize());
  const places = [{ folder, isWhole: calls.some((words) => !names.some((name) => words.has(name))) }];
  // One by one: a server that is out of reach holds each look for long.
  for (const { name } of folders) {
    const leading = calls.filter((words) => words.has(name.normalize()));
    if (leading.length > 0) places.push(...(await followNames(join(folder, name), leading)));
  }
  return places;
}

/** A command also names programs, in folders where it can change nothing. */
const isWritable = (folder: string) =>
  access(folder, constants.W_OK).then(
    () => true,
    () => false,
  );

/** Where a chat works: its folder, those that it names, with all that is in them, and beside the files that it knows. */
export async function findPlaces(session: SessionInstance, next?: ToolCall): Promise<Place[]> {
  const ownFolder = ownFolderOf(session);
  const folders = [engineFolderOf(session), ownFolder];
  const calls = session.entries
    .toReversed()
    .flatMap((entry) => blocksOf(entry).flatMap((block) => (block.type === 'tool_use' ? block.input : [])));
  const inputs = [next?.tool_input, ...calls].filter((input) => typeof input === 'object' && input !== null);
  const named = new Set(inputs.flatMap((input) => findNamed(input, engineFolderOf(session))));
  /** Elsewhere among the application's own files lie its records. */
  const isOfPrograms = (folder: string) =>
    pathStartsWith(folder, getConfigDir()) && !pathStartsWith(folder, ownFolder);
  const places = folders.map(
    (folder): Place => ({ folder, isWhole: true, isOfPrograms: isOfPrograms(folder) }),
  );
  const known = listKnownFiles(session).files;
  const copies = dirname(getFormerVersionsPath(session.workspace.rootPath, session.id));
  for (const path of new Set([...known.keys(), ...[...named].slice(0, MAX_NAMED_PATHS)])) {
    if (isForeignPath(path, folders) || isOutOfReach(path) || pathStartsWith(path, copies)) continue;
    if (!known.has(path) && isInner(path)) continue;
    const isFolder = (await stat(path).catch(() => undefined))?.isDirectory();
    if (isFolder === undefined) continue;
    const folder = isFolder ? path : dirname(path);
    if (await isWritable(folder))
      places.push({
        folder,
        // The workspace's folder holds all its chats.
        isWhole: isFolder && !pathStartsWith(dirname(ownFolder), folder),
        file: !isFolder && known.has(path) ? path : undefined,
        isOfPrograms: isOfPrograms(folder),
      });
  }
  const starts = new Set([engineFolderOf(session), ...(named.has(homedir()) ? [homedir()] : [])]);
  for (const start of starts)
    if (!isOutOfReach(start))
      for (const place of await followNames(start, inputs.map(wordsIn)))
        if (await isWritable(place.folder))
          places.push({ ...place, isOfPrograms: isOfPrograms(place.folder) });
  return places;
}

/** These hold far more than the user's documents. */
const holdsAll = (folder: string) =>
  [dirname(homedir()), tmpdir(), '/tmp'].some((all) => pathStartsWith(all, folder));

/** The latest documents first, and last those to which only the home folder leads. */
export async function findDocuments(disk: DiskThread, places: readonly Place[]): Promise<FoundFile[]> {
  const found = await disk.run('search', {
    places: places.map(({ folder, isWhole, ...place }) => ({
      ...place,
      folder,
      isDeep: isWhole && !holdsAll(folder),
      isHome: pathStartsWith(homedir(), folder),
    })),
    documentKinds: DOCUMENT_KINDS,
    pictureKinds: IMAGE_EXTENSIONS,
    programKinds: PROGRAM_KINDS,
    innerFolder: INNER_FOLDER,
    programFolders: programFolders(),
    maxEntries: MAX_ENTRIES,
    maxFiles: MAX_FILES,
    maxEntriesOfHome: MAX_ENTRIES_OF_HOME,
    maxFilesOfHome: MAX_FILES_OF_HOME,
  });
  const known = new Set(places.map(({ file }) => file));
  const isPrivate = ({ path }: FoundFile) =>
    !DOCUMENT_KINDS.has(getFileExtension(path)) && (isRecordName(basename(path)) || isSensitivePath(path));
  return found.filter((file) => known.has(file.path) || !isPrivate(file));
}
