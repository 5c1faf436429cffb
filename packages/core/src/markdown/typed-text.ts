import type { Node, Paragraph, Parent, PhrasingContent, Root, RootContent, Text } from 'mdast';
import { without } from './without';

/** They would leave out or change the signs of "> 5 people", "- 45.50 fuel", "3*4*5 m", "[Anna]: yes", "C:\_me" or "&amp;". */
const LINE_STARTS = ['blockQuote', 'list', 'headingAtx', 'setextUnderline', 'thematicBreak', 'codeIndented'];
const MARKS = ['attention', 'strikethrough', 'definition', 'gfmFootnoteDefinition'];
const SPELLINGS = ['characterEscape', 'characterReference', 'hardBreakEscape', 'htmlFlow', 'htmlText'];

/** The parser takes away the indentation of lines, unless their text comes as a finished element. */
function exactText(value: string): Text {
  const text: Text = { type: 'text', value };
  return value.includes('\n') ? { ...text, data: { hName: 'span', hChildren: [text] } } : text;
}

const sourceOf = ({ position }: Node, source: string) =>
  source.slice(position?.start.offset, position?.end.offset);

/** As in "Wie geht`s, was gibt`s?" */
function showApostrophes(parent: Parent, source: string): void {
  parent.children = parent.children.map((node): RootContent => {
    if ('children' in node) showApostrophes(node, source);
    const { position } = node;
    if (!position || node.type !== 'inlineCode') return node;
    const { start, end } = position;
    const beside = source.charAt(Number(start.offset) - 1) + source.charAt(Number(end.offset));
    const value = sourceOf(node, source);
    return /[a-z\d]/i.test(beside) || value.includes('\n') ? { type: 'text', value, position } : node;
  });
}

const wordsOf = (node: PhrasingContent): string =>
  'children' in node ? node.children.map(wordsOf).join('') : 'value' in node ? node.value : '';

/** All but its code and links, from the start of its first line, as it stands in the source. */
function withExactText({ children, position }: Paragraph, source: string): PhrasingContent[] {
  const { offset = 0, column = 1 } = position?.start ?? {};
  let end = offset - column + 1;
  const parts = children
    .filter(({ type }) => type !== 'text' && type !== 'break')
    .flatMap((node) => {
      const words = wordsOf(node);
      // An address that was found in the text has no position.
      const start = node.position?.start.offset ?? source.indexOf(words, end);
      const before = source.slice(end, start);
      end = node.position?.end.offset ?? start + words.length;
      return [exactText(before), node];
    });
  return [...parts, exactText(source.slice(end, position?.end.offset))];
}

/** What a person typed shows line by line as they typed it. Only code, links and tables are drawn. */
export function withTextAsTyped(this: { data: () => object }) {
  without(...LINE_STARTS, ...MARKS, ...SPELLINGS).call(this);
  return (tree: Root, file: { toString(): string }) => {
    showApostrophes(tree, String(file));
    tree.children = tree.children.map((node) => {
      if (node.type === 'paragraph') return { ...node, children: withExactText(node, String(file)) };
      const source = sourceOf(node, String(file));
      // As in "~~~~~~ cut here ~~~~~~".
      return node.type === 'code' && source.startsWith('~')
        ? { type: 'paragraph', children: [exactText(source)] }
        : node;
    });
  };
}
