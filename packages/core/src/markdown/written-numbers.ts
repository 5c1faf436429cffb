import type { ListItem, Parent } from 'mdast';

interface Reader {
  /** Ends with the point whose number is read. */
  stack: object[];
  sliceSerialize(token: object): string;
}

/** Only of a point that has one of its own. */
export const writtenNumberOf = ({ data }: ListItem) =>
  (data as { hProperties?: { value?: string } } | undefined)?.hProperties?.value;

function keepNumber(this: Reader, token: object): void {
  const value = `${Number.parseInt(this.sliceSerialize(token), 10)}`;
  Object.assign(this.stack.at(-1) ?? {}, { data: { hProperties: { value } } });
}

/** Right behind the mark of a point, a number is a word of it, as in "- 12. Januar: Ski". */
function joinNumber(item: ListItem): void {
  const [list, ...below] = item.children;
  if (list?.type !== 'list' || !list.ordered || list.children.length > 1) return;
  const [line, ...rest] = list.children[0]?.children ?? [];
  if (line?.type !== 'paragraph') return;
  const number = { type: 'text', value: `${list.start}. ` } as const;
  item.children = [{ ...line, children: [number, ...line.children] }, ...rest, ...below];
}

function countOn(parent: Parent): void {
  for (const node of parent.children) {
    if ('children' in node) countOn(node);
    if (node.type === 'listItem') joinNumber(node);
    if (node.type !== 'list') continue;
    const numbers = node.children.map((item) => Number(writtenNumberOf(item)));
    const [first = 0, second] = numbers;
    // Some write "1." before each.
    const step = first === second ? 0 : 1;
    if (numbers.every((number, index) => number === first + step * index))
      for (const item of node.children) delete item.data;
  }
}

/**
 * A list counts on from its first number. Where those that were written do not, each point keeps its own, as in "15. May" above
 * "1. June".
 */
export function withWrittenNumbers(this: { data: () => object }): void {
  const settings: { fromMarkdownExtensions?: object[] } = this.data();
  settings.fromMarkdownExtensions = [
    ...(settings.fromMarkdownExtensions ?? []),
    { exit: { listItemValue: keepNumber }, transforms: [countOn] },
  ];
}
