/*
 * Turns Markdown into the document of the editor and back, both ways through an mdast tree.
 * Reading goes from `readParts` over `readBlock` to `readWords`; what has no counterpart in the
 * editor becomes a `source` node that carries its Markdown along. Writing goes from `writeNode`
 * over `writeOnce` to `writeBlock`, which builds tree nodes for `write`. Results of writing are
 * kept per editor node, so a block that an edit did not touch is not built again.
 */
import { readBlocks, withWrittenWords, write } from '@ostral/core/markdown/standard-markdown';
import { writtenNumberOf } from '@ostral/core/markdown/written-numbers';
import type { JSONContent } from '@tiptap/core';
import type { Mark, Node } from '@tiptap/pm/model';
import type { BlockContent, ListItem, Paragraph, PhrasingContent, RootContent, Table, TableRow } from 'mdast';
import { isBare } from './auto-link';

/** What Markdown calls them. */
const MARKS = { link: 'link', strike: 'delete', bold: 'strong', italic: 'emphasis' } as const;
const NAMES: Record<string, string> = Object.fromEntries(
  Object.entries(MARKS).map(([mark, type]) => [type, mark]),
);

type Marks = NonNullable<JSONContent['marks']>;

/** For what the editor does not draw. */
const asSource = (source: string, marks: Marks = []): JSONContent => ({
  type: 'source',
  attrs: { source },
  marks,
});

/**
 * "a\nb" becomes text, a soft break and text. An empty line adds no text node, since ProseMirror
 * allows none without text.
 */
function readLines(text: string, marks: Marks): JSONContent[] {
  return text
    .split('\n')
    .flatMap((line, index) => [
      ...(index ? [{ type: 'hardBreak', attrs: { isSoft: true }, marks }] : []),
      ...(line ? [{ type: 'text', text: line, marks }] : []),
    ]);
}

function readWords(nodes: PhrasingContent[], marks: Marks = []): JSONContent[] {
  return nodes.flatMap((node): JSONContent[] => {
    if (node.type === 'text') return readLines(node.value, marks);
    if (node.type === 'inlineCode')
      return [{ type: 'text', text: node.value, marks: [...marks, { type: 'code' }] }];
    if (node.type === 'break') return [{ type: 'hardBreak', marks }];
    const type = NAMES[node.type];
    const attrs = node.type === 'link' ? { href: node.url, title: node.title } : undefined;
    // A mark inside another of its type replaces it, so no word has the same type twice.
    const others = marks.filter((mark) => mark.type !== type);
    const words = type && 'children' in node ? readWords(node.children, [...others, { type, attrs }]) : [];
    // Nodes without a mark of their own in the editor, such as images, and marks around nothing
    // both end here and keep their Markdown as source.
    if (words.length === 0) return [asSource(write({ type: 'paragraph', children: [node] }), marks)];
    const text = words.map((word) => word.text).join('');
    // An address that is its own text is read again without the link mark, so the target is not
    // stored beside the words, where it could differ from them after a correction.
    return node.type === 'link' && isBare(text, node.url) && !node.title
      ? readWords(node.children, marks)
      : words;
  });
}

/** An empty task has a blank. */
const paragraph = (words: JSONContent[]): JSONContent => ({
  type: 'paragraph',
  content: words.some(({ text }) => text?.trim() !== '') ? words : [],
});

/** Only in a list of tasks can each be ticked. */
function readItem(item: ListItem, isTask: boolean): JSONContent {
  const { children, checked, spread } = item;
  const blocks = children.map(readBlock);
  // An item begins with a paragraph in the editor, so one that begins with code or a list gets an
  // empty one first.
  if (blocks[0]?.type !== 'paragraph') blocks.unshift(paragraph([]));
  if (isTask) return { type: 'taskItem', attrs: { checked, spread }, content: blocks };
  // Here the box cannot be ticked, so it stays as source before the first words: "1. [ ] open"
  // keeps its "[ ] ".
  if (typeof checked === 'boolean') blocks[0]?.content?.unshift(asSource(`[${checked ? 'x' : ' '}] `));
  return { type: 'listItem', attrs: { value: writtenNumberOf(item), spread }, content: blocks };
}

/** With room for the cells that a row has more than the headings. */
function readTable({ align, children: rows }: Table): JSONContent {
  // Rows of 2, 3 and 1 cells give a width of 3, and the shorter ones are filled up with empty
  // cells.
  const width = Math.max(...rows.map(({ children }) => children.length));
  // Not filled up to the width: a column beyond the headings reads undefined, which `alignCells`
  // takes for one whose alignment is still to be found, while null stands for a known column
  // without one.
  const alignments = align ?? [];
  return {
    type: 'table',
    attrs: { alignments },
    content: rows.map(({ children: cells }, index) => ({
      type: 'tableRow',
      content: Array.from({ length: width }, (_, column) => ({
        type: index === 0 ? 'tableHeader' : 'tableCell',
        attrs: { align: alignments[column] },
        content: [paragraph(readWords(cells[column]?.children ?? []))],
      })),
    })),
  };
}

