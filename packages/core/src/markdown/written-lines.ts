import type { Parent, RootContent } from 'mdast';
import { without } from './without';

const LINE_BREAK = { type: 'break' } as const;
const isLineBreak = (node?: RootContent) => node?.type === 'html' && /^<br\s*\/?>$/i.test(node.value);

function keepLines(parent: Parent): void {
  parent.children = parent.children.flatMap((node, index, siblings): RootContent[] => {
    if ('children' in node) keepLines(node);
    if (isLineBreak(node)) return [LINE_BREAK];
    if (node.type !== 'text') return [node];
    const text = isLineBreak(siblings[index - 1]) ? node.value.replace(/^\r?\n/, '') : node.value;
    return (
      text
        // A page has one blank for several, and the columns of "5 m   2   7.90" would run together.
        .replace(/ (?= )/g, '\u00a0')
        .split(/\r?\n/)
        .flatMap((value, line) => [...(line ? [LINE_BREAK] : []), { type: 'text', value }])
    );
  });
}

/**
 * Each line of a message stands for itself. Markdown would run the lines of an address or a greeting together, as is right
 * for a document, which may have been wrapped to some width, and make a heading of the line above the "--" of a signature.
 */
export function withWrittenLines(this: { data: () => object }) {
  without('setextUnderline').call(this);
  return keepLines;
}
