import type {
  Heading,
  ListItem,
  Literal,
  Paragraph,
  Parent,
  PhrasingContent,
  Root,
  RootContent,
  TableCell,
} from 'mdast';
import remarkGfm from 'remark-gfm';
import remarkParse from 'remark-parse';
import remarkStringify, { type Options } from 'remark-stringify';
import { unified } from 'unified';
import { isTooDeep } from './markdown-depth';
import { MARKDOWN, STANDARD } from './markdown-plugins';
import { inMarkdown, withModelMarkdown } from './model-markdown';
import { LETTER } from './plain-signs';
import { putSignsOutside } from './signs-outside';
import { without } from './without';
import { withWrittenLines } from './written-lines';
import { writtenNumberOf } from './written-numbers';

/** Stands in a text as it is written. */
interface Source extends Literal {
  type: 'source';
}

declare module 'mdast' {
  interface PhrasingContentMap {
    source: Source;
  }
  interface RootContentMap {
    source: Source;
  }
}

type Handler = NonNullable<NonNullable<Options['handlers']>['listItem']>;

/** With the number that it has of its own, if any. */
const writeItem: Handler = (item, parent, state, info) => {
  const { ordered, start, children = [] } = parent?.type === 'list' ? parent : {};
  const number = ordered ? (writtenNumberOf(item) ?? (start ?? 1) + children.indexOf(item)) : '';
  const mark = `${number}${state.bulletCurrent} `;
  const exit = state.enter('listItem');
  const text = state.indentLines(state.containerFlow(item, info), (line, index, isBlank) => {
    if (isBlank) return index ? '' : mark.trimEnd();
    return (index ? ' '.repeat(mark.length) : mark) + line;
  });
  exit();
  return text;
};

const FIRST_LETTER = new RegExp(`^${LETTER}`, 'u');
const LAST_LETTER = new RegExp(String.raw`(\\?)(${LETTER})$`, 'u');
const asCode = (letter: string) => `&#x${letter.codePointAt(0)?.toString(16)};`;

