import { readBlocks } from '@ostral/core/markdown/standard-markdown';
import type { Editor } from '@tiptap/core';
import type { MarkdownManager } from '@tiptap/markdown';
import { Fragment, type Node } from '@tiptap/pm/model';
import { isReadAs, normalize, writeBlock, writeReadably } from './write-block';

/** As a mail has it for other programs, in "~~3%~~&#x38;%". Here, search and the agent find "~~3%~~8%". */
const ENCODED_LETTER = /&#x[\dA-F]+;/;
/** What is added below code that nothing ends would belong to it. */
const OPEN_CODE = /^ {0,3}(`{3,})(?![\s\S]*\n {0,3}\1)/;
/** Whether this is a list, text or code also depends on the blocks above and below it. */
const DEPENDENT = /^[ \t]*(?:[-+*]|\d+[.)])(?:\s|$)|(?<![\s\S])(?:\t| {4}|$)/m;

interface SourceBlock {
  text: string;
  /** Its lines as they would be written anew. Empty if they are to be. */
  escaped: string;
  /** What parts it from the next one. */
  gap: string;
}

interface Block {
  node: Node;
  /** As it stands in the source, or else without a backslash that it may not need. */
  text: string;
  /** If only some of its lines were edited, the others also are as they stand there. */
  kept: string;
  /** What parts it from the one above. */
  gap: string;
  /** Whether its text is sure to be read as this block. */
  isSure: boolean;
}

const BLANK_LINE = /\n[ \t>]*\n/;
const isTable = (node?: Node) => node?.type.name === 'table';
/** Not of the row of a table. */
const LINE_START = /^\s*(?:[-+*]\s+)?(?!\|)/;

/** Between two lines, each with the empty ones above it: the points of a list can stand apart. */
const LINE_END = /(?<=\S[ \t]*)\n/;

/** A block that stood in a point of a list. Apart from that, four blanks would make it code. */
function atMargin(text: string): string {
  const [blanks = ''] = /^[ \t]*/.exec(text) ?? [];
  return text.slice(blanks.length).replaceAll(`\n${blanks}`, '\n');
}

const rowsAtMargin = (table: string) => table.replace(/^[ \t]+/gm, '');

/** The lines of a block that has taken the place of one in the source. New ones begin like those, as in "    * tea". */
function keepLines(bare: string, escaped: string, source?: SourceBlock): string {
  const lines = source?.text.split(LINE_END) ?? [];
  const before = source?.escaped.split(LINE_END) ?? [];
  const known = new Map(before.length === lines.length ? before.map((line, at) => [line, lines[at]]) : []);
  const after = escaped.split(LINE_END);
  return bare
    .split(LINE_END)
    .map((line, at) => {
      const [start = ''] = LINE_START.exec(lines[at] ?? lines.at(-1) ?? line) ?? [];
      // Seldom does a line need the blanks at its end.
      return known.get(after[at] ?? '') ?? line.trimEnd().replace(LINE_START, start);
    })
    .join('\n')
    .replace(/^\s*\n/, '');
}

/**
 * Writes a document back with as little changed as possible: what was not edited stays as it was. Blocks that depend on each
 * other are read again together, and get a backslash only where they would be read as something else.
 */
export class MarkdownExporter {
  readonly #source: string;
  #sourceBlocks: SourceBlock[] | undefined;
  /** Where in the source the blocks are that are written so when they are escaped. */
  readonly #places = new Map<string, number[]>();
  /** Blocks and the rows of tables, with a backslash before each sign that could be one of markup. */
  readonly #escaped = new WeakMap<Node, string>();
  /** The same without those that the sign may not need. */
  readonly #bare = new WeakMap<Node, string>();
  /** The same, but sure to be read with the same words. */
  readonly #readable = new WeakMap<Node, string>();
  /** What this export and the last one have chosen, which takes long. */
  #chosen = new Map<string, string>();
  #lastChosen = new Map<string, string>();

  constructor(source: string) {
    this.#source = source;
  }

  export(editor: Editor): string {
    const { manager } = editor.storage.markdown;
    [this.#lastChosen, this.#chosen] = [this.#chosen, new Map()];
    const groups: Block[][] = [];
    for (const block of this.#findBlocks(manager, editor.state.doc.children)) {
      const group = groups.at(-1);
      const isDependent = [...(group ?? []).slice(-1), block].every(({ text }) => DEPENDENT.test(text));
      if (group && (isDependent || !BLANK_LINE.test(block.gap))) group.push(block);
      else groups.push([block]);
    }
    const text = groups
      .map((group, index) => (index > 0 ? group[0]?.gap : '') + this.#write(manager, group))
      .join('')
      // A no-break space keeps the line of signs before it from being markup.
      .replace(/[ \t\n]+$/, '');
    // Without its last line break, a line that a program appends would continue the text.
    const markdown = text && this.#source.endsWith('\n') ? `${text}\n` : text;
    return this.#source.includes('\r\n') ? markdown.replaceAll('\n', '\r\n') : markdown;
  }

  #readSource(manager: MarkdownManager): SourceBlock[] {
    return readBlocks(this.#source.replaceAll('\r\n', '\n')).map(({ standard, written }, place) => {
      const [text = '', gap = ''] = written.split(/(\n[ \t\n>]*)$/);
      const isKept = !ENCODED_LETTER.test(text) && !OPEN_CODE.test(text);
      const escaped = isKept ? normalize(manager, standard) : '';
      if (escaped) {
        const places = this.#places.get(escaped) ?? [];
        this.#places.set(escaped, places);
        places.push(place);
      }
      return { text, escaped, gap };
    });
  }

  #findBlocks(manager: MarkdownManager, nodes: readonly Node[]): Block[] {
    this.#sourceBlocks ??= this.#readSource(manager);
    const source = this.#sourceBlocks;
    let next = 0;
    const places = nodes.map((node) => {
      const same = this.#places.get(this.#spell(manager, node));
      const place = same?.find((each) => each >= next) ?? same?.[0];
      if (place !== undefined) next = place + 1;
      return place;
    });
    const taken = new Set(places);
    let above = -1;
    /** With those whose place an edited block has taken. */
    const origins = places.map((place) => {
      if (place === undefined && (taken.has(above + 1) || above + 1 === source.length)) return undefined;
      above = place ?? above + 1;
      return above;
    });
    const [isBelowSame, isBelowOrigin] = [places, origins].map((known) => {
      const around = [-1, ...known, source.length];
      return around.slice(1).map((place, index) => place === Number(around[index]) + 1);
    });
    return nodes.map((node, index) => {
      const known = source[places[index] ?? -1];
      const origin = source[origins[index] ?? -1];
      const text = known?.text ?? this.#spell(manager, node, true);
      // A table is not read again, which takes long, so nothing new may touch it.
      const isBelow = [nodes[index - 1], node].some(isTable) ? isBelowSame : isBelowOrigin;
      const isInPlace = isBelowSame?.[index] && isBelowSame[index + 1];
      const withKeptLines = () =>
        keepLines(text, this.#spell(manager, node), origin?.escaped ? origin : undefined);
      return {
        node,
        text,
        kept: known ? text : isTable(node) ? rowsAtMargin(withKeptLines()) : withKeptLines(),
        gap: (isBelow?.[index] && source[Number(origins[index]) - 1]?.gap) || '\n\n',
        isSure: isTable(node) || (!!known && (isInPlace || !DEPENDENT.test(text))),
      };
    });
  }

  #write(manager: MarkdownManager, blocks: Block[]): string {
    const [kept = '', text = ''] = (['kept', 'text'] as const).map((spelling) =>
      blocks.map((block, index) => (index > 0 ? block.gap : '') + block[spelling]).join(''),
    );
    if (blocks.every(({ isSure }) => isSure)) return kept;
    const [first, ...others] = blocks;
    if (first && others.length === 0) return this.#writeApart(manager, first);
    const apart = blocks.map((block) => this.#writeApart(manager, block));
    const join = (spell: (node: Node) => string) =>
      blocks
        .map(({ node }, index) => (/List$|^table$/.test(node.type.name) ? apart[index] : spell(node)))
        .join('\n\n');
    const escaped = join((node) => this.#spell(manager, node));
    const readable = () => join((node) => this.#spellReadably(manager, node));
    return this.#choose(manager, escaped, readable, kept, text, apart.join('\n\n'));
  }

  #writeApart(manager: MarkdownManager, { node, kept, text }: Block): string {
    if (isTable(node)) return rowsAtMargin(kept);
    const readable = () => this.#spellReadably(manager, node);
    return this.#choose(manager, this.#spell(manager, node), readable, kept, text, atMargin(kept));
  }

  #spellReadably(manager: MarkdownManager, block: Node): string {
    const text = this.#readable.get(block) ?? writeReadably(manager, block);
    this.#readable.set(block, text);
    return text;
  }

  /** The first of the texts that is read as the escaped one, or else the readable one. */
  #choose(manager: MarkdownManager, escaped: string, readable: () => string, ...texts: string[]): string {
    const key = [escaped, ...texts].join('\0');
    const chosen =
      this.#lastChosen.get(key) ??
      texts.find((text) => isReadAs(manager, text, escaped, readable)) ??
      readable();
    this.#chosen.set(key, chosen);
    return chosen;
  }

  #spell(manager: MarkdownManager, block: Node, isBare = false): string {
    const known = isBare ? this.#bare : this.#escaped;
    const text =
      known.get(block) ??
      (block.type.name === 'table'
        ? this.#spellTable(manager, block, isBare)
        : writeBlock(manager, block, isBare));
    known.set(block, text);
    return text;
  }

  /** Row by row: it can hold thousands, and a letter changes one. */
  #spellTable(manager: MarkdownManager, table: Node, isBare: boolean): string {
    const known = isBare ? this.#bare : this.#escaped;
    const rows = table.children.map((row, index) => {
      // The first brings along how the columns are aligned.
      const text = index > 0 ? known.get(row) : undefined;
      if (text !== undefined) return text;
      const only = table.copy(Fragment.from(row));
      const escaped = writeBlock(manager, only);
      const readable = () => this.#spellReadably(manager, only);
      const written = isBare
        ? this.#choose(manager, escaped, readable, writeBlock(manager, only, true))
        : escaped;
      const line = index > 0 ? written.replace(/\n.*$/, '') : written;
      known.set(row, line);
      return line;
    });
    return rows.filter(Boolean).join('\n');
  }
}
