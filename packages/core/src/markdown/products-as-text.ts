import type { Parent, RootContent } from 'mdast';

const wordsOf = (node: RootContent | undefined): string => (node?.type === 'text' ? node.value : '');

/** What stands before and behind a word's part, in languages that part their words. */
const WITHIN_WORD =
  /^[\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{N})][\p{sc=Latin}\p{sc=Greek}\p{sc=Cyrillic}\p{N}(]$/u;
const isTwoDigits = (signs: string) => /^\d\d$/.test(signs);
/** As in "c**a**t", for those who learn to read. */
const LETTERS = /^\p{L}+$/u;

/** The asterisks of "2*3*4" and "length*width*height" would be taken for emphasis, and the answer would show 234. */
function showProducts(parent: Parent, signs: WeakMap<object, string>): void {
  parent.children = parent.children.flatMap((node, index, siblings): RootContent[] => {
    if ('children' in node) showProducts(node, signs);
    if (node.type !== 'emphasis' && node.type !== 'strong') return [node];
    const first = wordsOf(node.children[0]);
    const last = wordsOf(node.children.at(-1));
    const before = wordsOf(siblings[index - 1]).slice(-1);
    const after = wordsOf(siblings[index + 1]).slice(0, 1);
    const isWithinWord = WITHIN_WORD.test(before + after);
    // What is marked begins and ends with words. These signs stand alone: "Price (*): 5 €, (*) net", "(_) yes (_) no", "*.*".
    const isLoose = /^(?:[),]|\.$)/.test(first) || last.endsWith('(');
    const isText =
      isLoose ||
      (node.type === 'strong'
        ? isWithinWord && !LETTERS.test(first)
        : isWithinWord || [before + first.slice(0, 1), last.slice(-1) + after].some(isTwoDigits));
    const sign = { type: 'text' as const, value: signs.get(node) ?? '' };
    return isText ? [sign, ...node.children, sign] : [node];
  });
}

interface Reader {
  /** Ends with what is being read. */
  stack: object[];
  sliceSerialize(token: object): string;
}

export function withProductsAsText(this: { data: () => object }) {
  const signs = new WeakMap<object, string>();
  function keepSign(this: Reader, token: object): void {
    signs.set(this.stack.at(-1) ?? {}, this.sliceSerialize(token));
  }
  const settings: { fromMarkdownExtensions?: object[] } = this.data();
  settings.fromMarkdownExtensions = [
    ...(settings.fromMarkdownExtensions ?? []),
    { exit: { emphasisSequence: keepSign, strongSequence: keepSign } },
  ];
  return (tree: Parent) => showProducts(tree, signs);
}
