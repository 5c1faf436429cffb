import { inStandardMarkdown } from '@ostral/core/markdown/standard-markdown';
import type { JSONContent } from '@tiptap/core';
import type { MarkdownManager } from '@tiptap/markdown';
import type { Node } from '@tiptap/pm/model';

/**
 * The library escapes these wherever they stand, which would break addresses and litter files that people and
 * the agent read as text. To stay as they are, they pass it disguised as Unicode noncharacters.
 */
const ESCAPED = '_&<>~[]*\\`';
const ESCAPED_CHARACTER = /[_&<>~[\]*\\`]/g;
/** The library does not know all that two tildes strike out, as in "~~3%~~8%". */
const MAY_STAY_BARE = /[_&<>[\]*\\`]|(?<!~)~(?!~)/g;
const FIRST_STAND_IN = 0xfdd0;
const STAND_IN = /[\ufdd0-\ufdd9]/g;
/** Of those that are written as codes, such as "&#92;". */
const FIRST_CODE = 0xfde0;
const CODE = /[\ufde0-\ufde9]/g;
/** What cannot be taken for markup, whatever surrounds it. */
const HARMLESS =
  /https?:\/\/\S+|(?<=[a-z\d])_(?=[a-z\d])|&(?!#?\w+;)|<(?=[\s\d=])|(?<=[^\n])(?:>|<(?![^\s<>]*[:@][^\s<>]*>))|(?<=.)~(?=\d)|(?<=\S )\*(?= \S)|(?<=.)\[[^\]]*\](?![(:[])/gi;

/** Where a backslash keeps a line from being read as a heading, a list item, a quote or a rule. */
const BLOCK_MARKUP =
  /(?<=^ {0,3})(?=(?:#{1,6}|[-+])(?:\s|$)|>|(?:-[- \t]*-|=+)[ \t]*$)|(?<=^ {0,3}\d{1,9})(?=[.)](?:\s|$))/gm;

/** Markdown takes those at the end of a heading for a frame around it, as in "# Invoice #". */
const HEADING_END = /(?<=^|\s)(?=#+\s*$)/g;

function disguise(text: string, first = FIRST_STAND_IN): string {
  return text.replace(ESCAPED_CHARACTER, (character) =>
    String.fromCharCode(first + ESCAPED.indexOf(character)),
  );
}

/** Keeps the lines of a paragraph from becoming blocks of their own. */
function escapeBlockMarkup(children: JSONContent[]): JSONContent[] {
  return children.map((child, index) => {
    // Marked text begins with its mark.
    if (child.text === undefined || child.marks?.length) return child;
    const startsLine = index === 0 || children[index - 1]?.type === 'hardBreak';
    // An indented paragraph would be read as code, or as the list that its line looks like.
    const written = index === 0 ? child.text.replace(/^[ \t]+/, '') : child.text;
    const text = written.replace(BLOCK_MARKUP, (_nothing, position: number, whole: string) =>
      startsLine || whole.lastIndexOf('\n', position) >= 0 ? disguise('\\') : '',
    );
    return { ...child, text };
  });
}

function escapeHeadingEnd(children: JSONContent[]): JSONContent[] {
  const last = children.at(-1);
  if (last?.text === undefined || last.marks?.length) return children;
  return children.with(-1, { ...last, text: last.text.replace(HEADING_END, disguise('\\')) });
}

const LINE_ESCAPES: Record<string, typeof escapeBlockMarkup> = {
  paragraph: escapeBlockMarkup,
  heading: escapeHeadingEnd,
};

const EMPHASIS = ['bold', 'italic'];
const WITHIN_SIGNS = /^([\s\p{P}\p{S}]*)(.*?)([\s\p{P}\p{S}]*)$/su;
/** Many readers take an emoji for a letter. */
const LETTER = '(?:[^\\s\\p{P}\\p{S}]|[\\u{10000}-\\u{10ffff}])';
const SIGN_BESIDE_LETTER = new RegExp(`^(?:${LETTER}>[\\p{P}\\p{S}]|[\\p{P}\\p{S}]<${LETTER})$`, 'u');

/**
 * Markdown reads no mark that ends with a sign right before a letter, as in "**Price:**12". The signs are left out of it.
 * Struck out, they would become valid again: our readers know "~~3%~~8%" as it stands.
 */
function withMarksOnWords(children: JSONContent[]): JSONContent[] {
  return children.flatMap((child, index) => {
    const { text = '', marks = [] } = child;
    const isRead = ({ type }: { type: string }) => {
      const outside = (sibling: JSONContent | undefined) =>
        sibling?.marks?.some((mark) => mark.type === type) ? '' : (sibling?.text ?? '');
      const ends = [
        `${[...outside(children[index - 1])].at(-1)}>${[...text][0]}`,
        `${[...text].at(-1)}<${[...outside(children[index + 1])][0]}`,
      ];
      return !EMPHASIS.includes(type) || !ends.some((end) => SIGN_BESIDE_LETTER.test(end));
    };
    if (marks.every(isRead)) return [child];
    const [, before, words, after] = WITHIN_SIGNS.exec(text) ?? [];
    const signs = marks.filter(isRead);
    return [
      { ...child, text: before, marks: signs },
      { ...child, text: words },
      { ...child, text: after, marks: signs },
    ].filter((part) => part.text);
  });
}

/** A blank line parts two paragraphs. Written as line breaks, it would end the list that it stands in. */
function partAtBlankLines(node: JSONContent): JSONContent[] {
  const { type, content = [] } = node;
  if (type !== 'paragraph') return [node];
  // The ends count, too: below an empty first line, the rest would stand beside the list.
  const isBreak = (index: number) => (content[index]?.type ?? 'hardBreak') === 'hardBreak';
  const parts: JSONContent[][] = [[]];
  for (const [index, child] of content.entries()) {
    if (!isBreak(index) || !(isBreak(index - 1) || isBreak(index + 1))) parts.at(-1)?.push(child);
    else if (parts.at(-1)?.length) parts.push([]);
  }
  return parts
    .filter((part, index) => index === 0 || part.length > 0)
    .map((part) => ({ ...node, content: part }));
}

function prepare(node: JSONContent, unescaped: RegExp): JSONContent {
  if (node.type === 'codeBlock') return node;
  const { type, text, marks, content } = node;
  if (text === undefined) {
    const words = withMarksOnWords((content ?? []).flatMap(partAtBlankLines));
    const escapeLines = unescaped === HARMLESS ? LINE_ESCAPES[`${type}`] : undefined;
    const children = escapeLines?.(words) ?? words;
    return { ...node, content: children.map((child) => prepare(child, unescaped)) };
  }
  // A link of a web page can have blanks, which would end it here.
  const kept = marks?.map((mark) =>
    mark.type === 'link'
      ? { ...mark, attrs: { ...mark.attrs, href: mark.attrs?.href?.replace(/\s/g, encodeURIComponent) } }
      : mark,
  );
  return { ...node, marks: kept, text: text.replace(unescaped, (harmless) => disguise(harmless)) };
}

function write(manager: MarkdownManager, doc: JSONContent, unescaped = HARMLESS): string {
  return manager
    .serialize(prepare(doc, unescaped))
    .replace(STAND_IN, (standIn) => ESCAPED.charAt(standIn.charCodeAt(0) - FIRST_STAND_IN))
    .replace(CODE, (standIn) => `&#${ESCAPED.charCodeAt(standIn.charCodeAt(0) - FIRST_CODE)};`)
    .trimEnd();
}

/** With a backslash before each sign that could be one of markup, or else only before those that always need one. */
export function writeBlock(manager: MarkdownManager, block: Node, isBare = false): string {
  return write(manager, { type: 'doc', content: [block.toJSON()] }, isBare ? MAY_STAY_BARE : HARMLESS);
}

const wordsOf = ({ text = '', attrs, content = [] }: JSONContent): string =>
  `${text}${attrs?.source ?? ''}${content.map(wordsOf).join('')}`.replace(/\s/g, '');

const withoutEmphasis = ({ marks, ...part }: JSONContent): JSONContent => ({
  ...part,
  marks: marks?.filter(({ type }) => type === 'link' || type === 'code'),
});

const withCodes = (part: JSONContent): JSONContent =>
  part.text === undefined ? part : { ...part, text: disguise(part.text, FIRST_CODE) };

/** Reading takes long, and a list can have hundreds of lines. */
const SIGN_OF_MARK = /[*_~`\\&]/;
const readableLines = new WeakMap<Node, JSONContent>();

/**
 * The words matter more than how they look. Where they would be read with the signs of a mark, as in "1*0*0", their line goes
 * without it, and where "\\a\_b" would be read as a path, its signs are written as codes.
 */
function readableLine(manager: MarkdownManager, node: Node): JSONContent {
  const line: JSONContent = node.toJSON();
  const words = wordsOf(line);
  const plain = { ...line, content: line.content?.map(withoutEmphasis) };
  const coded = [line, plain].map((each) => ({ ...each, content: each.content?.map(withCodes) }));
  const isRead = (spelling: JSONContent) => {
    const text = write(manager, { type: 'doc', content: [spelling] });
    return !SIGN_OF_MARK.test(text) || wordsOf(manager.parse(inStandardMarkdown(text))) === words;
  };
  return [line, plain, ...coded].find(isRead) ?? line;
}

function readableForm(manager: MarkdownManager, node: Node): JSONContent {
  if (node.isLeaf || node.type.spec.code) return node.toJSON();
  if (!node.isTextblock)
    return { ...node.toJSON(), content: node.children.map((child) => readableForm(manager, child)) };
  const line = readableLines.get(node) ?? readableLine(manager, node);
  readableLines.set(node, line);
  return line;
}

/** Sure to be read with the same words. */
export const writeReadably = (manager: MarkdownManager, block: Node) =>
  write(manager, { type: 'doc', content: [readableForm(manager, block)] });

/** The same for every way to spell the same content. */
export const normalize = (manager: MarkdownManager, markdown: string) =>
  write(manager, manager.parse(markdown));

/**
 * Whether a text is read as the escaped one, or as its readable form is. All that is read here knows "Schüler*innen" and
 * C:\_old by themselves.
 */
export function isReadAs(
  manager: MarkdownManager,
  text: string,
  escaped: string,
  readable: () => string,
): boolean {
  if (text === escaped) return text === readable();
  const read = normalize(manager, inStandardMarkdown(text));
  return read === escaped || read === normalize(manager, inStandardMarkdown(readable()));
}
