import { constants } from 'node:fs';
import { access, readdir, stat } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname } from 'node:path';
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
/** Some tenths of a second. */
const MAX_ENTRIES = 30_000;
const MAX_NAMED_PATHS = 200;

/** Folders of programs, not of the user's documents. Before a look into "Photos Library.photoslibrary" a Mac asks its user. */
const INNER_FOLDER = /^(?:\..+|node_modules|site-packages|.+\.(?:app|[a-z]+library))$/i;
/** The application's own has documents of the user's in it, such as memories. */
const isInner = (path: string) =>
  (pathStartsWith(path, getConfigDir()) ? path.slice(getConfigDir().length) : path)
    .split(/[\\/]/)
    .some((name) => INNER_FOLDER.test(name));

const ROOT = String.raw`(?:~|\$HOME|\$\{HOME\}|[a-z]:)?[\\/]`;
const IS_WHOLE_PATH = new RegExp(`^${ROOT}`, 'i');
/** Whole paths in a command or a script, between quotes or as a word of their own. */
const WHOLE_PATHS = new RegExp(
  String.raw`(["'\x60])(${ROOT}(?:(?!\1).)*)|(?<![^\s=(:,<>])(${ROOT}(?:\\.|[^\s\\"'\x60;|&<>()])*)`,
  'gi',
);
/**
 * A script may put them together: Path.home() / "Documents", f"{home}/Documents/Letters", cd ~ && cd Documents/Letters. In
 * others, "Desktop" is a word.
 */
const FINDS_HOME = /~|home|userprofile/i;
const FROM_HOME =
  /(?<=["'`}][\\/]?)([^"'`\n\\/]+)[^"'`\n]*(?=["'`])|(?<![^\s=(])([^\s"'`\\/]+)[\\/][^\s"'`;|&<>()]*/g;
/** Where a path goes on with what only the shell or the script knows, such as "*.docx". */
const PLACEHOLDER = /[^\\/]*[*?{$%[].*$/s;

/** As in "Film.srt", "*.dwg" and "*.{srt,vtt}", but not in "console.log(1)". */
const KINDS = /\.(?:\{([\w,]+)\}|(\w+))(?![\w.(])/g;

interface Named {
  paths: string[];
  /** Extensions, in lower case. */
  kinds: string[];
}

const namedByInput = new WeakMap<object, Named>();

interface Home {
  /** What is in it. It can lie on a server, so it is read once for all calls. */
  names: ReadonlySet<string>;
  /** Where the chat works in it. */
  isChats: boolean;
}

function findNamed(input: unknown, home: Home): Named {
  if (typeof input !== 'object' || input === null) return { paths: [], kinds: [] };
  const known = namedByInput.get(input);
  if (known) return known;
  const paths: string[] = [];
  const kinds = new Set<string>();
  JSON.stringify(input, (_, value) => {
    if (typeof value !== 'string') return value;
    for (const [, several, one = ''] of value.matchAll(KINDS))
      for (const kind of (several ?? one).toLowerCase().split(',')) kinds.add(kind);
    if (IS_WHOLE_PATH.test(value)) paths.push(value);
    for (const [, , quoted, word = ''] of value.matchAll(WHOLE_PATHS))
      paths.push(quoted ?? word.replace(/\\(?=[^\w\\])/g, ''));
    if (home.isChats || FINDS_HOME.test(value))
      for (const [name, quoted, word = ''] of value.matchAll(FROM_HOME))
        if (home.names.has(quoted ?? word)) paths.push(`~/${name}`);
    return undefined;
  });
  const folders = paths.map((path) =>
    expandPath(path.replace(/^\$(?:HOME|\{HOME\})/, '~').replace(PLACEHOLDER, '')),
  );
  const named = { paths: folders, kinds: [...kinds] };
  namedByInput.set(input, named);
  return named;
}

export interface Place {
  folder: string;
  /** With the folders in it. Beside a single file lies what may be another's business. */
  isWhole: boolean;
  /** One that the chat knows, of any kind. */
  file?: string;
  /** Of the files that count there. */
  kinds: ReadonlySet<string>;
}

/** A command also names programs, in folders where it can change nothing. */
const isWritable = (folder: string) =>
  access(folder, constants.W_OK).then(
    () => true,
    () => false,
  );

/**
 * Where a chat works: its folder, those that it names with their whole path or from the home folder on, and beside the files
 * that it knows. What counts there are texts and documents, and files of each kind that its calls name: in the same folders mail
 * programs and others keep theirs.
 */
export async function findPlaces(session: SessionInstance, next?: ToolCall): Promise<Place[]> {
  const ownFolder = ownFolderOf(session);
  const folders = [engineFolderOf(session), ownFolder];
  const inputs = session.entries
    .toReversed()
    .flatMap((entry) => blocksOf(entry).flatMap((block) => (block.type === 'tool_use' ? block.input : [])));
  const home = {
    names: new Set(await readdir(homedir()).catch(() => [])),
    isChats: folders.includes(homedir()),
  };
  const calls = [next?.tool_input, ...inputs].map((input) => findNamed(input, home));
  const named = new Set(calls.flatMap(({ paths }) => paths));
  const kinds = new Set([...DOCUMENT_KINDS, ...calls.flatMap((call) => call.kinds)]);
  /** Elsewhere among the application's own files lie its records. */
  const kindsIn = (folder: string) =>
    pathStartsWith(folder, getConfigDir()) && !pathStartsWith(folder, ownFolder) ? DOCUMENT_KINDS : kinds;
  const places = folders.map((folder): Place => ({ folder, isWhole: true, kinds: kindsIn(folder) }));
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
        kinds: kindsIn(folder),
      });
  }
  return places;
}

/** These hold far more than a chat works with. */
const holdsAll = (folder: string) => [homedir(), tmpdir(), '/tmp'].some((all) => pathStartsWith(all, folder));

/** The latest first. */
export async function findDocuments(disk: DiskThread, places: readonly Place[]): Promise<FoundFile[]> {
  const found = await disk.run('search', {
    places: places.map(({ folder, isWhole, file, kinds }) => ({
      folder,
      isDeep: isWhole && !holdsAll(folder),
      file,
      kinds,
    })),
    documentKinds: DOCUMENT_KINDS,
    innerFolder: INNER_FOLDER,
    maxEntries: MAX_ENTRIES,
  });
  const known = new Set(places.map(({ file }) => file));
  const isPrivate = (path: string) =>
    !DOCUMENT_KINDS.has(getFileExtension(path)) && (isRecordName(basename(path)) || isSensitivePath(path));
  return found
    .filter(({ path }) => known.has(path) || !isPrivate(path))
    .sort((one, other) => other.changedAt - one.changedAt);
}
