import type { List, ListItem } from 'mdast';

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

/** Up to a bullet or a heading, also without an empty line. */
const NUMBERED_LIST =
  /^ {0,3}\d{1,9}[.)][ \t].*(?:\n(?:[ \t]*\n)*(?: {0,3}\d{1,9}[.)])?[ \t].*|\n(?!(?:[-*+]|#+)[ \t]).+)*/gm;
/** One that stands further in belongs to a list within. */
const NUMBERED_LINE = /^( {0,2}(\d{1,9})[.)])[ \t]+/gm;

/**
 * For a reader of Markdown that is not ours: a list whose numbers do not count on becomes lines of text. They look the
 * same, also to one who takes the text as it stands.
 */
export function withNumbersAsText(markdown: string): string {
  return markdown.replace(NUMBERED_LIST, (list) => {
    const numbers = [...list.matchAll(NUMBERED_LINE)].map(([, , number]) => Number(number));
    const [first = 0] = numbers;
    if (numbers.every((number, index) => number === first + index)) return list;
    // After a no-break space there is no list, and two blanks end a line.
    return list.replace(NUMBERED_LINE, '$1\u00a0').replace(/(?<=\S)[ \t]*\n(?=\S)/g, '  \n');
  });
}
