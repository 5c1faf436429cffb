/*
 * Merges paragraphs on directly adjacent lines into one, with a hard break between them.
 */
import type { RootContent } from 'mdast';

/** For lines that have become text: those that touch belong to one paragraph. */
export function joinLines(nodes: RootContent[]): RootContent[] {
  const joined: RootContent[] = [];
  for (const node of nodes) {
    const last = joined.at(-1);
    const [above, below] = [last?.position, node.position];
    // A node without a position never touches another.
    const touches = above && below && above.end.line + 1 === below.start.line;
    if (touches && last?.type === 'paragraph' && node.type === 'paragraph') {
      const children = [...last.children, { type: 'break' as const }, ...node.children];
      // The merged paragraph spans both, so a third line is measured against the end of the
      // second.
      joined.splice(-1, 1, { ...node, children, position: { start: above.start, end: below.end } });
    } else joined.push(node);
  }
  return joined;
}
