import { inStandardMarkdown, readBlocks } from '@ostral/core/markdown/standard-markdown';
import type { Editor, JSONContent } from '@tiptap/core';
import type { MarkdownManager } from '@tiptap/markdown';
import { Fragment, type Node } from '@tiptap/pm/model';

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
/** What cannot be taken for markup, whatever surrounds it. */
const HARMLESS =
  /https?:\/\/\S+|(?<=[a-z\d])_(?=[a-z\d])|&(?!#?\w+;)|<(?=[\s\d=])|(?<=[^\n])(?:>|<(?![^\s<>]*[:@][^\s<>]*>))|~(?=\d)|(?<= )\*(?= )|(?<=.)\[[^\]]*\](?![(:[])/gi;

/** Where a backslash keeps a line from being read as a heading, a list item, a quote or a rule. */
const BLOCK_MARKUP =
  /(?<=^ {0,3})(?=(?:#{1,6}|[-+])(?:\s|$)|>|(?:-[- \t]*-|=+)[ \t]*$)|(?<=^ {0,3}\d{1,9})(?=[.)](?:\s|$))/gm;

function disguise(text: string): string {
  return text.replace(ESCAPED_CHARACTER, (character) =>
    String.fromCharCode(FIRST_STAND_IN + ESCAPED.indexOf(character)),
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
    const children = type === 'paragraph' && unescaped === HARMLESS ? escapeBlockMarkup(words) : words;
    return { ...node, content: children.map((child) => prepare(child, unescaped)) };
  }
  // A link of a web page can have blanks, which would end it here.
  const kept = marks?.map((mark) =>
    mark.type === 'link'
      ? { ...mark, attrs: { ...mark.attrs, href: mark.attrs?.href?.replace(/\s/g, encodeURIComponent) } }
      : mark,
  );
  return { ...node, marks: kept, text: text.replace(unescaped, disguise) };
}

function write(manager: MarkdownManager, doc: JSONContent, unescaped = HARMLESS): string {
  return manager
    .serialize(prepare(doc, unescaped))
    .replace(STAND_IN, (standIn) => ESCAPED.charAt(standIn.charCodeAt(0) - FIRST_STAND_IN))
    .trimEnd();
}

/** The same for every way to spell the same content. */
function normalize(manager: MarkdownManager, markdown: string): string {
  return write(manager, manager.parse(markdown));
}

/** As a mail has it for other programs, in "~~3%~~&#x38;%". Here, search and the agent find "~~3%~~8%". */
const ENCODED_LETTER = /&#x[\dA-F]+;/;
/** What is added below code that nothing ends would belong to it. */
const OPEN_CODE = /^ {0,3}(`{3,})(?![\s\S]*\n {0,3}\1)/;

interface Written {
  /** With a backslash before each sign that could be one of markup: the same for all who spell the same content. */
  escaped: string;
  /** Without those that the sign does not need. */
  plain(): string;
}

function writeBlock(manager: MarkdownManager, block: Node): Written {
  const doc = { type: 'doc', content: [block.toJSON()] };
  const escaped = write(manager, doc);
  let plain: string | undefined;
  function writePlain(): string {
    const bare = write(manager, doc, MAY_STAY_BARE);
    // Read again as any document here is, which knows "Schüler*innen" and C:\_old by themselves.
    return bare === escaped || normalize(manager, inStandardMarkdown(bare)) === escaped ? bare : escaped;
  }
  return {
    escaped,
    plain() {
      plain ??= writePlain();
      return plain;
    },
  };
}

const lineWith = (mark: string) => new RegExp(String.raw`^[ \t]*${mark}\s`, 'm');
/** Whether such a line keeps its sign depends on those around it. A number is seen in any case. */
const SIGNED = lineWith('[-+*]');
const NUMBERED = lineWith(String.raw`\d+[.)]`);
/** The lines with which one that has the sign could become a list. A plus makes a minus of the bullets beside it. */
const ALIKE: Record<string, RegExp> = { '-': lineWith('[-+]'), '*': lineWith('[*+]'), '+': SIGNED };

function couldJoin(above = '', below = ''): boolean {
  const [, mark] = /^[ \t]*([-+*]|\d+[.)])\s/.exec(below) ?? [];
  return !!mark && (ALIKE[mark] ?? NUMBERED).test(above);
}

interface SourceBlock {
  /** Empty if it is to be written anew. */
  escaped: string;
  text: string;
  /** What parts it from the next one. */
  gap: string;
}

/** Writes a document back with as little changed as possible: what was not edited stays as it was. */
export class MarkdownExporter {
  readonly #source: string;
  readonly #opened: readonly Node[];
  /** Blocks, and the rows of tables. */
  readonly #written = new WeakMap<Node, Written>();
  #blocks: SourceBlock[] | undefined;

  /** `opened` is the document as the editor has read it from `source`. */
  constructor(source: string, opened?: Node) {
    this.#source = source;
    this.#opened = opened?.children ?? [];
  }

  export(editor: Editor): string {
    const { manager } = editor.storage.markdown;
    const opened = new Set(this.#opened.map((block) => this.#write(manager, block).escaped));
    let next = 0;
    const blocks = editor.state.doc.children.map((node) => {
      const written = this.#write(manager, node);
      // Reading the source again takes long, and has nothing for an edited block.
      const place = opened.has(written.escaped) ? this.#findPlace(manager, written.escaped, next) : undefined;
      next = (place ?? next) + 1;
      return { written, place, isText: node.type.name === 'paragraph' };
    });
    const places = [-1, ...blocks.map(({ place }) => place), this.#blocks?.length];
    /** Whether the block stands below the same one as in the source. */
    const isInPlace = (index: number) => places[index + 1] === Number(places[index]) + 1;

    const texts = blocks.map(({ written, place = -1, isText }, index) => {
      const { text } = this.#blocks?.[place] ?? {};
      if (!text) return written.plain();
      const isRead = !isText || !SIGNED.test(text) || (isInPlace(index) && isInPlace(index + 1));
      return isRead || written.plain() !== written.escaped ? text : written.escaped;
    });
    const loose = new Set<number>();
    let above = -1;
    for (const [index, text] of texts.entries()) {
      if (!text) continue;
      if (!isInPlace(index) && couldJoin(texts[above], text)) loose.add(above).add(index);
      above = index;
    }
    const text = blocks
      .map(({ written, isText }, index) => {
        const gap = isInPlace(index) ? this.#blocks?.[Number(places[index])]?.gap : '\n\n';
        return (index > 0 ? gap : '') + (isText && loose.has(index) ? written.escaped : `${texts[index]}`);
      })
      .join('')
      // A no-break space keeps the line of signs before it from being markup.
      .replace(/[ \t\n]+$/, '');
    // Without its last line break, a line that a program appends would continue the text.
    const markdown = text && this.#source.endsWith('\n') ? `${text}\n` : text;
    return this.#source.includes('\r\n') ? markdown.replaceAll('\n', '\r\n') : markdown;
  }

  /** Of a block in the source, the one at `next` if it reads the same. */
  #findPlace(manager: MarkdownManager, escaped: string, next: number): number | undefined {
    this.#blocks ??= readBlocks(this.#source.replaceAll('\r\n', '\n')).map(({ standard, written }) => {
      const [text = '', gap = ''] = written.split(/(\n[ \t\n>]*)$/);
      const isKept = text && !ENCODED_LETTER.test(text) && !OPEN_CODE.test(text);
      return { escaped: isKept ? normalize(manager, standard) : '', text, gap };
    });
    if (!escaped) return undefined;
    if (this.#blocks[next]?.escaped === escaped) return next;
    const place = this.#blocks.findIndex((block) => block.escaped === escaped);
    return place < 0 ? undefined : place;
  }

  #write(manager: MarkdownManager, block: Node): Written {
    const known = this.#written.get(block);
    if (known) return known;
    const written =
      block.type.name === 'table' ? this.#writeTable(manager, block) : writeBlock(manager, block);
    this.#written.set(block, written);
    return written;
  }

  /** Row by row: it can hold thousands, and a letter changes one. */
  #writeTable(manager: MarkdownManager, table: Node): Written {
    const [head, ...rows] = table.children.map((row, index) => {
      // The first brings along how the columns are aligned.
      const known = index > 0 ? this.#written.get(row) : undefined;
      const written = known ?? writeBlock(manager, table.copy(Fragment.from(row)));
      this.#written.set(row, written);
      return written;
    });
    const join = (textOf: (row: Written) => string) =>
      [head && textOf(head), ...rows.map((row) => textOf(row).replace(/\n.*$/, ''))]
        .filter(Boolean)
        .join('\n');
    return { escaped: join(({ escaped }) => escaped), plain: () => join((row) => row.plain()) };
  }
}
