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
export const createForeign = (name: string) => document.createElementNS('copied', name);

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

/** Does the same for what the browser is about to copy. The result undoes it. */
export function keepSelectedTexts(selected: Range): () => void {
  // The lines of a comparison are no table's.
  const tables = [...document.querySelectorAll<HTMLTableElement>('table:not([data-diff-style])')].filter(
    (table) => selected.intersectsNode(table) && !table.isContentEditable,
  );
  const cells = tables
    .flatMap(findTextCells)
    .filter((cell) => selected.intersectsNode(cell) && !cell.contains(selected.commonAncestorContainer))
    .filter((cell) => getComputedStyle(cell).userSelect !== 'none');
  return swapElements(cells.map((cell) => [cell, drawForeign(cell)]));
}
