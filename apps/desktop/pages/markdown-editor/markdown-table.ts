import { type Editor, findParentNode } from '@tiptap/core';
import { Table, TableCell, TableHeader, TableRow, TableView } from '@tiptap/extension-table';
import { DOMParser, Fragment, type Node, type Schema, Slice } from '@tiptap/pm/model';
import { type EditorState, Plugin, Selection, type Transaction } from '@tiptap/pm/state';
import {
  CellSelection,
  handlePaste,
  isInTable,
  __pastedCells as readPastedCells,
  selectedRect,
  TableMap,
} from '@tiptap/pm/tables';
import type { EditorView } from '@tiptap/pm/view';

/** The words of any blocks, as they can stand in a cell. */
function inOneLine(content: Fragment, schema: Schema): Fragment {
  const words: Node[] = [];
  content.descendants((node) => {
    if (node.isText) words.push(schema.text((node.text ?? '').replace(/\s*\n\s*/g, ' '), node.marks));
    else if (node.isTextblock ? words.length > 0 : node.type.name === 'hardBreak')
      words.push(schema.text(' '));
    else if (node.isInline) words.push(node);
  });
  return Fragment.fromArray(words);
}

/**
 * Markdown has one line of words for a cell. With more room in the editor, what is shown would not be what is saved and
 * sent: a typed "1. Floor" would become a list, and lose its number.
 */
const oneLineCell = (tag: 'td' | 'th') => ({
  content: 'paragraph',
  parseHTML: () => [
    {
      tag,
      getContent(cell: globalThis.Node, schema: Schema) {
        const { content } = DOMParser.fromSchema(schema).parse(cell);
        return Fragment.from(schema.node('paragraph', null, inOneLine(content, schema)));
      },
    },
  ],
});

export const OneLineCell = TableCell.extend(oneLineCell('td'));
export const OneLineHeader = TableHeader.extend(oneLineCell('th'));

/** Like a code block, a wide table scrolls with the caret, and says so to accessibility tools. */
class EditableTableView extends TableView {
  constructor(...args: ConstructorParameters<typeof TableView>) {
    super(...args);
    this.dom.setAttribute('contenteditable', 'true');
  }
}

const isHidden = ({ style }: HTMLElement) => style.display === 'none';

export const MarkdownRow = TableRow.extend({
  addAttributes: () => ({
    /** A spreadsheet also copies what it hides, and a merged cell can reach over that. */
    isHidden: { default: false, rendered: false, parseHTML: isHidden },
    /** Tab has added it. It is written once it holds words: who only passes through a table changes nothing. */
    isOffered: { default: false, rendered: false, parseHTML: () => false },
  }),
});

/** HTML has no wider columns. */
const MAX_SPAN = 1000;

const hiddenColumnsOf = (table: HTMLElement) =>
  [...table.querySelectorAll('col')].flatMap((column) =>
    Array.from({ length: Math.min(Number(column.getAttribute('span') ?? 1), MAX_SPAN) }, () =>
      isHidden(column),
    ),
  );

/**
 * As it was shown. Markdown has no merged cells: empty ones take their room, so that the others stay below their headings.
 * It aligns whole columns: each stands as its heading does.
 */
function withShownCells(table: Node): Node {
  if (table.type.name !== 'table') return table;
  const { schema } = table.type;
  const { map, width } = TableMap.get(table);
  // Where a cell is missing, the map has a 0.
  const done = new Set([0]);
  const rows = table.children.flatMap((row, index) => {
    if (row.attrs.isHidden) return [];
    const cells = map.slice(index * width, (index + 1) * width).flatMap((start, column) => {
      if (table.attrs.hiddenColumns[column]) return [];
      const cell = done.has(start) ? undefined : table.nodeAt(start);
      done.add(start);
      return cell ?? schema.node('tableCell', null, schema.node('paragraph'));
    });
    return cells.length > 0 ? [cells] : [];
  });
  const alignments = rows[0]?.map(({ attrs }) => attrs.align);
  const aligned = rows.map((cells) =>
    cells.map(({ type, content }, column) => type.create({ align: alignments?.[column] }, content)),
  );
  return (
    table.type.createAndFill(
      { alignments },
      aligned.map((cells) => schema.node('tableRow', null, cells)),
    ) ?? table
  );
}

