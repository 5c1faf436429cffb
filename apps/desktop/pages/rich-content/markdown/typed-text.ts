import type { Parent, RootContent, Text } from 'mdast';

const BLOCK_PARENTS = ['root', 'blockquote', 'listItem'];

/** The parser takes away every line's indentation, unless the text comes as a finished element. */
function exactText(value: string): Text {
  return { type: 'text', value, data: { hName: 'span', hChildren: [{ type: 'text', value }] } };
}

function withIndentation(text: Text, source: string): Text {
  const { start, end } = text.position ?? {};
  const written = source.slice(start?.offset, end?.offset).split('\n');
  if (!written.some((line, index) => index > 0 && /^\s/.test(line))) return text;
  const lines = text.value.split('\n');
  return exactText(
    lines.map((line, index) => (index > 0 ? /^\s*/.exec(written[index] ?? '') : '') + line).join('\n'),
  );
}

function showAsTyped(parent: Parent, source: string, isInList = false): void {
  parent.children = parent.children.map((node): RootContent => {
    if ('children' in node) showAsTyped(node, source, isInList || node.type === 'list');
    if (node.type === 'text' && !isInList) return withIndentation(node, source);
    if (node.type !== 'html') return node;
    const text = exactText(node.value);
    return BLOCK_PARENTS.includes(parent.type) ? { type: 'paragraph', children: [text] } : text;
  });
}

/** For what a person typed or pasted: markup is to be read, comments included, and code keeps its indentation. */
export function withTextAsTyped() {
  return (tree: Parent, file: { toString(): string }) => showAsTyped(tree, String(file));
}
