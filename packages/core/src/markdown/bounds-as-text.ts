/*
 * Turns blockquotes that are bounds, such as "> 8: A", back into visible text. The transformer
 * goes through the tree from the inside out, parses the escaped source of such a quote again and
 * joins lines that touch.
 */
import type { Node, Parent, Root, RootContent } from 'mdast';
import { joinLines } from './joined-lines';

const MORE_THAN = /^>[ \t=]*\d/;
const LESS_THAN = /^[ \t]*<[ \t=]*\d/m;

/** Before a figure, a ">" that begins the point of a list or stands beside a "<", as in "> 8: A" above "< 6: C", is no quote's. */
export function withBoundsAsText(this: { parse(text: string): Node }) {
  const show = (parent: Parent, source: string): void => {
    const children = parent.children.flatMap((node, index, siblings): RootContent[] => {
      if ('children' in node) show(node, source);
      const end = node.position?.end.offset;
      const quote = source.slice(node.position?.start.offset, end);
      if (node.type !== 'blockquote' || !MORE_THAN.test(quote)) return [node];
      // The search for a "<" starts at the sibling above, or at the parent for a first child, and
      // runs to the quote's end.
      const { position } = siblings[index - 1] ?? parent;
      const isPoint = parent.type === 'listItem' && index === 0;
      if (!isPoint && !LESS_THAN.test(source.slice(position?.start.offset, end))) return [node];
      // "> 8: A" above "> 6: B" becomes "\> 8: A" and "\> 6: B", with two blanks between them that
      // keep the line break.
      const lines = quote.replace(/^[ \t]*>/gm, '\\>').replace(/(?=\r?\n)/g, '  ');
      const { children } = this.parse(lines) as Root;
      // The new nodes' positions count from the start of the snippet, so they get the quote's,
      // which joinLines compares with the neighbours'.
      return children.map((line) => ({ ...line, position: node.position }));
    });
    parent.children = joinLines(children);
  };
  return (tree: Parent, file: { toString(): string }) => show(tree, String(file));
}
