import { KNOWN_FILE_EXTENSIONS } from '../files/file-classification';
import { getFileExtension } from '../files/file-extensions';
import { percentDecode } from '../links/percent-decode';
import { isSessionFileRef } from '../transcript/session-file-ref';

const PATH_START = String.raw`(?:/(?!/)|~/|\./|[a-z]:[\\/]|\\\\)`;
const FILE_PATH = new RegExp(`^${PATH_START}`, 'i');
/** Before a path on this computer. Another host's begins right behind the two slashes. */
const FILE_SCHEME = /^file:\/\/(?:\/(?=[a-z]:)|(?=\/))/i;
const WINDOWS_PATH = /^(?:[a-z]:(?:[\\/]|%5c)|\\\\)/i;
/** Neither an address nor a fragment of this text. */
const RELATIVE = /^[^/\\:#?][^:]*$/;
/** As in "app.ts:12", "app.ts:12:5" and "app.ts:12-20". */
const LINES = /:\d+(?:[:-]\d+)*$/;

/**
 * A link that shows the name of its file goes on to that, whatever signs the path has, as in "1) Offer.docx". One that has come
 * to the end of another file's is whole.
 */
const NAMED = String.raw`(?<=\[(?<name>[^[\]\n]+)\]\()(?<named>(?:(?!\]\(|\.\w{1,5}\))[^<>\n])*?[\\/]\k<name>)`;
const LINK = new RegExp(String.raw`\]\((?:${NAMED}|<?(?<other>(?:[^()<>\n]|\([^()<>\n]*\))+)>?)\)`, 'g');
const CODE_OR_LINK = new RegExp(
  String.raw`(?<ticks>\x60+)[\s\S]*?\k<ticks>|!?\[(?<words>(?:\\.|[^[\]\\\n]|\[[^[\]\n]*\])*)${LINK.source}`,
  'g',
);
/** Before another one or a sign, as in "\\server\data" and "C:\Users\ada\.config", Markdown takes it for an escape. */
const LOST_BACKSLASH = /^\\(?=\\[^\\])|(?<!\\)\\(?=[!-/:-@[\]-`{-~])/g;
const TITLE = /\s(?:"[^"]*"|'[^']*')\s*$/;

const isKnownFile = (path: string) => KNOWN_FILE_EXTENSIONS.has(getFileExtension(path));

export const withoutLines = (path: string) => path.replace(LINES, '');

/** The file that a link names; undefined for an address. The parser has escaped what a URL cannot hold. */
export function filePathOfLink(target: string): string | undefined {
  const whole = percentDecode(target).replace(FILE_SCHEME, '');
  // "plan.md#costs" and "plan.md:12" lead to a place in a file, whereas "C# notes.md" and "Season 2025:26" are whole names.
  const [file = ''] = withoutLines(whole).split('#', 1);
  const path = isKnownFile(file) ? file : whole;
  const isFile = FILE_PATH.test(path) || isSessionFileRef(path) || (RELATIVE.test(path) && isKnownFile(path));
  return isFile ? path : undefined;
}

const leadsToFile = (target: string) => /^file:/i.test(target) || filePathOfLink(target) !== undefined;

/** For somebody who has none of the files: each link to one becomes its words. */
export function withoutFileLinks(text: string): string {
  return text.replace(CODE_OR_LINK, (written, ...details) => {
    const { words, named, other = '' } = details.at(-1);
    return words !== undefined && leadsToFile(named ?? other) ? words : written;
  });
}

/** The files to which a model's text links by their path. */
export function linkedFilesOf(text: string): string[] {
  return [...text.matchAll(LINK)].flatMap(
    ([, , named, target = '']) => filePathOfLink(named ?? target) ?? [],
  );
}

/** Models write the path as it is, where Markdown wants angle brackets around blanks, and two backslashes for one. */
export function withWholeFileLinks(text: string): string {
  return text.replace(LINK, (written, _words, named?: string, other = '') => {
    const path = named ?? other;
    if (filePathOfLink(path) === undefined) return written;
    const target = WINDOWS_PATH.test(path) ? path.replace(LOST_BACKSLASH, '\\\\') : path;
    const isWhole = named || written.startsWith('](<') || (path.includes(' ') && !TITLE.test(path));
    return isWhole ? `](<${target}>)` : `](${target})`;
  });
}
