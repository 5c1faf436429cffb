import { type Editor, findParentNode, type JSONContent } from '@tiptap/core';
import { Table, TableView } from '@tiptap/extension-table';
import { Fragment, Slice } from '@tiptap/pm/model';
import { Plugin, Selection } from '@tiptap/pm/state';
import { isInTable } from '@tiptap/pm/tables';
import type { EditorView } from '@tiptap/pm/view';

const TABLE =
  /^[ \t]*\|.+\|[ \t]*\n[ \t]*\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)+\|?[ \t]*(?:\n\|.*)*(?:\n|$)/;

function cellsOf(line: string): string[] {
  return line
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'));
}

function paragraph(text: string | undefined): JSONContent {
  return { type: 'paragraph', content: text ? [{ type: 'text', text }] : [] };
}

/** Cells hold plain text, so markdown inside one is kept as it was written. The last takes what a row has too much. */
function importTable(source: string): JSONContent {
  const [header = [], , ...body] = source.trim().split('\n').map(cellsOf);
  const last = header.length - 1;
  const row = (cells: string[], type: string) => ({
    type: 'tableRow',
    content: [...header.keys()].map((column) => ({
      type,
      content: [paragraph(column === last ? cells.slice(last).join(' | ') : cells[column])],
    })),
  });
  return {
    type: 'table',
    content: [row(header, 'tableHeader'), ...body.map((cells) => row(cells, 'tableCell'))],
  };
}

const withoutScheme = (address: string) => address.replace(/^(?:mailto:|https?:\/\/)|\/$/g, '');

function textOf({ type, text, marks = [], content = [] }: JSONContent): string {
  const href = marks.find((mark) => mark.type === 'link')?.attrs?.href;
  if (text && href && withoutScheme(href) !== withoutScheme(text)) return `[${text}](${href})`;
  return text ?? content.map(textOf).join('') + (type === 'paragraph' || type === 'hardBreak' ? ' ' : '');
}

/** A pasted table may have merged cells at its top. Without a full header it would be read as text. */
function exportTable({ content: rows = [] }: JSONContent): string {
  const width = Math.max(0, ...rows.map(({ content: cells = [] }) => cells.length));
  const [header, ...body] = rows.map(({ content: cells = [] }) =>
    Array.from({ length: width }, (_, column) =>
      textOf(cells[column] ?? {})
        .trim()
        .replaceAll('|', '\\|'),
    ),
  );
  if (!header) return '';
  return [header, header.map(() => '---'), ...body].map((cells) => `| ${cells.join(' | ')} |`).join('\n');
}

/** Like a code block, a wide table scrolls with the caret, and says so to accessibility tools. */
class EditableTableView extends TableView {
  constructor(...args: ConstructorParameters<typeof TableView>) {
    super(...args);
    this.dom.setAttribute('contenteditable', 'true');
  }
}

/**
 * A lone cell, or words from within one, go into the text without their table. The caret lands at the end of what is pasted:
 * in the last cell of a table, the next words would change its figure.
 */
function fitIntoText(slice: Slice, { state }: EditorView): Slice {
  const table = slice.content.lastChild;
  if (table?.type.name !== 'table' || isInTable(state)) return slice;
  const row = table.firstChild;
  const isLoneCell = slice.content.childCount === 1 && table.childCount === 1 && row?.childCount === 1;
  if (isLoneCell && row.firstChild) return Slice.maxOpen(row.firstChild.content);
  const line = Fragment.from(state.schema.node('paragraph'));
  return new Slice(slice.content.append(line), slice.openStart, 1);
}

const findRow = findParentNode(({ type }) => type.name === 'tableRow');

/** Below the caret's, with the caret in the first cell. */
function addRow(editor: Editor): boolean {
  const row = findRow(editor.state.selection);
  if (!row) return false;
  const firstCell = row.pos + row.node.nodeSize + 3;
  return editor.chain().addRowAfter().setTextSelection(firstCell).scrollIntoView().run();
}

/** If it has the caret, and is not the head. The caret goes to the row above or, from the last row, below the table. */
function removeEmptyRow({ state, view }: Editor, caret: 'above' | 'below'): boolean {
  const { $from, empty } = state.selection;
  const row = findRow(state.selection);
  if (!row || !empty || row.node.textContent) return false;
  const index = $from.index(row.depth - 1);
  const isLast = index === $from.node(row.depth - 1).childCount - 1;
  if (index === 0 || (caret === 'below' && !isLast)) return false;
  const tr = state.tr.delete(row.pos, row.pos + row.node.nodeSize);
  if (caret === 'below') tr.insert(row.pos + 1, state.schema.node('paragraph'));
  const place = caret === 'below' ? tr.doc.resolve(row.pos + 2) : tr.doc.resolve(row.pos);
  view.dispatch(tr.setSelection(Selection.near(place, -1)).scrollIntoView());
  return true;
}

export const MarkdownTable = Table.extend({
  /** A table that ends the text leaves no place to click below it. The line is no change of the user's. */
  onCreate() {
    const { state, view } = this.editor;
    if (state.doc.lastChild?.type !== this.type) return;
    const line = state.tr.insert(state.doc.content.size, state.schema.node('paragraph'));
    view.dispatch(line.setMeta('preventUpdate', true).setMeta('addToHistory', false));
  },
  addProseMirrorPlugins() {
    return [...(this.parent?.() ?? []), new Plugin({ props: { transformPasted: fitIntoText } })];
  },
  addKeyboardShortcuts() {
    const keys = this.parent?.();
    return {
      ...keys,
      // In the last cell the library would add a row, so that passing through a table changed it.
      Tab: ({ editor }) => editor.commands.goToNextCell(),
      // Rows come and go as the items of a list do. A cell is one line of Markdown.
      Enter: ({ editor }) => removeEmptyRow(editor, 'below') || addRow(editor),
      Backspace: (props) => removeEmptyRow(props.editor, 'above') || (keys?.Backspace?.(props) ?? false),
    };
  },
  markdownTokenizer: {
    name: 'table',
    level: 'block',
    start: () => -1,
    tokenize(source) {
      const raw = TABLE.exec(source)?.[0];
      return raw === undefined ? undefined : { type: 'table', raw };
    },
  },
  // The parser also takes looser shapes for tables, such as one column. Those stay text.
  parseMarkdown: ({ raw = '' }) =>
    TABLE.exec(raw)?.[0].trim() === raw.trim() ? importTable(raw) : paragraph(raw.trim()),
  renderMarkdown: exportTable,
}).configure({ renderWrapper: true, View: EditableTableView, HTMLAttributes: { dir: 'auto' } });
