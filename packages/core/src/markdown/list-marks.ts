import type { List, Parent, RootContent } from 'mdast';
import { joinLines } from './joined-lines';

/** With the box of a task. */
const MARK = /^(?:(\d+)[.)]|[-+*])(?:[ \t]+\[[ x]\](?=\s))?/i;
/** Markdown begins another list with each other sign. */
const BULLETS_WITH_PLUS = /[-*]*\+[-+*]*/g;

/** What is left, as in "- £5 voucher" above "= £85". */
const SUM = /^[ \t]*=[ \t]*\p{Sc}?\d/mu;

/** A list seldom has a single line, and a "*" seldom begins two notes. */
const isNote = ([mark, ...others]: string[][], { children: [item] }: List) =>
  mark?.[0] === '*' && others.length === 0 && item?.children.length === 1;

function showMarks(parent: Parent, source: string): void {
  const markOf = ({ position }: RootContent) => MARK.exec(source.slice(position?.start.offset)) ?? [''];
  const bullets = parent.children.map((node) =>
    node.type === 'list' && !node.ordered ? source.charAt(Number(node.position?.start.offset)) : ' ',
  );
  const withPlus = bullets.join('').replace(BULLETS_WITH_PLUS, (lists) => '+'.repeat(lists.length));
  const children = parent.children.flatMap((node, place): RootContent[] => {
    if ('children' in node) showMarks(node, source);
    if (node.type !== 'list') return [node];
    const marks = node.children.map(markOf);
    const isWithinLine =
      parent.type === 'listItem' && node.position?.start.line === parent.position?.start.line;
    const isEmpty = node.children.every(({ children }) => children.length === 0);
    const written = source.slice(node.position?.start.offset, node.position?.end.offset);
    const isDrawn = node.ordered
      ? marks.every(([, number], index) => number === `${Number(marks[0]?.[1]) + index}`)
      : withPlus[place] !== '+' && !SUM.test(written) && (parent.type === 'listItem' || !isNote(marks, node));
    if (isDrawn && !isWithinLine && !isEmpty) return [node];
    return node.children.flatMap(({ children, position }, index) => {
      const [line, ...below] = children;
      const value = `${marks[index]?.[0]}${line ? ' ' : ''}`;
      const mark = { type: 'text' as const, value };
      const lines = position && line?.position && { start: position.start, end: line.position.end };
      return line?.type === 'paragraph'
        ? [{ ...line, children: [mark, ...line.children], position: lines }, ...below]
        : [{ type: 'paragraph', children: [mark], position }, ...children];
    });
  });
  parent.children = joinLines(children);
}

/**
 * A list becomes lines of text where Markdown would not show what its marks say. It counts on from the first number, which
 * makes the dates "15. Februar" and "1. April" the 15th and the 16th, and has one bullet for the "+" and the "-" of points
 * won and lost, for a "-" above the "=" of a sum, and for the "*" of a note. An answer such as "15." is no list at all.
 *
 * A mark right behind another, as in "- 12. Januar: Ski" and "12. - 14. Januar: Ski", belongs to the words: other programs
 * know no list that stands on the line of another.
 */
export function withListMarksAsText() {
  return (tree: Parent, file: { toString(): string }) => showMarks(tree, String(file));
}