const readBlocksIn = (nodes: RootContent[]) => (nodes.length > 0 ? nodes.map(readBlock) : [paragraph([])]);

function readBlock(node: RootContent): JSONContent {
  switch (node.type) {
    case 'paragraph':
      return paragraph(readWords(node.children));
    case 'heading':
      return { type: 'heading', attrs: { level: node.depth }, content: readWords(node.children) };
    case 'blockquote':
      return { type: 'blockquote', content: readBlocksIn(node.children) };
    case 'thematicBreak':
      return { type: 'horizontalRule' };
    case 'code': {
      // "ts hidden" comes in as `lang` and `meta`. Both go into one attribute, which `writeBlock`
      // gives back whole as `lang`.
      const language = [node.lang, node.meta].filter(Boolean).join(' ') || null;
      return {
        type: 'codeBlock',
        attrs: { language },
        content: node.value ? [{ type: 'text', text: node.value }] : [],
      };
    }
    case 'list': {
      // One item without a box makes the whole list an ordinary one, and so does a number.
      // `readItem` then keeps the boxes that are there as source.
      const isTasks = !node.ordered && node.children.every(({ checked }) => typeof checked === 'boolean');
      const type = isTasks ? 'taskList' : node.ordered ? 'orderedList' : 'bulletList';
      const { start, spread } = node;
      return {
        type,
        attrs: { start, spread },
        content: node.children.map((item) => readItem(item, isTasks)),
      };
    }
    case 'table':
      return readTable(node);
    default:
      return paragraph([asSource(write(node))]);
  }
}

const isCode = ({ marks }: Node) => marks.some(({ type }) => type.name === 'code');
/**
 * A missing neighbour counts as a break, so both ends of a block are treated as ends of a line.
 */
const isBreak = (node?: Node) => !node || node.type.name === 'hardBreak';
const isBlank = (node: Node) => isBreak(node) || (node.isText && !isCode(node) && !node.text?.trim());
const ENDS = /^(\s*)(.*?)(\s*)$/s;

/** Its blanks at both ends apart. */
function partsOf(node: Node): Node[] {
  // " ab " is cut into " ", "ab" and " ", each with the marks of the whole. Code stays in one
  // piece, as its blanks belong to it.
  if (!node.isText || isCode(node)) return [node];
  let end = 0;
  return (ENDS.exec(node.text ?? '') ?? []).slice(1).flatMap((part) => {
    end += part.length;
    return part ? [node.cut(end - part.length, end)] : [];
  });
}

/** How many parts a mark goes around. Markdown reads none that begins or ends with a blank. */
function lengthOf(mark: Mark, nodes: readonly Node[]): number {
  const isLink = mark.type.name === 'link';
  // Only a link goes beyond a line that was ended.
  const end = nodes.findIndex(
    (node) => (isBreak(node) && !isLink && !node.attrs.isSoft) || !mark.isInSet(node.marks),
  );
  const run = end < 0 ? nodes : nodes.slice(0, end);
  // Blanks at the end are left outside: for a bold "net " the mark goes around one part of two.
  // With a blank at the start the length is 0, and `writeWords` writes that blank bare before it
  // tries again.
  return run[0] && !isBlank(run[0]) ? run.findLastIndex((node) => !isBlank(node)) + 1 : 0;
}

function writeWord(node: Node): PhrasingContent {
  const { type, attrs, text = '' } = node;
  if (type.name === 'hardBreak') return attrs.isSoft ? { type: 'text', value: '\n' } : { type: 'break' };
  if (type.name === 'source') return { type: 'source', value: attrs.source };
  return { type: isCode(node) ? 'inlineCode' : 'text', value: text };
}

/** Each mark goes around all that have it, the one that lasts longest first. */
function writeWords(nodes: readonly Node[], done: readonly Mark[] = []): PhrasingContent[] {
  const written: PhrasingContent[] = [];
  for (let at = 0; at < nodes.length; ) {
    const rest = nodes.slice(at);
    // In a bold "a b" with an italic "b", bold lasts for three parts and goes outside, and italic
    // is found in the inner call. `done` holds the marks already open there, without which the
    // call would not come to an end.
    const [longest] = (rest[0]?.marks ?? [])
      .filter((mark) => mark.type.name in MARKS && !mark.isInSet(done))
      .map((mark) => ({ mark, length: lengthOf(mark, rest) }))
      .sort((one, other) => other.length - one.length);
    if (longest?.length) {
      const { mark, length } = longest;
      const children = writeWords(rest.slice(0, length), [...done, mark]);
      const type = MARKS[mark.type.name as keyof typeof MARKS];
      const { href: url, title } = mark.attrs;
      written.push(
        (type === 'link' ? { type, url, title, children } : { type, children }) as PhrasingContent,
      );
      at += length;
    } else {
      written.push(...rest.slice(0, 1).map(writeWord));
      at += 1;
    }
  }
  return written;
}

