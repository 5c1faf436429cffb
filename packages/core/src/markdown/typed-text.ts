import type { Node, Paragraph, Parent, PhrasingContent, RootContent, Text } from 'mdast';

const BLOCK_PARENTS = ['root', 'blockquote'];

/** The parser takes away every line's indentation, unless the text comes as a finished element. */
function exactText(value: string): Text {
  return { type: 'text', value, data: { hName: 'span', hChildren: [{ type: 'text', value }] } };
}

const sourceOf = ({ position }: Node, source: string) =>
  source.slice(position?.start.offset, position?.end.offset);

/** Each line as it was typed. In a quote, the indentation is not the text's own. */
function withLines(paragraph: Paragraph, source: string, isIndented: boolean): PhrasingContent[] {
  const { offset = 0, column = 1 } = paragraph.position?.start ?? {};
  const lines = source.slice(offset - column + 1, paragraph.position?.end.offset).split('\n');
  const indentationOf = (line: number) => (isIndented && /^[ \t]*/.exec(lines[line] ?? '')?.[0]) || '';
  const start = indentationOf(0);
  if (lines.length === 1 && !start) return paragraph.children;

  let line = 0;
  const children = paragraph.children.map((node) => {
    const text =
      node.type === 'break' ? sourceOf(node, source) : node.type === 'text' && !node.data && node.value;
    if (text) return exactText(text.replace(/\n/g, () => `\n${indentationOf(++line)}`));
    // Only an address that was found in the text has no position, and it never holds a line break.
    if (node.position) line += node.position.end.line - node.position.start.line;
    return node;
  });
  return start ? [exactText(start), ...children] : children;
}

function showAsTyped(parent: Parent, source: string): void {
  parent.children = parent.children.map((node): RootContent => {
    if ('children' in node) showAsTyped(node, source);
    if (node.type === 'paragraph')
      return { ...node, children: withLines(node, source, parent.type === 'root') };
    // Without its list, what is indented below a point would be taken for code.
    if (node.type === 'code' && /^\s/.test(sourceOf(node, source)))
      return { type: 'paragraph', children: [exactText(sourceOf(node, source))] };
    if (node.type !== 'html') return node;
    if (BLOCK_PARENTS.includes(parent.type)) return { type: 'paragraph', children: [exactText(node.value)] };
    return { ...exactText(sourceOf(node, source)), position: node.position };
  });
}

/** For what a person typed or pasted: markup is to be read, comments included, and code keeps its indentation. */
export function withTextAsTyped(this: { data: () => object }) {
  // They would change "C:\_me" and "&amp;", leave out "[Anna]: yes", make the same point of "+ 300" and "- 45.50", and a
  // heading of whatever stands above "---".
  const constructs = ['characterEscape', 'characterReference', 'definition', 'list', 'setextUnderline'];
  const settings: { micromarkExtensions?: object[] } = this.data();
  settings.micromarkExtensions = [...(settings.micromarkExtensions ?? []), { disable: { null: constructs } }];
  // Nor is the backslash of a command that goes on in the next line a line break.
  return (tree: Parent, file: { toString(): string }) => showAsTyped(tree, String(file));
}
