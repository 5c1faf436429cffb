import type { Parent, RootContent } from 'mdast';
import { joinLines } from './joined-lines';

/** With the box of a task. */
const MARK = /^(?:(\d+)[.)]|[-+*])(?:[ \t]+\[[ x]\](?=\s))?/i;
/** Markdown begins another list with each other sign. */
const BULLETS_WITH_PLUS = /[-*]*\+[-+*]*/g;

function showMarks(parent: Parent, source: string, blank: string): void {
  const markOf = ({ position }: RootContent) => MARK.exec(source.slice(position?.start.offset)) ?? [''];
  const bullets = parent.children.map((node) =>
    node.type === 'list' && !node.ordered ? source.charAt(Number(node.position?.start.offset)) : ' ',
  );
  const withPlus = bullets.join('').replace(BULLETS_WITH_PLUS, (lists) => '+'.repeat(lists.length));
  const children = parent.children.flatMap((node, place): RootContent[] => {
    if ('children' in node) showMarks(node, source, blank);
    if (node.type !== 'list') return [node];
    const marks = node.children.map(markOf);
    const isWithinLine =
      parent.type === 'listItem' && node.position?.start.line === parent.position?.start.line;
    const isDrawn = node.ordered
      ? !isWithinLine && marks.every(([, number], index) => number === `${Number(marks[0]?.[1]) + index}`)
      : withPlus[place] !== '+';
    if (isDrawn) return [node];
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
 * A list becomes lines of text where Markdown would not show what its marks say. It counts on from the first number, which
 * makes the dates "15. Februar" and "1. April" the 15th and the 16th, and has one bullet for the "+" and the "-" of points
 * won and lost. Nor can anybody select, find or copy the marks of a list. A number right behind the mark of a point, as in
 * "- 12. Januar: Ski", begins its words: other programs know no list that stands on the line of another.
 */
export function withListMarksAsText(blank = ' ') {
  return (tree: Parent, file: { toString(): string }) => showMarks(tree, String(file), blank);
}
