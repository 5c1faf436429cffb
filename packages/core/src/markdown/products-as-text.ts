import type { Parent, RootContent } from 'mdast';

const wordsOf = (node: RootContent | undefined): string => (node?.type === 'text' ? node.value : '');

/** Of languages that part their words, which have no emphasis within one. */
const IN_TEXT =
  /\d\*\d|^[\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{N})]\*.*\*[\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{N}(]$/su;
/** As in "c**a**t", for those who learn to read. */
const LETTERS = /^\p{L}+$/u;

/** The asterisks of "2*3*4" and "length*width*height" would be taken for emphasis, and the answer would show 234. */
function showProducts(parent: Parent): void {
  parent.children = parent.children.flatMap((node, index, siblings): RootContent[] => {
    if ('children' in node) showProducts(node);
    if (node.type !== 'emphasis' && node.type !== 'strong') return [node];
    const words = wordsOf(node.children[0]);
    const written = `${wordsOf(siblings[index - 1]).slice(-1)}*${words}*${wordsOf(siblings[index + 1]).slice(0, 1)}`;
    const isText = IN_TEXT.test(written) && !(node.type === 'strong' && LETTERS.test(words));
    const sign = { type: 'text' as const, value: node.type === 'strong' ? '**' : '*' };
    return isText ? [sign, ...node.children, sign] : [node];
  });
}

export function withProductsAsText() {
  return showProducts;
}
