/** A node of the HTML that markdown becomes. */
export interface HtmlNode {
  type: string;
  tagName?: string;
  value?: string;
  properties?: Record<string, unknown>;
  children?: HtmlNode[];
}

const BLOCKS = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'ul', 'ol', 'table', 'summary']);

function markBlocks({ tagName: parent, children = [] }: HtmlNode): void {
  for (const node of children) {
    const { tagName = '', properties } = node;
    // Items take the direction of their list, which stands on the text that has none of its own.
    if (properties && BLOCKS.has(tagName) && !(parent === 'li' && tagName === 'p')) properties.dir ??= 'auto';
    markBlocks(node);
  }
}

/** Lets each block run in the direction of its own script, whatever Latin names or amounts stand in it. */
export function withTextDirection() {
  return markBlocks;
}
