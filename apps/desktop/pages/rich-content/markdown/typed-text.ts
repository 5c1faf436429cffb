import type { Paragraph, Parent, PhrasingContent, RootContent, Text } from 'mdast';

const BLOCK_PARENTS = ['root', 'blockquote', 'listItem'];

/** The parser takes away every line's indentation, unless the text comes as a finished element. */
function exactText(value: string): Text {
  return { type: 'text', value, data: { hName: 'span', hChildren: [{ type: 'text', value }] } };
}

function withIndentation({ children, position }: Paragraph, source: string): PhrasingContent[] {
  const lines = source.slice(position?.start.offset, position?.end.offset).split('\n');
  if (!lines.some((line, index) => index > 0 && /^\s/.test(line))) return children;
  let line = 0;
  return children.map((node) => {
    if (node.type === 'text' && !node.data)
      return exactText(node.value.replace(/\n/g, () => `\n${/^\s*/.exec(lines[++line] ?? '')}`));
    // Only an address that was found in the text has no position, and it never holds a line break.
    if (node.position) line += node.position.end.line - node.position.start.line;
    return node;
  });
}

function showAsTyped(parent: Parent, source: string): void {
  parent.children = parent.children.map((node): RootContent => {
    if ('children' in node) showAsTyped(node, source);
    if (node.type === 'paragraph' && parent.type === 'root')
      return { ...node, children: withIndentation(node, source) };
    if (node.type !== 'html') return node;
    if (BLOCK_PARENTS.includes(parent.type)) return { type: 'paragraph', children: [exactText(node.value)] };
    const { position } = node;
    return { ...exactText(source.slice(position?.start.offset, position?.end.offset)), position };
  });
}

/** For what a person typed or pasted: markup is to be read, comments included, and code keeps its indentation. */
export function withTextAsTyped() {
  return (tree: Parent, file: { toString(): string }) => showAsTyped(tree, String(file));
}