/** The lines of a table with one column: a workbook copies a list as one, and many mails stand in one as a whole. */
function withoutColumn(block: Node): readonly Node[] {
  if (block.type.name !== 'table') return [block];
  const cells = block.children.flatMap((row) => row.children);
  return cells.length === block.childCount ? cells.flatMap((cell) => cell.children) : [block];
}

/** Not where the selection goes on to the text around it. */
const isWithinTable = ({ selection: { $from, $to } }: EditorState) =>
  $from.blockRange($to, ({ type }) => type.name === 'table') !== null;

/**
 * A lone cell, or words from within one, go into the text without their table. The caret lands at the end of what is pasted:
 * in the last cell of a table, the next words would change its figure.
 */
function fitIntoPlace(pasted: Slice, { state }: EditorView): Slice {
  const content = Fragment.fromArray(pasted.content.content.map(withShownCells));
  const slice = new Slice(content, pasted.openStart, pasted.openEnd);
  if (isWithinTable(state)) {
    const cells = readPastedCells(slice);
    const isLone = !cells || cells.width * cells.height === 1;
    return isLone ? new Slice(inOneLine(content, state.schema), 0, 0) : slice;
  }
  const blocks = Fragment.fromArray(content.content.flatMap(withoutColumn));
  const shown = blocks.eq(content) ? slice : Slice.maxOpen(blocks, false);
  if (blocks.lastChild?.type.name !== 'table') return shown;
  const line = Fragment.from(state.schema.node('paragraph'));
  return new Slice(blocks.append(line), shown.openStart, 1);
}

const findRow = findParentNode(({ type }) => type.name === 'tableRow');

const emptyRowBelow = ({ type, children }: Node, isOffered = false) =>
  type.create(
    { isOffered },
    children.map(({ attrs: { align } }) =>
      type.schema.node('tableCell', { align }, type.schema.node('paragraph')),
    ),
  );

const isEmptyCell = (cell: Node) => !cell.firstChild?.childCount;

export const isEmptyRow = (row: Node) => row.children.every(isEmptyCell);

/** As it is written. */
export function withoutOfferedRows(block: Node): Node {
  const rows = block.children.filter((row) => !row.attrs.isOffered || !isEmptyRow(row));
  return rows.length < block.childCount ? block.copy(Fragment.fromArray(rows)) : block;
}

/** Pasted cells replace what is selected, and fill empty cells beside and below it. Rows are added for all that find none. */
function makeRoom(state: EditorState, { width, height }: { width: number; height: number }): Transaction {
  const { selection, tr } = state;
  const { top, left, right, bottom, map, tableStart } = selectedRect(state);
  if (selection instanceof CellSelection && width <= right - left && height <= bottom - top) return tr;
  tr.deleteSelection();
  const cellAt = (row: number, column: number) => {
    const table = tr.doc.resolve(tableStart).parent;
    return tableStart + TableMap.get(table).positionAt(row, column, table);
  };
  const goTo = (row: number, column: number) =>
    tr.setSelection(Selection.near(tr.doc.resolve(cellAt(row, column) + 1)));
  const { children: rows } = tr.doc.resolve(tableStart).parent;
  const room = rows.slice(top).findIndex((row) => !row.children.slice(left, left + width).every(isEmptyCell));
  if (room === -1 || room >= height) return goTo(top, left);
  const next = top + Math.max(room, 1);
  const above = rows.slice(0, next);
  tr.insert(
    above.reduce((place, { nodeSize }) => place + nodeSize, tableStart),
    above.slice(-1).flatMap((row) => Array.from({ length: height - room }, () => emptyRowBelow(row))),
  );
  return room > 0 ? goTo(top, left) : goTo(next, Math.max(0, Math.min(left, map.width - width)));
}

