import type { BlockTable } from '@ostral/core/blocks/block-table';
import { findTexts, TEXT_STYLE } from '@ostral/core/tables/text-cells';
import { COPIED_AS_TEXT, type CopiedCellFormat } from '@ostral/core/tables/workbook-value';

const AS_TEXT = COPIED_AS_TEXT.sdnum ?? '';

const textOf = (cell: Element) => cell.textContent.trim();

function findTextCells({ rows }: HTMLTableElement): HTMLTableCellElement[] {
  const lines = [...rows].map(({ cells }) => [...cells]);
  const isText = findTexts(lines.map((cells) => cells.map(textOf)));
  return lines.flatMap((cells, row) =>
    cells.filter((cell, column) => {
      const format = cell.getAttribute('sdnum');
      return format ? format === AS_TEXT : isText[row]?.[column];
    }),
  );
}

/** Marks what a workbook would make something else of. */
export function keepTexts(page: ParentNode): void {
  for (const cell of [...page.querySelectorAll('table')].flatMap(findTextCells)) {
    cell.setAttribute('sdnum', AS_TEXT);
    cell.setAttribute('style', [TEXT_STYLE, cell.getAttribute('style')].filter(Boolean).join(';'));
  }
}

export interface CopiedCell extends CopiedCellFormat {
  text: string;
}

/** The browser copies only styles that it knows itself, but an element that is none of HTML's as it stands. */
const createForeign = (name: string) => document.createElementNS('copied', name);

/** The browser writes text and HTML at once. Only the text has what stands in this. */
export const createTextOnly = (words = '') => Object.assign(createForeign('style'), { textContent: words });

/** Rows that the window does not draw. Ten thousand are copied in a moment, since the browser has no styles to work out. */
export function drawCopiedRows(rows: CopiedCell[][]): Element {
  const body = createForeign('tbody');
  body.setAttribute('data-copied-rows', '');
  for (const cells of rows) {
    const row = createForeign('tr');
    for (const { text, ...format } of cells) {
      const cell = createForeign('td');
      cell.textContent = text;
      for (const [name, value] of Object.entries(format)) cell.setAttribute(name, String(value));
      if (format.sdnum === AS_TEXT) cell.setAttribute('style', TEXT_STYLE);
      row.append(cell);
    }
    body.append(row);
  }
  return body;
}

/** For figures that the window shows in another form. */
export function drawCopiedTable({ head, rows }: BlockTable): HTMLTableElement {
  const lines = [head, ...rows];
  const isText = findTexts(lines);
  const table = document.createElement('table');
  table.append(
    drawCopiedRows(
      lines.map((cells, row) =>
        cells.map((text, column) => ({ text, ...(isText[row]?.[column] && COPIED_AS_TEXT) })),
      ),
    ),
  );
  return table;
}

const LOOKS = ['border-width', 'border-style', 'padding', 'text-align'];

function drawForeign(cell: HTMLTableCellElement): Element {
  const drawn = createForeign(cell.localName);
  for (const { name, value } of cell.attributes) drawn.setAttribute(name, value);
  const style = getComputedStyle(cell);
  const looks = LOOKS.map((name) => `${name}:${style.getPropertyValue(name)}`);
  drawn.setAttribute('sdnum', AS_TEXT);
  drawn.setAttribute('style', [TEXT_STYLE, ...looks].join(';'));
  return drawn;
}

function moveWords(from: Map<Node, Element>): void {
  const selection = getSelection();
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
  for (const [element, other] of from) {
    other.append(...element.childNodes);
    (element as Element).replaceWith(other);
  }
  if (anchorNode && focusNode)
    selection?.setBaseAndExtent(
      from.get(anchorNode) ?? anchorNode,
      anchorOffset,
      from.get(focusNode) ?? focusNode,
      focusOffset,
    );
}

/** Puts the words of each first element into the second. What is selected stays so. The result undoes it. */
export function swapElements(pairs: (readonly [Element, Element])[]): () => void {
  moveWords(new Map(pairs));
  return () => moveWords(new Map(pairs.map(([element, other]) => [other, element])));
}