const ESCAPED = /\\([!-/:-@[-`{-~])/g;
/** It leads elsewhere with a backslash. */
const ADDRESS_IN_TEXT = /\b(?:https?\\:\/\/|www\\\.)\S*/gi;

/** The star between two letters is one. Where it begins or ends slanted words, the letter outside is written as a code. */
const writeText: Handler = ({ value }, parent, state, info) => {
  const index = Number(state.indexStack.at(-1));
  const isSlanted = (at: number) => parent?.children[at]?.type === 'emphasis';
  let text = state.safe(value, info).replace(ADDRESS_IN_TEXT, (address) => address.replace(ESCAPED, '$1'));
  if (isSlanted(index - 1)) text = text.replace(FIRST_LETTER, asCode);
  return isSlanted(index + 1)
    ? text.replace(LAST_LETTER, (_, slash, letter) => slash + slash + asCode(letter))
    : text;
};

/** Who edits a text sees each tag, and each address where it stands. */
const withWholeText = without('htmlFlow', 'htmlText', 'definition', 'gfmFootnoteDefinition');

const reader = unified().use(remarkParse).use(MARKDOWN).use(withWholeText).freeze();

/** For the places of the blocks, which are others in a text that was put in its own way. */
const outliner = reader().use(withModelMarkdown, false).freeze();

const writer = unified()
  .use(remarkParse)
  .use(STANDARD)
  .use(withWholeText)
  // Some readers know a table by three dashes below each heading. No column needs blanks to be as wide as its longest cell.
  .use(remarkGfm, { stringLength: () => 3 })
  .use(remarkStringify, {
    bullet: '-',
    rule: '-',
    // At the end of a line, two blanks are not seen by one who takes the text as it stands.
    handlers: { break: () => '  \n', listItem: writeItem, text: writeText, source: ({ value }) => value },
    // Right below words, neither would begin a list.
    join: [
      (_above, block) =>
        block.type === 'list' && ((block.start ?? 1) !== 1 || !block.children[0]?.children.length) ? 1 : null,
    ],
  })
  .freeze();

const anyReader = unified().use(remarkParse).use(remarkGfm).freeze();

type Parse = (text: string) => Root;
const parseForEditor: Parse = (text) => reader.parse(text);
const parseAsWritten: Parse = (text) => writer.parse(text);
const parseForAll: Parse = (text) => anyReader.parse(text);

export const write = (...children: RootContent[]) =>
  writer.stringify({ type: 'root', children }).replace(/\n$/, '');

const ADDRESS = String.raw`<([^\s<>]*[:@][^\s<>]*)>`;
const MARKED_WORD = new RegExp(String.raw`\S*(?:\\|${ADDRESS})\S*`, 'g');
const MARK = new RegExp(String.raw`\\([!-/:-@[-\x60{-~])|${ADDRESS}`, 'g');

type Line = Paragraph | Heading | TableCell;

/** The words of a line, with a backslash or angle brackets only where they would be read otherwise without them. */
function writeWords({ type, children }: Line, parse: Parse): string {
  // A heading that is not of the first ranks is never underlined.
  let text =
    type === 'heading'
      ? write({ type, depth: 3, children }).slice('### '.length)
      : write({ type: 'paragraph', children });
  const words = [...text.matchAll(MARKED_WORD)].reverse();
  const start = type === 'paragraph' ? '- ' : '# ';
  const read = (written: string) =>
    JSON.stringify(parse(start + written.replaceAll('\n', '\n  ')), (key, value) =>
      key === 'position' ? undefined : value,
    );
  const meaning = words.length > 0 && read(text);
  for (const { 0: word, index } of words) {
    const bare = text.slice(0, index) + word.replace(MARK, '$1$2') + text.slice(index + word.length);
    if (read(bare) === meaning) text = bare;
  }
  return type === 'tableCell' ? text.replaceAll('|', '\\|') : text;
}

export function withWrittenWords<Node extends Line>(line: Node, parse = parseAsWritten): Node {
  putSignsOutside(line);
  const value = writeWords(line, parse);
  return { ...line, children: value ? [{ type: 'source', value }] : [] };
}

interface Block {
  /** Absent where it is none that can be edited as such. */
  node?: RootContent;
  text: string;
  /** What parts it from the next one. */
  gap: string;
}

/** The blocks of a document, as they stand there. */
export function readBlocks(markdown: string): Block[] {
  if (isTooDeep(markdown)) return [{ text: markdown, gap: '' }];
  const isStandard = inMarkdown(markdown) === markdown;
  const blocks = outliner.parse(markdown).children;
  const startOf = (block?: RootContent) =>
    block && markdown.lastIndexOf('\n', Number(block.position?.start.offset)) + 1;
  return blocks.map((block, index) => {
    const end = Number(block.position?.end.offset);
    const text = markdown.slice(index && startOf(block), end);
    const nodes = isStandard ? [block] : parseForEditor(text).children;
    const node = nodes.length === 1 ? nodes[0] : undefined;
    return { node, text, gap: markdown.slice(end, startOf(blocks[index + 1])) };
  });
}

const LINE_BREAK = { type: 'break' } as const;

/** Other readers would count on from the first number. */
function writeNumbers(items: ListItem[]): RootContent[] {
  const points = items.map((item): [Paragraph, ...RootContent[]] => {
    const [line, ...below] = item.children;
    const number: PhrasingContent = { type: 'text', value: `${writtenNumberOf(item)}.\u00a0` };
    return line?.type === 'paragraph'
      ? [{ ...line, children: [number, ...line.children] }, ...below]
      : [{ type: 'paragraph', children: [number] }, ...item.children];
  });
  if (points.some(([_line, ...below]) => below.length > 0)) return points.flat();
  const words = points.flatMap(([line], index) => (index ? [LINE_BREAK, ...line.children] : line.children));
  return [{ type: 'paragraph', children: words }];
}

/** With a no-break space behind it, the sign or number at the start of a line begins no list, and needs no backslash. */
const withoutListMark = (node: PhrasingContent): PhrasingContent =>
  node.type === 'text' ? { ...node, value: node.value.replace(/^([-+]|\d+[.)]) /, '$1\u00a0') } : node;

function writeForAll(parent: Parent): void {
  parent.children = parent.children.flatMap((node): RootContent[] => {
    if (node.type === 'list' && node.children.some(writtenNumberOf)) {
      const lines: Parent = { type: 'root', children: writeNumbers(node.children) };
      writeForAll(lines);
      return lines.children;
    }
    if (node.type === 'paragraph')
      return [withWrittenWords({ ...node, children: node.children.map(withoutListMark) }, parseForAll)];
    if (node.type === 'heading' || node.type === 'tableCell') return [withWrittenWords(node, parseForAll)];
    if ('children' in node) writeForAll(node);
    return [node];
  });
}

/** Few readers know any, and would leave out its backslashes. */
function showFormulas(parent: Parent): void {
  parent.children = parent.children.map((node): RootContent => {
    if ('children' in node) showFormulas(node);
    return node.type === 'inlineMath' ? { type: 'text', value: `$$${node.value}$$` } : node;
  });
}

/** A mail as its editor shows it, for any reader of Markdown. */
export function inMailMarkdown(message: string): string {
  if (isTooDeep(message)) return message;
  const tree = parseForEditor(message);
  showFormulas(tree);
  withWrittenLines()(tree);
  writeForAll(tree);
  return write(...tree.children);
}
