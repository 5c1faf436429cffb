import type { Parent, RootContent } from 'mdast';

const wordsOf = (node: RootContent | undefined): string => (node?.type === 'text' ? node.value : '');

const TIMES_SIGN = /\d\*\d|^[^*]?[a-z\d)]\*.*\*[a-z\d(][^*]?$/is;
/** As in "un*usual*ly". */
const WITHIN_WORD = /\p{L}{2}\*\p{L}*\*\p{L}|\p{L}\*\p{L}*\*\p{L}{2}/u;

/** The asterisks of "2*3*4" and "l*w*h" would be taken for emphasis, and the answer would show 234. */
function showProducts(parent: Parent): void {
  parent.children = parent.children.flatMap((node, index, siblings): RootContent[] => {
    if ('children' in node) showProducts(node);
    if (node.type !== 'emphasis' && node.type !== 'strong') return [node];
    const before = wordsOf(siblings[index - 1]).slice(-2);
    const after = wordsOf(siblings[index + 1]).slice(0, 2);
    const written = `${before}*${wordsOf(node.children[0])}*${after}`;
    const isProduct = TIMES_SIGN.test(written) && !WITHIN_WORD.test(written);
    const sign = { type: 'text' as const, value: node.type === 'strong' ? '**' : '*' };
    return isProduct ? [sign, ...node.children, sign] : [node];
  });
}

export function withProductsAsText() {
  return showProducts;
}
