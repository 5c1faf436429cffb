import type { Editor } from '@tiptap/core';
import type { Attrs, Node } from '@tiptap/pm/model';
import { Mapping } from '@tiptap/pm/transform';
import { diffArrays } from 'diff';
import { readDocument, writeNode } from './document-tree';
import { findSamePlace } from './find-same-place';
import { addLineBelowTable, asNoEdit, isEmptyRow } from './markdown-table';

/** With more, the text is another one, and to compare it all could take seconds. */
const MAX_EDITS = 1000;

interface Piece {
  node: Node;
  from: number;
  to: number;
}

interface Edit {
  from: number;
  to: number;
  nodes: Node[];
}

/** The document that a text was changed from, and where each place of it is by now. */
export interface Outdated {
  doc: Node;
  mapping: Mapping;
}

export const outdate = (doc: Node): Outdated => ({ doc, mapping: new Mapping() });

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });

/** The words of a line, or the blocks in another one. */
function piecesOf(parent: Node, start: number): Piece[] {
  const pieces: Piece[] = [];
  parent.forEach((node, offset) => {
    const from = start + offset;
    if (!node.isText) pieces.push({ node, from, to: from + node.nodeSize });
    else
      for (const { segment, index } of segmenter.segment(node.text ?? '')) {
        const end = index + segment.length;
        pieces.push({ node: node.cut(index, end), from: from + index, to: from + end });
      }
  });
  return pieces;
}

/** Two lists with no words between them, as where a point was struck, are one in Markdown. */
function joinLists(pieces: Piece[], { node, from, to }: Piece): Piece[] {
  const last = pieces.at(-1);
  if (!last || last.node.type !== node.type || !node.type.name.endsWith('List'))
    return [...pieces, { node, from, to }];
  return pieces.with(-1, {
    node: last.node.copy(last.node.content.append(node.content)),
    from: last.from,
    to,
  });
}

/** Without what Markdown cannot say: an empty line, blanks at the end of one, and a row that was only offered. */
function writtenPiecesOf(parent: Node, start: number): Piece[] {
  const pieces = piecesOf(parent, start);
  if (parent.type.spec.code) return pieces;
  if (parent.isTextblock)
    return pieces.slice(0, pieces.findLastIndex(({ node }) => !node.isText || node.text?.trim()) + 1);
  const written = pieces.filter(({ node }, index) => {
    if (node.attrs.isOffered) return !isEmptyRow(node);
    return node.type.name !== 'paragraph' || node.childCount > 0 || !parent.canReplace(index, index + 1);
  });
  return written.reduce(joinLists, []);
}

const wordsIn = (block: Node) =>
  new Set(block.textBetween(0, block.content.size, ' ', ' ').match(/[\p{L}\p{N}]+/gu));

/** Answers which block an old one has become: the one that has most words in common with it. */
function matchBlocks(blocks: readonly Piece[]): (old: Piece) => Piece | undefined {
  const others = blocks.map((block) => ({ block, words: [...wordsIn(block.node)] }));
  return ({ node }) => {
    const known = wordsIn(node);
    let most = 0;
    let found: Piece | undefined;
    for (const { block, words } of others) {
      const common = block.node.type === node.type ? words.filter((word) => known.has(word)).length : 0;
      if (common > most) [most, found] = [common, block];
    }
    return found;
  };
}

interface Changes {
  /** In their order. */
  edits: Edit[];
  setAttributes(position: number, attributes: Attrs): void;
  /** The user still composes a word, which must not go with those around it. */
  isComposing: boolean;
}

type IsSame = (one: Node, other: Node) => boolean;

/**
 * All from the first to the last word that differs goes at once, with one more on each side. An undo of what the user typed there
 * then finds nothing to change, and leaves the new words whole.
 */
function compareLine(before: Node, after: Node, start: number): Edit {
  const old = writtenPiecesOf(before, start);
  const now = piecesOf(after, 0);
  const length = Math.min(old.length, now.length);
  const isSame = (place: number) => old.at(place)?.node.eq(now.at(place)?.node ?? after);
  let first = 0;
  while (first < length && isSame(first)) first++;
  let last = 0;
  while (last < length - first && isSame(-1 - last)) last++;
  const margin = first + last < old.length ? 1 : 0;
  const above = Math.max(first - margin, 0);
  const below = Math.max(last - margin, 0);
  const from = old[above - 1]?.to ?? start;
  const to = old[old.length - below - 1]?.to ?? start;
  return { from, to, nodes: now.slice(above, now.length - below).map(({ node }) => node) };
}

