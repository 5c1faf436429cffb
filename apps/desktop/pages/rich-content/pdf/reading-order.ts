import type { TextContent, TextItem } from 'pdfjs-dist/types/src/display/api';

/** R runs to the left, L to the right, N is a number, and "-" goes with what stands around it. */
function kindOf({ str, dir }: TextItem): string {
  if (/\p{L}/u.test(str)) return dir === 'rtl' ? 'R' : 'L';
  return /\p{N}/u.test(str) ? 'N' : '-';
}

const MIRRORED = '()[]{}<>«»';
const mirror = (sign: string) => MIRRORED[MIRRORED.indexOf(sign) ^ 1] ?? sign;

/** A page has the signs that its reader sees: brackets by their shape, and Arabic letters as they look within a word. */
const asWritten = (shown: string) => shown.normalize('NFKC').replace(/[()[\]{}<>«»]/g, mirror);

function readLine(line: TextItem[], isRtlPage: boolean): TextItem[] {
  const end = line.at(-1);
  if (!end || !line.some(({ dir }) => dir === 'rtl')) return line;
  const pieces = line
    .filter(({ str }) => str !== '')
    .sort((one, other) => one.transform[4] - other.transform[4]);
  let kinds = pieces.map(kindOf).join('');
  const letters = kinds.replace(/[N-]/g, '');
  // A line that begins in one language and ends in the other runs as its page does.
  const isRtl = letters.at(0) === letters.at(-1) ? letters.startsWith('R') : isRtlPage;

  kinds = kinds.replace(isRtl ? /L[LN-]*[LN]/g : /R[RN-]*R/g, (run: string, start: number) => {
    pieces.splice(start, run.length, ...pieces.slice(start, start + run.length).reverse());
    return run.charAt(0).repeat(run.length);
  });
  const read = pieces.map((piece, index) => {
    const kind = kinds[index];
    let { str } = piece;
    if (kind === 'R' || (isRtl && kind === '-')) str = asWritten(str);
    // The full stop after a number stands at its left.
    else if (isRtl && kind === 'N') str = str.replace(/^([.,:;!?]+)(.+)/, '$2$1');
    return { ...piece, str, hasEOL: false };
  });
  if (isRtl) read.reverse();
  return [...read, { ...end, str: '', hasEOL: end.hasEOL }];
}

/** Puts lines in Hebrew or Arabic, which a document may store from left to right, into the order in which they are read. */
export function inReadingOrder({ items, ...content }: TextContent): TextContent {
  const lines: TextItem[][] = [[]];
  for (const item of items) {
    if (!('str' in item)) continue;
    lines.at(-1)?.push(item);
    if (item.hasEOL) lines.push([]);
  }
  const letters = (direction: string) =>
    lines.flat().reduce((sum, { str, dir }) => (dir === direction ? sum + str.length : sum), 0);
  const isRtlPage = letters('rtl') > letters('ltr');
  return { ...content, items: lines.flatMap((line) => readLine(line, isRtlPage)) };
}
