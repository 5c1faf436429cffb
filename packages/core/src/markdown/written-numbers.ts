import type { List, ListItem, Parent, RootContent } from 'mdast';
import { joinLines } from './joined-lines';

interface Reader {
  /** Ends with the item that is being read, in its list. */
  stack: object[];
  sliceSerialize(token: object): string;
}

/**
 * Each line of a numbered list keeps the number that was written. Markdown counts on from the first, which makes the
 * dates "15. Februar" and "1. April" the 15th and the 16th.
 */
export function withWrittenNumbers(this: { data: () => object }): void {
  function listItemValue(this: Reader, token: object): void {
    const [list, item] = this.stack.slice(-2) as [List, ListItem];
    const value = Number(this.sliceSerialize(token));
    list.start ??= value;
    Object.assign(item, { data: { hProperties: { value } } });
  }
  const settings: { fromMarkdownExtensions?: object[] } = this.data();
  settings.fromMarkdownExtensions = [
    ...(settings.fromMarkdownExtensions ?? []),
    { enter: { listItemValue } },
  ];
}

/** With the box of a task. */
const MARK = /^(\d+)[.)](?:[ \t]+\[[ x]\](?=\s))?/i;

function showNumbers(parent: Parent, source: string): void {
  const children = parent.children.flatMap((node): RootContent[] => {
    if ('children' in node) showNumbers(node, source);
    if (node.type !== 'list' || !node.ordered) return [node];
    const marks = node.children.map((item) => MARK.exec(source.slice(item.position?.start.offset)));
    const numbers = marks.map((mark) => Number(mark?.[1]));
    if (numbers.every((number, index) => number === Number(numbers[0]) + index)) return [node];
    return node.children.flatMap(({ children, position }, index) => {
      const [line, ...below] = children;
      // After a no-break space there is no list.
      const value = `${marks[index]?.[0]} `.replace(/\s+/g, '\u00a0');
      const mark = { type: 'text' as const, value };
      return line?.type === 'paragraph'
        ? [{ ...line, children: [mark, ...line.children] }, ...below]
        : [{ type: 'paragraph', children: [mark], position }, ...children];
    });
  });
  parent.children = joinLines(children);
}

/** For a reader of Markdown that is not ours: a list whose numbers do not count on becomes lines of text. */
export function withNumbersAsText() {
  return (tree: Parent, file: { toString(): string }) => showNumbers(tree, String(file));
}