/** Finds what makes the content of one node that of the other. */
function compare(
  before: Node,
  after: Node,
  start: number,
  found: Changes,
  isSame: IsSame = (one, other) => one.eq(other),
): void {
  const { edits, setAttributes, isComposing } = found;
  if (before.isTextblock && !isComposing) {
    edits.push(compareLine(before, after, start));
    return;
  }
  const old = writtenPiecesOf(before, start);
  const now = piecesOf(after, 0);
  const changes = diffArrays(old, now, {
    comparator: (one, other) => isSame(one.node, other.node),
    maxEditLength: MAX_EDITS,
  });
  const findBlock = matchBlocks((changes ?? []).flatMap(({ added, value }) => (added ? value : [])));

  function replace(from: number, to: number, pieces: Piece[] = []): void {
    const nodes = pieces.map(({ node }) => node);
    const last = edits.at(-1);
    if (last?.to === from) {
      last.to = to;
      last.nodes.push(...nodes);
    } else if (to > from || nodes.length > 0) edits.push({ from, to, nodes });
  }

  let place = start;
  function replaceAll(gone: Piece[], come: Piece[]): void {
    let next = edits.length;
    for (const piece of gone) {
      const isJoined = piece.to - piece.from > piece.node.nodeSize;
      const block = isJoined ? undefined : findBlock(piece);
      const index = block ? come.indexOf(block) : -1;
      if (block && index >= 0) {
        replace(piece.from, piece.from, come.splice(0, index + 1).slice(0, -1));
        if (!piece.node.sameMarkup(block.node)) setAttributes(piece.from, block.node.attrs);
        compare(piece.node, block.node, piece.from + 1, found);
        next = edits.length;
      } else replace(piece.from, piece.to);
      place = piece.to;
    }
    // What is new stands above the empty lines between what has gone.
    const first = edits[next];
    if (first) first.nodes.push(...come.map(({ node }) => node));
    else replace(place, place, come);
  }

  let gone = changes ? [] : old;
  let come = changes ? [] : now;
  let count = 0;
  for (const { value, added, removed } of changes ?? []) {
    const pieces = added ? value : old.slice(count, count + value.length);
    if (!added) count += value.length;
    if (added) come.push(...pieces);
    else if (removed) gone.push(...pieces);
    else {
      replaceAll(gone, come);
      [gone, come] = [[], []];
      place = pieces.at(-1)?.to ?? place;
    }
  }
  replaceAll(gone, come);
}

function hasEmptyLine(block: Node): boolean {
  return block.isTextblock ? !block.textContent.trim() : block.children.some(hasEmptyLine);
}

/** Markdown cannot say all that an editor shows, such as a list whose only point is still empty. */
function compareAsRead({ schema }: Editor): IsSame {
  const known = new Map<Node, Node>();
  return (one, other) => {
    if (one.eq(other)) return true;
    if (!hasEmptyLine(one)) return false;
    const read = known.get(one) ?? schema.nodeFromJSON(readDocument(writeNode(one)));
    known.set(one, read);
    return read.childCount === 1 && read.child(0).eq(other);
  };
}

/**
 * Shows a text that was changed elsewhere. Only what differs is replaced: the user stays where they are, and can still undo
 * what they did before.
 */
export function takeOverText(
  editor: Editor,
  markdown: string,
  { doc, mapping }: Outdated = outdate(editor.state.doc),
): void {
  const { state, view } = editor;
  const after = editor.schema.nodeFromJSON(readDocument(markdown));
  const { tr } = state;
  const found: Changes = {
    edits: [],
    setAttributes: (position, attributes) => tr.setNodeMarkup(mapping.map(position), null, attributes),
    isComposing: mapping.maps.length > 0,
  };
  compare(doc, after, 0, found, compareAsRead(editor));
  const { $head } = state.selection;
  const isInEmptyLine = $head.parent.isTextblock && $head.parent.content.size === 0;
  for (const { from, to, nodes } of found.edits.reverse()) {
    const start = mapping.map(from);
    // Above an empty line, what is new would go with the Enter that has made that, once the user undoes it.
    const place = from === to && isInEmptyLine && start === $head.before() ? $head.after() : start;
    tr.replaceWith(place, Math.max(place, mapping.map(to, -1)), nodes);
  }
  addLineBelowTable(tr);
  if (!tr.docChanged) return;
  // In an empty line there are no words to find again.
  if (!isInEmptyLine || tr.mapping.mapResult($head.pos).deletedAcross)
    tr.setSelection(findSamePlace(state, tr.doc));
  view.dispatch(asNoEdit(tr));
}
