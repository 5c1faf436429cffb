import type { Editor } from '@tiptap/core';
import type { Node } from '@tiptap/pm/model';
import { diffArrays } from 'diff';
import { readParts, writeNode } from './document-tree';
import { withoutOfferedRows } from './markdown-table';

interface SourceBlock {
  node: Node;
  text: string;
  /** What parts it from the next one. */
  gap: string;
}

/** Read so only where it stands: indented code, and code that nothing ends. */
const DEPENDENT = /^(?:\s|(`{3,}|~{3,})(?![\s\S]*\n {0,3}\1))/;

const BLANK_LINE = /\n[ \t]*\n/;

/** Where each block stood in the source, between what is above and below them all. Those that are new stood nowhere. */
function findPlaces(source: Node[], blocks: Node[]): number[] {
  const places = [-1];
  let place = 0;
  const comparator = (one: Node, other: Node) => one.eq(other);
  for (const { added, removed, count } of diffArrays(source, blocks, { comparator }))
    for (let index = 0; index < count; index++) {
      if (!removed) places.push(added ? Number.NaN : place);
      if (!added) place++;
    }
  return [...places, source.length];
}

/** Writes a document back with as little changed as possible: a block that was not edited stays as it was. */
export class MarkdownExporter {
  readonly #source: string;
  #blocks: SourceBlock[] | undefined;

  constructor(source: string) {
    this.#source = source;
  }

  export({ schema, state: { doc } }: Editor): string {
    this.#blocks ??= readParts(this.#source).map(({ content, ...block }) => ({
      node: schema.nodeFromJSON(content),
      ...block,
    }));
    const blocks = this.#blocks;
    const nodes = doc.children.map(withoutOfferedRows);
    const places = findPlaces(
      blocks.map(({ node }) => node),
      nodes,
    );
    let text = '';
    for (const [index, node] of nodes.entries()) {
      const [above, place = 0, below] = places.slice(index, index + 3);
      const isBelowSame = above === place - 1;
      const block = blocks[place];
      const isKept = block && ((isBelowSame && below === place + 1) || !DEPENDENT.test(block.text));
      const written = isKept ? block.text : writeNode(node);
      const gap = blocks[place - 1]?.gap ?? '';
      if (written) text += (text && (isBelowSame || BLANK_LINE.test(gap) ? gap : '\n\n')) + written;
    }
    // It ends as it did. Without its last line break, a line that a program appends would continue the text.
    const source = this.#source.replaceAll('\r\n', '\n');
    const markdown = text && text.trimEnd() + source.slice(source.trimEnd().length);
    return this.#source.includes('\r\n') ? markdown.replaceAll('\n', '\r\n') : markdown;
  }
}
