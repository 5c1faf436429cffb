import type { Parent, RootContent } from 'mdast';

const wordsOf = (node: RootContent | undefined): string => (node?.type === 'text' ? node.value : '');

/** The asterisks of "2*3*4" would be taken for emphasis, and the answer would show 234. */
function showProducts(parent: Parent): void {
  parent.children = parent.children.flatMap((node, index, siblings): RootContent[] => {
    if ('children' in node) showProducts(node);
    if (node.type !== 'emphasis' && node.type !== 'strong') return [node];
    const factors = [siblings[index - 1], node.children[0], node.children.at(-1), siblings[index + 1]].map(
      wordsOf,
    );
    const [before = '', first = '', last = '', after = ''] = factors;
    const isProduct =
      /[a-z\d)]$/i.test(before) &&
      /^[a-z\d(]/i.test(after) &&
      /\d/.test(`${before.at(-1)}${first[0]}${last.at(-1)}${after[0]}`);
    const sign = { type: 'text' as const, value: node.type === 'strong' ? '**' : '*' };
    return isProduct ? [sign, ...node.children, sign] : [node];
  });
}

export function withProductsAsText() {
  return showProducts;
}
