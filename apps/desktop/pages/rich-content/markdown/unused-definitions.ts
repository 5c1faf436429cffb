import type { Parent, RootContent } from 'mdast';

/** Footnotes have names of their own. */
const nameOf = ({ type, identifier }: { type: string; identifier: string }) =>
  `${type.startsWith('footnote')} ${identifier}`;

const isDefinition = (node: RootContent) => node.type === 'definition' || node.type === 'footnoteDefinition';

function namesIn({ children }: Parent): string[] {
  return children.flatMap((node) => [
    ...('identifier' in node && !isDefinition(node) ? [nameOf(node)] : []),
    ...('children' in node ? namesIn(node) : []),
  ]);
}

function showUnused(parent: Parent, names: Set<string>, source: string): void {
  parent.children = parent.children.map((node): RootContent => {
    // "[//]: # (words)" is how authors write a comment.
    const isComment = node.type === 'definition' && ['', '#'].includes(node.url);
    if ('identifier' in node && isDefinition(node) && !isComment && !names.has(nameOf(node))) {
      const value = source.slice(node.position?.start.offset, node.position?.end.offset);
      return { type: 'paragraph', children: [{ type: 'text', value }] };
    }
    if ('children' in node) showUnused(node, names, source);
    return node;
  });
}

/** A line such as "[Anna]: yes" would be taken for the address of a link, and not show at all. */
export function withUnusedDefinitions() {
  return (tree: Parent, file: { toString(): string }) =>
    showUnused(tree, new Set(namesIn(tree)), String(file));
}
