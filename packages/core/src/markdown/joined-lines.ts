import type { RootContent } from 'mdast';

/** For lines that have become text: those that touch belong to one paragraph. */
export function joinLines(nodes: RootContent[]): RootContent[] {
  const joined: RootContent[] = [];
  for (const node of nodes) {
    const last = joined.at(-1);
    const touches = last?.position && last.position.end.line + 1 === node.position?.start.line;
    if (touches && last.type === 'paragraph' && node.type === 'paragraph') {
      const children = [...last.children, { type: 'break' as const }, ...node.children];
      joined.splice(-1, 1, { ...node, children });
    } else joined.push(node);
  }
  return joined;
}
