import { filePathOfLink } from './file-links';

/** As in "[1]: https://a.example". A footnote's begins with "^". */
const LABEL =
  /\[(?<=^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)*\[)(?=(?!\^)(?:[^[\]\\]|\\.)+\]:\s*(?:<([^<>\n]*)>|(\S+)))/gm;
const ADDRESS = /^(?:$|#|www\.|\.{0,2}\/|(?:https?|mailto|tel|file|ostral):)/i;

const isAddress = (target: string) => ADDRESS.test(target) || filePathOfLink(target) !== undefined;

/**
 * In "[Anna]: yes", Markdown takes the answer for an address to which each "[Anna]" of the text leads, and does not show it.
 * Among addresses it is one, as in "[license]: LICENSE".
 */
export function withOwnLabels(text: string): string {
  const labels = [...text.matchAll(LABEL)];
  const haveAddress = labels.some(([, quoted, bare = '']) => isAddress(quoted ?? bare));
  return haveAddress ? text : text.replace(LABEL, '\\$&');
}
