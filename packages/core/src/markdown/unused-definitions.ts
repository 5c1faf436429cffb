/*
 * Turns definitions that nothing refers to back into visible text. The names in use are gathered
 * from the whole tree before anything changes, since a reference may stand above or below its
 * definition. A second walk then goes from the innermost nodes outwards and replaces the children
 * of each parent in place.
 */
import type { Definition, FootnoteDefinition, Parent, RootContent } from 'mdast';
import { joinLines } from './joined-lines';

/** Footnotes have names of their own. */
const nameOf = ({ type, identifier }: { type: string; identifier: string }) =>
  `${type.startsWith('footnote')} ${identifier}`;

const isDefinition = (node: RootContent): node is Definition | FootnoteDefinition =>
  node.type === 'definition' || node.type === 'footnoteDefinition';

/**
 * A definition does not count as a use of its own name, but references in the body of a footnote
 * count, even when that footnote is itself unused.
 */
function namesIn({ children }: Parent): string[] {
  return children.flatMap((node) => [
    ...('identifier' in node && !isDefinition(node) ? [nameOf(node)] : []),
    ...('children' in node ? namesIn(node) : []),
  ]);
}

function asWritten(node: Definition | FootnoteDefinition): RootContent[] {
  const label = node.label ?? node.identifier;
  if (node.type === 'definition') {
    const value = `[${label}]: ${node.url}${node.title ? ` "${node.title}"` : ''}`;
    return [{ type: 'paragraph', children: [{ type: 'text', value }], position: node.position }];
  }
  const [first, ...rest] = node.children;
  const words = first?.type === 'paragraph' ? first.children : [];
  const mark = { type: 'text' as const, value: `[^${label}]: ` };
  // "[^1]: " goes in front of the words of a leading paragraph. A footnote that opens with a list
  // gets the mark as a paragraph of its own and keeps all its children.
  return [{ type: 'paragraph', children: [mark, ...words] }, ...(words.length > 0 ? rest : node.children)];
}

function showUnused(parent: Parent, names: Set<string>): void {
  const children = parent.children.flatMap((node): RootContent[] => {
    if ('children' in node) showUnused(node, names);
    // "[//]: # (words)" is how authors write a comment.
    const isComment = node.type === 'definition' && ['', '#'].includes(node.url);
    return isDefinition(node) && !isComment && !names.has(nameOf(node)) ? asWritten(node) : [node];
  });
  parent.children = joinLines(children);
}

/** A line such as "[Anna]: yes" would be taken for the address of a link, and not show at all. */
export function withUnusedDefinitions() {
  return (tree: Parent) => showUnused(tree, new Set(namesIn(tree)));
}
