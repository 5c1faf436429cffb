import { constants } from 'node:fs';
import { access, stat } from 'node:fs/promises';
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
import { getAllFormerVersionsPath } from '@ostral/shared/sessions/session-paths';
import { isRecordName } from '@ostral/shared/sessions/storage';
import { isForeignPath } from '../../platform/validate-file-path';
import type { SessionInstance } from '../session-instance';
import type { DiskThread, FoundFile } from './disk-thread';
import { engineFolderOf, listKnownFiles, ownFolderOf } from './known-files';

/** What people go on writing in. A folder can hold thousands of scans and pictures beside it, which scripts seldom change. */
const WRITTEN_KINDS: ReadonlySet<string> = new Set([
  ...OFFICE_DOCUMENT_EXTENSIONS,
  ...SPREADSHEET_EXTENSIONS,
  ...MARKDOWN_EXTENSIONS,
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
export const isWritten = ({ path }: FoundFile) => WRITTEN_KINDS.has(getFileExtension(path));
const TEXT_KINDS: ReadonlySet<string> = new Set([...WRITTEN_KINDS, ...PDF_EXTENSIONS]);
/** Of a repository they alone count. What builds and other tools write there is nobody's work. */
const DOCUMENT_KINDS: ReadonlySet<string> = new Set([...TEXT_KINDS, ...IMAGE_EXTENSIONS]);
/** Mail programs, browsers and others write into these at any time, also in the folders of the user. */
const PROGRAM_KINDS: ReadonlySet<string> = new Set([
  ...['db', 'sqlite', 'sqlite3', 'pst', 'ost', 'mbox', 'msf', 'dat'],
  ...['log', 'tmp', 'lock', 'part', 'crdownload'],
]);
/** Of which the time is looked at: some tenths of a second. */
const MAX_ENTRIES = 35_000;
/** They are copied anew for each turn. While more are copied or dropped than there is time for, the next call has no guard. */
const MAX_FILES = 5000;
const MAX_NAMED_PATHS = 200;
/** Of the latest calls. Each look compares all with the folders. */
const MAX_NAMES = 5000;
const MAX_NAME_LENGTH = 255;

/** Folders of programs, not of the user's documents. Before a look into "Photos Library.photoslibrary" a Mac asks its user. */
const INNER_FOLDER = /^(?:\..+|node_modules|site-packages|.+\.(?:app|[a-z]+library))$/i;
/** The application's own has documents of the user's in it, such as memories. */
const isInner = (path: string) =>
  (pathStartsWith(path, getConfigDir()) ? path.slice(getConfigDir().length) : path)
    .split(/[\\/]/)
    .some((name) => INNER_FOLDER.test(name));

/** Out of the chat's folder. */
const PATH = /^(?:(?:~|\.\.|[a-z]:)?[\\/]|(?:~|\.\.)$)/i;
/** As in Path.home(), os.environ["HOME"] and a lone "cd", but not in "HOME INSURANCE". */
const HOME = /\bhome(?:dir)?\(\)|\bHOME\b(?! \w)|\bUSERPROFILE\b|\bcd\s*(?:$|[;&|])/;
/** Where a path goes on with what only the shell or the script knows, such as "*.docx". */
const PLACEHOLDER = /[^\\/]*[*?{$%[].*$/s;

function textsIn(input: object): string[] {
  const texts: string[] = [];
  JSON.stringify(input, (_, value) => {
    if (typeof value !== 'string') return value;
    texts.push(value.replace(/\$HOME\b|\$\{HOME\}/g, '~'));
    return undefined;
  });
  return texts;
}

interface Named {
  /** Of files and folders. Of one that a script puts together, the beginning. */
  paths: string[];
  /** All that can be the name of a folder, or the ending of a file's, in lower case. */
  names: string[];
}

const namedByInput = new WeakMap<object, Named>();

export function findNamed(input: object, folder: string): Named {
  const known = namedByInput.get(input);
  if (known) return known;
  const texts = textsIn(input);
  // In there, a path can have blanks in it.
  const quoted = texts.flatMap((text) => text.split(/["'`]/));
  const words = texts
    .flatMap((text) => text.split(/(?<!\\)[\s"'`;&|()<>=,]+/))
    .map((word) => word.replace(/\\(?=[^\w\\])/g, ''));
  const paths = [...texts, ...quoted, ...words].filter((text) => PATH.test(text));
  if (texts.some((text) => HOME.test(text))) paths.push('~');
  const names = [
    ...[...quoted, ...words].flatMap((text) => text.split(/[\\/]/)),
    ...texts.flatMap((text) => text.split(/\W+/)),
  ];
  const named = {
    paths: paths.map((path) => expandPath(path.replace(PLACEHOLDER, ''), folder)),
    names: [...new Set(names)]
      .filter((name) => name.length <= MAX_NAME_LENGTH)
      .map((name) => name.normalize().toLowerCase()),
  };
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
  /** All in the calls that can be a folder's or a file's ending. They lead on, as in Path.home() / "Pictures" / "Trip". */
  names: ReadonlySet<string>;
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
  const named = inputs.map((input) => findNamed(input, engineFolderOf(session)));
  const paths = [...new Set(named.flatMap(({ paths }) => paths))].slice(0, MAX_NAMED_PATHS);
  const names = new Set<string>();
  for (const call of named) if (names.size < MAX_NAMES) for (const name of call.names) names.add(name);
  const known = listKnownFiles(session).files;
  const copies = getAllFormerVersionsPath(session.workspace.rootPath);
  /** What is around these holds far more than the documents of a chat. The home folder counts whole, though some lie in it. */
  const inner = [dirname(ownFolder), dirname(homedir()), tmpdir(), '/tmp'];
  const places: Place[] = [];
  const add = (folder: string, file?: string) =>
    places.push({
      folder,
      isWhole: !file && (folder === homedir() || !inner.some((path) => pathStartsWith(path, folder))),
      file: file && known.has(file) ? file : undefined,
      // Elsewhere among the application's own files lie its records.
      isOfPrograms: pathStartsWith(folder, getConfigDir()) && !pathStartsWith(folder, ownFolder),
      names,
    });
  for (const folder of folders) add(folder);
  for (const path of new Set([...known.keys(), ...paths])) {
    if (isForeignPath(path, folders) || isOutOfReach(path) || pathStartsWith(path, copies)) continue;
    if (!known.has(path) && isInner(path)) continue;
    const stats = await stat(path).catch(() => undefined);
    if (!stats) continue;
    const folder = stats.isDirectory() ? path : dirname(path);
    if (await isWritable(folder)) add(folder, stats.isDirectory() ? undefined : path);
  }
  return places;
}

/** What people write in first, and last those to which only the home folder leads. */
export async function findDocuments(disk: DiskThread, places: readonly Place[]): Promise<FoundFile[]> {
  const found = await disk.run('search', {
    places: places.map(({ isOfPrograms, ...place }) => {
      const isHome = pathStartsWith(homedir(), place.folder);
      // There can be tens of thousands of pictures. Of those, too, count the kinds that are named.
      const kinds = isOfPrograms ? DOCUMENT_KINDS : isHome ? TEXT_KINDS : undefined;
      return { ...place, isHome, kinds };
    }),
    documentKinds: DOCUMENT_KINDS,
    writtenKinds: WRITTEN_KINDS,
    programKinds: PROGRAM_KINDS,
    innerFolder: INNER_FOLDER,
    programFolders: [getConfigDir(), ...['Library', 'AppData'].map((name) => join(homedir(), name))],
    maxEntries: MAX_ENTRIES,
    maxFiles: MAX_FILES,
  });
  const known = new Set(places.map(({ file }) => file));
  const isPrivate = ({ path }: FoundFile) =>
    !DOCUMENT_KINDS.has(getFileExtension(path)) && (isRecordName(basename(path)) || isSensitivePath(path));
  return found.filter((file) => known.has(file.path) || !isPrivate(file));
}
