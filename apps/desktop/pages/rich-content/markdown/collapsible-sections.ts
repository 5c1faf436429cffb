import type { Node, Parent, Root, RootContent } from 'mdast';
import { splitMarkdown } from './split-markdown';

interface Section extends Parent {
  type: 'section';
  depth: number;
}

declare module 'mdast' {
  interface RootContentMap {
    section: Section;
  }
}

function depthOf(node: RootContent): number {
  return node.type === 'heading' || node.type === 'section' ? node.depth : Number.POSITIVE_INFINITY;
}

function wrapSections(root: Root): void {
  let count = 0;
  // Deepest first, so that a shallower section takes in the finished ones below it.
  for (let depth = 6; depth >= 1; depth--) {
    const children: RootContent[] = [];
    let section: Section | undefined;
    for (const node of root.children) {
      if (depthOf(node) <= depth) section = undefined;
      if (node.type === 'heading' && node.depth === depth) {
        count += 1;
        const hProperties = {
          dataSectionId: `section-${count}`,
          dataHeadingLevel: depth,
          className: ['markdown-section'],
        };
        section = { type: 'section', depth, children: [], data: { hName: 'div', hProperties } };
        children.push(section);
      }
      (section?.children ?? children).push(node);
    }
    root.children = children;
  }
}

const childrenOf = (tree: Node | Root) => ('children' in tree ? tree.children : []);

interface Processor {
  parser?: (text: string, file: never) => Node;
}

function moveBy(length: number, node: Node): void {
  for (const child of childrenOf(node)) moveBy(length, child);
  for (const point of node.position ? [node.position.start, node.position.end] : [])
    point.offset = Number(point.offset) + length;
}

/**
 * Wraps each top-level heading, with everything up to the next heading of its rank or higher, in a section. The text is
 * parsed in parts, because the parser's work grows with the square of the number of lists.
 */
export function remarkCollapsibleSections(this: Processor) {
  const { parser } = this;
  if (parser)
    this.parser = (text, file) => {
      let start = 0;
      const children = splitMarkdown(text).flatMap((part) => {
        const tree = parser(part, file);
        moveBy(start, tree);
        start += part.length;
        return childrenOf(tree);
      });
      return { type: 'root', children };
    };
  return wrapSections;
}
