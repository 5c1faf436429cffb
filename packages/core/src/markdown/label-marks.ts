import { filePathOfLink } from './file-links';

/** As in "[1]: https://a.example". A footnote's begins with "^". */
const LABEL =
  /\[(?<=^[ \t>]*(?:(?:[-+*]|\d+[.)])[ \t]+)*\[)(?=(?!\^)(?:[^[\]\\]|\\.)+\]:\s*(?:<([^<>\n]*)>|(\S+)))/gm;
const ADDRESS = /^(?:$|#|www\.|\.{0,2}\/|(?:https?|mailto|tel|file|ostral):)/i;

const isAddress = (target: string) => ADDRESS.test(target) || filePathOfLink(target) !== undefined;

/** In "[Anna]: yes", Markdown takes the answer for an address to which each "[Anna]" of the text leads, and does not show it. */
export const withOwnLabels = (text: string) =>
  text.replace(LABEL, (bracket, quoted?: string, bare = '') =>
    isAddress(quoted ?? bare) ? bracket : `\\${bracket}`,
  );
