/*
 * Finds web addresses, email addresses and file paths in plain text, and returns them in order of
 * position. Offsets count in the given text, with `end` exclusive.
 */
import { KNOWN_FILE_EXTENSIONS } from '@ostral/core/files/file-classification';
import { LinkifyIt } from 'linkify-it';

export interface TextLink {
  type: 'url' | 'email' | 'file';
  text: string;
  url: string;
  start: number;
  /** Exclusive. */
  end: number;
}

const FILE_PATH = String.raw`(?:/|~/|\./)[\w\-./@]+\.(?:${[...KNOWN_FILE_EXTENSIONS].join('|')})`;

const FILE_PATH_IN_TEXT = new RegExp(String.raw`(?<=^|[\s(\[{<"'*\x60])${FILE_PATH}(?![\w/-]|\.\w)`, 'gi');
const TRAILING_EMPHASIS = /[*_~]+$/;

const linkify = new LinkifyIt();

export function detectTextLinks(text: string): TextLink[] {
  const addresses = (linkify.match(text) ?? []).map((match): TextLink => {
    // Emphasis marks can be caught at the end of a match. 23 characters from index 2 that end in
    // "**" give a text of 21 and an `end` of 23.
    const shown = match.raw.replace(TRAILING_EMPHASIS, '');
    return {
      type: match.schema === 'mailto:' ? 'email' : 'url',
      text: shown,
      url: match.url.replace(TRAILING_EMPHASIS, ''),
      start: match.index,
      end: match.index + shown.length,
    };
  });
  // A path that overlaps an address is dropped, so the address wins.
  const files = [...text.matchAll(FILE_PATH_IN_TEXT)]
    .map(
      ({ 0: path, index }): TextLink => ({
        type: 'file',
        text: path,
        url: path,
        start: index,
        end: index + path.length,
      }),
    )
    .filter((file) => !addresses.some(({ start, end }) => file.start < end && start < file.end));
  return [...addresses, ...files].sort((a, b) => a.start - b.start);
}
