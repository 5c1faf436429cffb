import type { ExtraProps } from 'react-markdown';

type Element = NonNullable<ExtraProps['node']>;

const BLOCKS = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'ul', 'ol', 'table', 'summary']);

function markBlocks(parent: Pick<Element, 'children'>, isListItem = false): void {
  for (const node of parent.children) {
    if (node.type !== 'element') continue;
    // Items take the direction of their list, which stands on the text that has none of its own.
    if (BLOCKS.has(node.tagName) && !(isListItem && node.tagName === 'p')) node.properties.dir ??= 'auto';
    markBlocks(node, node.tagName === 'li');
  }
}

/** Lets each block run in the direction of its own script, whatever Latin names or amounts stand in it. */
export function withTextDirection() {
  return (root: Pick<Element, 'children'>) => markBlocks(root);
}
