import type { Parent, RootContent } from 'mdast';

const LINE_BREAK = { type: 'break' } as const;
const isLineBreak = (node?: RootContent) => node?.type === 'html' && /^<br\s*\/?>$/i.test(node.value);

/** Each line of a message stands for itself, as in an address or a greeting. A document may have been wrapped to some width. */
export function withWrittenLines() {
  return function keepLines(parent: Parent): void {
    parent.children = parent.children.flatMap((node, index, siblings): RootContent[] => {
      if ('children' in node) keepLines(node);
      if (isLineBreak(node)) return [LINE_BREAK];
      if (node.type !== 'text') return [node];
      const text = isLineBreak(siblings[index - 1]) ? node.value.replace(/^\r?\n/, '') : node.value;
      return text
        .split(/\r?\n/)
        .flatMap((value, line) => [...(line ? [LINE_BREAK] : []), { type: 'text', value }]);
    });
  };
}