/** The library leaves pasted cells selected, where the next letter would replace them all. */
function pasteCells(view: EditorView, event: ClipboardEvent, slice: Slice): boolean {
  if (isInTable(view.state) && !isWithinTable(view.state)) {
    // The library would replace the cells where the selection ends.
    view.dispatch(view.state.tr.replaceSelection(slice).scrollIntoView());
    return true;
  }
  const cells = isInTable(view.state) && readPastedCells(slice);
  const paste = cells ? makeRoom(view.state, cells) : view.state.tr;
  // Undone at once, with the rows that were added for them.
  const dispatch = ({ steps, selection }: Transaction) => {
    for (const step of steps) paste.step(step);
    paste.setSelection(Selection.near(paste.doc.resolve(selection.head), -1));
  };
  if (!handlePaste({ state: view.state.apply(paste), dispatch } as EditorView, event, slice)) return false;
  view.dispatch(paste.scrollIntoView());
  return true;
}

/** Below the caret's, with the caret in the first cell. */
function addRow({ state, view }: Editor, isOffered = false): boolean {
  const row = findRow(state.selection);
  if (!row) return false;
  const { tr } = state;
  const end = row.pos + row.node.nodeSize;
  tr.insert(end, emptyRowBelow(row.node, isOffered)).setMeta('preventUpdate', isOffered);
  view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(end + 1))).scrollIntoView());
  return true;
}

/** In the last cell of a table. From an empty row, the user goes on to what follows the text. */
function offerRow(editor: Editor): boolean {
  const row = findRow(editor.state.selection);
  return !!row && !isEmptyRow(row.node) && addRow(editor, true);
}

/** If it has the caret, and is not the head. The caret goes to the row above or, from the last row, below the table. */
function removeEmptyRow({ state, view }: Editor, caret: 'above' | 'below'): boolean {
  const { $from } = state.selection;
  const row = findRow(state.selection);
  // Cells that have just been emptied are still selected.
  const { content } = state.selection.content();
  if (!row || !isEmptyRow(row.node) || content.textBetween(0, content.size)) return false;
  const index = $from.index(row.depth - 1);
  const isLast = index === $from.node(row.depth - 1).childCount - 1;
  if (index === 0 || (caret === 'below' && !isLast)) return false;
  const tr = state.tr.delete(row.pos, row.pos + row.node.nodeSize);
  if (caret === 'below') tr.insert(row.pos + 1, state.schema.node('paragraph'));
  const place = caret === 'below' ? tr.doc.resolve(row.pos + 2) : tr.doc.resolve(row.pos);
  view.dispatch(tr.setSelection(Selection.near(place, -1)).scrollIntoView());
  return true;
}

const endRow = ({ editor }: { editor: Editor }) => removeEmptyRow(editor, 'below') || addRow(editor);

/** For what the user has not done: it is not reported as theirs, and they undo what they did before. */
export const asNoEdit = (tr: Transaction) => tr.setMeta('preventUpdate', true).setMeta('addToHistory', false);

/** A table that ends the text leaves no place to click below it. */
export function addLineBelowTable(tr: Transaction): Transaction {
  const { doc } = tr;
  if (doc.lastChild?.type.name !== 'table') return tr;
  return tr.insert(doc.content.size, doc.type.schema.node('paragraph'));
}

export const MarkdownTable = Table.extend({
  addAttributes: () => ({
    alignments: { default: [], rendered: false, parseHTML: () => [] },
    hiddenColumns: { default: [], rendered: false, parseHTML: hiddenColumnsOf },
  }),
  onCreate() {
    const { state, view } = this.editor;
    view.dispatch(asNoEdit(addLineBelowTable(state.tr)));
  },
  addProseMirrorPlugins() {
    const props = { transformPasted: fitIntoPlace, handlePaste: pasteCells };
    return [new Plugin({ props }), ...(this.parent?.() ?? [])];
  },
  addKeyboardShortcuts() {
    const keys = this.parent?.();
    return {
      ...keys,
      Tab: ({ editor }) => editor.commands.goToNextCell() || offerRow(editor),
      // Rows come and go as the items of a list do. A cell is one line of Markdown.
      Enter: endRow,
      'Shift-Enter': endRow,
      'Mod-Enter': endRow,
      Backspace: (props) => removeEmptyRow(props.editor, 'above') || (keys?.Backspace?.(props) ?? false),
    };
  },
}).configure({ renderWrapper: true, View: EditableTableView, HTMLAttributes: { dir: 'auto' } });