/** A blank line parts two. Written as line breaks, it would end the list that it stands in. */
function writeParagraphs(block: Node): Paragraph[] {
  const parts = block.children.flatMap(partsOf);
  // Drops blanks beside a break or at either end of the block, so that a line that holds nothing
  // else counts as empty below.
  const words = parts.filter(
    (part, index) =>
      isBreak(part) || !isBlank(part) || !(isBreak(parts[index - 1]) || isBreak(parts[index + 1])),
  );
  const paragraphs: Node[][] = [[]];
  for (const [index, word] of words.entries()) {
    // A break between words stays in its paragraph. In "Reply", break, break, "Now." the first
    // break opens a new paragraph, and the second finds that one empty and adds nothing. A break
    // at either end of the block goes the same way and leaves no empty line.
    if (!isBreak(word) || !(isBreak(words[index - 1]) || isBreak(words[index + 1])))
      paragraphs.at(-1)?.push(word);
    else if (paragraphs.at(-1)?.length) paragraphs.push([]);
  }
  return paragraphs
    .filter((line) => line.length > 0)
    .map((line) => withWrittenWords({ type: 'paragraph', children: writeWords(line) }));
}

/** In one line. */
const wordsOf = (block?: Node | null) => writeWords(block?.children.flatMap(partsOf) ?? []);

const writeCell = (cell: Node) => withWrittenWords({ type: 'tableCell', children: wordsOf(cell.firstChild) });

/** Of the points of a numbered list, as the editor shows them. */
export function numbersOf({ attrs, children: items }: Node): number[] {
  // A number of its own wins, and the next item counts on from it: a start of 5 with the values
  // none, 15 and none gives 5, 15 and 16.
  let number = attrs.start - 1;
  return items.map((item) => {
    number = Number(item.attrs.value ?? number + 1);
    return number;
  });
}

function writeList(list: Node): RootContent {
  const { type, attrs, children: items } = list;
  // Once one item has its own number, all of them carry theirs in `data`; otherwise `start` says
  // enough.
  const numbers = items.some((item) => item.attrs.value) ? numbersOf(list) : [];
  return {
    type: 'list',
    ordered: type.name === 'orderedList',
    start: attrs.start,
    spread: attrs.spread,
    children: items.map((item, index) => ({
      type: 'listItem',
      checked: item.attrs.checked,
      spread: item.attrs.spread,
      data: numbers.length > 0 ? { hProperties: { value: `${numbers[index]}` } } : undefined,
      children: item.children.flatMap(writeOnce) as BlockContent[],
    })),
  };
}

/**
 * Gives a list because a paragraph can become none, if it is empty, or several, if it has blank
 * lines.
 */
function writeBlock(node: Node): RootContent[] {
  const { type, attrs, children } = node;
  switch (type.name) {
    case 'heading':
      return [withWrittenWords({ type: 'heading', depth: attrs.level, children: wordsOf(node) })];
    case 'blockquote':
      return [{ type: 'blockquote', children: children.flatMap(writeOnce) as BlockContent[] }];
    case 'horizontalRule':
      return [{ type: 'thematicBreak' }];
    case 'codeBlock':
      return [{ type: 'code', lang: attrs.language, value: node.textContent }];
    case 'table':
      return [
        { type: 'table', align: attrs.alignments, children: children.flatMap(writeOnce) as TableRow[] },
      ];
    case 'tableRow':
      return [{ type: 'tableRow', children: children.map(writeCell) }];
    case 'paragraph':
      return writeParagraphs(node);
    default:
      return [writeList(node)];
  }
}

/**
 * ProseMirror does not change a node but replaces it and those around it, so the node itself can
 * be the key, and its entry goes when nothing else holds it. The trees are shared between calls
 * and must not be altered by who gets them.
 */
const known = new WeakMap<Node, RootContent[]>();

/** A list can have hundreds of lines, of which a letter changes one. */
function writeOnce(node: Node): RootContent[] {
  const written = known.get(node) ?? writeBlock(node);
  known.set(node, written);
  return written;
}

export const writeNode = (block: Node) => write(...writeOnce(block));

/** The blocks of a document as the editor takes them, each with its text and what parts that from the next one. */
export const readParts = (markdown: string) =>
  readBlocks(markdown.replaceAll('\r\n', '\n')).map(({ node, text, gap }) => ({
    content: node ? readBlock(node) : paragraph([asSource(text)]),
    text,
    gap,
  }));

export function readDocument(markdown: string): JSONContent {
  const content = readParts(markdown).map((part) => part.content);
  // A text without blocks still needs a line to write in.
  return { type: 'doc', content: content.length > 0 ? content : [paragraph([])] };
}
