import { filePathOfLink } from './file-links';

/** As in "[1]: https://a.example". A footnote's begins with "^". */
const LABEL =
  /\[(?<=^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)*\[)(?=(?!\^)((?:[^[\]\\]|\\.)+)\]:\s*(?:<([^<>\n]*)>|(\S+)))/gm;
const ADDRESS = /^(?:$|#|www\.|\.{0,2}\/|(?:https?|mailto|tel|file|ostral):)/i;

const isAddress = (target: string) => ADDRESS.test(target) || filePathOfLink(target) !== undefined;

/**
 * In "[Anna]: yes", Markdown takes the answer for an address to which each "[Anna]" of the text leads, and does not show it.
 * It is one where a link with words of its own leads there, as "[MIT][license]" does to "[license]: LICENSE".
 */
export function withOwnLabels(text: string): string {
  const links = text.toLowerCase();
  return text.replace(LABEL, (bracket, label: string, quoted?: string, bare = '') =>
    isAddress(quoted ?? bare) || links.includes(`][${label.toLowerCase()}]`) ? bracket : `\\${bracket}`,
  );
}
