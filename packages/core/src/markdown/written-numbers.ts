import type { Parent, RootContent } from 'mdast';
import { joinLines } from './joined-lines';

/** With the box of a task. */
const MARK = /^(\d+)[.)](?:[ \t]+\[[ x]\](?=\s))?/i;

function showNumbers(parent: Parent, source: string, blank: string): void {
  const children = parent.children.flatMap((node): RootContent[] => {
    if ('children' in node) showNumbers(node, source, blank);
    if (node.type !== 'list' || !node.ordered) return [node];
    const marks = node.children.map((item) => MARK.exec(source.slice(item.position?.start.offset)));
    const numbers = marks.map((mark) => Number(mark?.[1]));
    if (numbers.every((number, index) => number === Number(numbers[0]) + index)) return [node];
    return node.children.flatMap(({ children, position }, index) => {
      const [line, ...below] = children;
      const value = `${marks[index]?.[0]} `.replace(/\s+/g, blank);
      const mark = { type: 'text' as const, value };
      return line?.type === 'paragraph'
        ? [{ ...line, children: [mark, ...line.children] }, ...below]
        : [{ type: 'paragraph', children: [mark], position }, ...children];
    });
  });
  parent.children = joinLines(children);
}

/**
 * A list whose numbers do not count on becomes lines of text. Markdown would count on from the first, which makes the dates
 * "15. Februar" and "1. April" the 15th and the 16th, and nobody can select, find or copy the numbers of a list.
 */
export function withNumbersAsText(blank = ' ') {
  return (tree: Parent, file: { toString(): string }) => showNumbers(tree, String(file), blank);
}
