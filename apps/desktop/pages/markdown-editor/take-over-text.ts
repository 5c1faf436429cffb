import type { Editor } from '@tiptap/core';
import { Fragment, type Node } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { diffArrays } from 'diff';
import { readDocument } from './document-tree';
import { addLineBelowTable, asNoEdit, isEmptyRow } from './markdown-table';

/** With more, the text is another one, and to compare it all could take seconds. */
const MAX_EDITS = 1000;

interface Block {
  node: Node;
  /** Without what Markdown does not say, and the user may be about to go on from. */
  written: Node;
  from: number;
  to: number;
}

/** An empty line, or a row that was only offered. */
const isUnwritten = (node: Node) =>
  node.type.name === 'paragraph' ? node.childCount === 0 : node.attrs.isOffered && isEmptyRow(node);

function asWritten(node: Node): Node {
  if (node.isLeaf || node.type.spec.code) return node;
  if (!node.isTextblock)
    return node.copy(Fragment.from(node.children.filter((each) => !isUnwritten(each)).map(asWritten)));
  const [blanks = ''] = /\s*$/.exec(node.textBetween(0, node.content.size, '', '-')) ?? [];
  return node.cut(0, node.content.size - blanks.length);
}

function blocksIn(parent: Node, start: number): Block[] {
  const blocks: Block[] = [];
  parent.forEach((node, offset) => {
    const from = start + offset;
    if (!isUnwritten(node)) blocks.push({ node, written: asWritten(node), from, to: from + node.nodeSize });
  });
  return blocks;
}

/** Only what differs in it, so that the user stays beside the same words. */
function showLine(tr: Transaction, { written: { content: old }, from }: Block, { content }: Node): void {
  const first = old.findDiffStart(content);
  const last = old.findDiffEnd(content);
  if (first === null || !last) return;
  const overlap = Math.max(0, first - Math.min(last.a, last.b));
  const place = (offset: number) => tr.mapping.map(from + 1 + offset);
  tr.replaceWith(place(first), place(last.a + overlap), content.cut(first, last.b + overlap));
}

function showBlocks(tr: Transaction, before: Node, after: Node, start: number): void {
  const old = blocksIn(before, start);
  const now = blocksIn(after, 0);
  let place = start;

  function replace(gone: Block[], come: Block[]): void {
    for (const [index, block] of gone.entries()) {
      const { node, from, to } = block;
      const other = come[index]?.node;
      place = to;
      if (!other?.sameMarkup(node)) tr.replaceWith(tr.mapping.map(from), tr.mapping.map(to), other ?? []);
      else if (node.isTextblock) showLine(tr, block, other);
      else showBlocks(tr, node, other, from + 1);
    }
    const added = come.slice(gone.length).map(({ node }) => node);
    if (added.length > 0) tr.insert(tr.mapping.map(place), added);
  }

  const changes = diffArrays(old, now, {
    comparator: (one, other) => one.written.eq(other.written),
    maxEditLength: MAX_EDITS,
  });
  let index = 0;
  let gone: Block[] = changes ? [] : old;
  for (const { value, count, added, removed } of changes ?? []) {
    if (added) {
      replace(gone, value);
      gone = [];
      continue;
    }
    replace(gone, []);
    const passed = old.slice(index, index + count);
    index += count;
    gone = removed ? passed : [];
    place = passed.at(-1)?.to ?? place;
  }
  replace(gone, changes ? [] : now);
}

/**
 * Shows a text that was changed elsewhere, block by block: the user stays where they are, and can still undo what they did
 * before.
 */
export function takeOverText({ state, schema, view }: Editor, markdown: string): void {
  const { tr, doc } = state;
  showBlocks(tr, doc, schema.nodeFromJSON(readDocument(markdown)), 0);
  addLineBelowTable(tr);
  if (tr.docChanged) view.dispatch(asNoEdit(tr));
}