/** The lines of a comparison are no table's. */
const TABLE = 'table:not([data-diff-style])';

const isSelectable = (cell: Element) => getComputedStyle(cell).userSelect !== 'none';

/** In a text, the browser writes no tabs before a row's first words, and a total would stand in the first column. */
function keepEmptyStarts(tables: HTMLTableElement[], selected: Range): () => void {
  const starts = tables
    .flatMap(({ rows }) => [...rows].map(({ cells }) => [...cells].find(isSelectable)))
    .filter((cell) => cell?.textContent === '' && selected.intersectsNode(cell));
  const signs = starts.map((cell) => {
    const sign = createTextOnly('\u00a0');
    cell?.append(sign);
    return sign;
  });
  return () => {
    for (const sign of signs) sign.remove();
  };
}

/** Does the same for what the browser is about to copy. The result undoes it. */
export function keepSelectedTexts(selected: Range): () => void {
  const tables = [...document.querySelectorAll<HTMLTableElement>(TABLE)].filter(
    (table) => selected.intersectsNode(table) && !table.isContentEditable,
  );
  const cells = tables
    .flatMap(findTextCells)
    .filter((cell) => selected.intersectsNode(cell) && !cell.contains(selected.commonAncestorContainer))
    .filter(isSelectable);
  const undoStarts = keepEmptyStarts(tables, selected);
  const undoTexts = swapElements(cells.map((cell) => [cell, drawForeign(cell)]));
  return () => {
    undoTexts();
    undoStarts();
  };
}

function cellAt(place: Node): HTMLTableCellElement | null {
  const element = place instanceof Element ? place : place.parentElement;
  return element?.closest<HTMLTableCellElement>(`${TABLE} :is(td, th)`) ?? null;
}

/** Stand for the cells before one, so that its row keeps its columns. The browser leaves out a first one without any sign. */
function drawBlanks(cell: Element): (readonly [Element, Element])[] {
  const cells = [...(cell.parentElement?.children ?? [])];
  return cells
    .slice(0, cells.indexOf(cell))
    .filter(isSelectable)
    .map((before, index) => {
      const blank = document.createElement('td');
      blank.style.whiteSpace = 'pre';
      blank.textContent = index === 0 ? ' ' : '';
      before.replaceWith(blank);
      return [before, blank];
    });
}

/** Begins with the next row, or behind the table. The rows of a long one that are not drawn have a row of their own. */
function skipRow(selected: Range, cell: Element): void {
  const table = cell.closest('table');
  const rows = [...(table?.rows ?? [])];
  const next = rows[rows.findIndex((row) => row.contains(cell)) + 1];
  if (next) selected.setStart(next, 0);
  else if (table) selected.setStartAfter(table);
}

/**
 * A selection goes through a table as through a text, from the middle of one figure to the middle of another. In a workbook
 * these would be other figures, and those of the first row would stand in other columns. The result puts the cells back.
 */
export function selectWholeCells(selection: Selection): () => void {
  const selected = selection.getRangeAt(0);
  const [first, last] = [cellAt(selected.startContainer), cellAt(selected.endContainer)];
  if (first === last) return () => undefined;
  const whole = selected.cloneRange();
  let blanks: ReturnType<typeof drawBlanks> = [];
  if (first) {
    const part = selected.cloneRange();
    part.setEnd(first, first.childNodes.length);
    const start = part.toString() ? first : first.nextElementSibling;
    if (start) whole.setStart(start, 0);
    else skipRow(whole, first);
    if (start && !start.parentElement?.contains(selected.endContainer)) blanks = drawBlanks(start);
    if (blanks[0]) whole.setStart(blanks[0][1], 0);
  }
  if (last) {
    const part = selected.cloneRange();
    part.setStart(last, 0);
    // With a triple click the selection ends before the next cell's text.
    if (part.toString()) whole.setEnd(last, last.childNodes.length);
  }
  selection.removeAllRanges();
  selection.addRange(whole);
  return () => {
    for (const [cell, blank] of blanks) blank.replaceWith(cell);
  };
}
