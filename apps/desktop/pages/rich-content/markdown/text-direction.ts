import type { ExtraProps } from 'react-markdown';

type Element = NonNullable<ExtraProps['node']>;

/** Items take the direction of their list, so that the markers stand on its side. */
const BLOCKS = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'ul', 'ol', 'td', 'th', 'summary']);

function markBlocks(parent: Pick<Element, 'children'>): void {
  for (const node of parent.children) {
    if (node.type !== 'element') continue;
    if (BLOCKS.has(node.tagName)) node.properties.dir ??= 'auto';
    markBlocks(node);
  }
}

/** Lets each block run in the direction of its own script, whatever Latin names or amounts stand in it. */
export function withTextDirection() {
  return markBlocks;
}
