import type { Node, Paragraph, Parent, PhrasingContent, Root, RootContent, Text } from 'mdast';
import { without } from './without';

/** They would leave out or change the signs of "> 5 people", "- 45.50 fuel", "[Anna]: yes", "C:\_me" or "&amp;". */
const LINE_STARTS = ['blockQuote', 'list', 'headingAtx', 'setextUnderline', 'thematicBreak', 'codeIndented'];
const DEFINITIONS = ['definition', 'gfmFootnoteDefinition'];
const SPELLINGS = ['characterEscape', 'characterReference', 'hardBreakEscape', 'htmlFlow', 'htmlText'];

/** The parser takes away every line's indentation, unless the text comes as a finished element. */
function exactText(value: string): Text {
  return { type: 'text', value, data: { hName: 'span', hChildren: [{ type: 'text', value }] } };
}

const sourceOf = ({ position }: Node, source: string) =>
  source.slice(position?.start.offset, position?.end.offset);

const MARKS = ['emphasis', 'strong', 'delete', 'inlineCode'];

/** Signs within a word are its own, as in "3*4*5 m" and "Wie geht`s, was gibt`s?", and so are those in different lines. */
function showOwnSigns(parent: Parent, source: string): void {
  parent.children = parent.children.map((node): RootContent => {
    if ('children' in node) showOwnSigns(node, source);
    const { position } = node;
    if (!position || !MARKS.includes(node.type)) return node;
    const { start, end } = position;
    const beside = source.charAt(Number(start.offset) - 1) + source.charAt(Number(end.offset));
    const value = sourceOf(node, source).replace(/\n[ \t]+/g, '\n');
    return /[a-z\d]/i.test(beside) || value.includes('\n') ? { type: 'text', value, position } : node;
  });
}

function withIndentation(paragraph: Paragraph, source: string): PhrasingContent[] {
  const { offset = 0, column = 1 } = paragraph.position?.start ?? {};
  const lines = source.slice(offset - column + 1, paragraph.position?.end.offset).split('\n');
  const indentationOf = (line: number) => /^[ \t]*/.exec(lines[line] ?? '')?.[0] ?? '';
  const start = indentationOf(0);
  if (lines.length === 1 && !start) return paragraph.children;

  let line = 0;
  const children = paragraph.children.map((node) => {
    const text = node.type === 'break' ? sourceOf(node, source) : node.type === 'text' && node.value;
    if (text) return exactText(text.replace(/\n/g, () => `\n${indentationOf(++line)}`));
    // Only an address that was found in the text has no position, and it never holds a line break.
    if (node.position) line += node.position.end.line - node.position.start.line;
    return node;
  });
  return start ? [exactText(start), ...children] : children;
}

/** What a person typed shows line by line as they typed it. Only within a line, and for code and tables, markup is drawn. */
export function withTextAsTyped(this: { data: () => object }) {
  without(...LINE_STARTS, ...DEFINITIONS, ...SPELLINGS).call(this);
  return (tree: Root, file: { toString(): string }) => {
    showOwnSigns(tree, String(file));
    tree.children = tree.children.map((node) =>
      node.type === 'paragraph' ? { ...node, children: withIndentation(node, String(file)) } : node,
    );
  };
}
