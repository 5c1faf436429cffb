import { COPIED_AS_TEXT, type CopiedCellFormat } from '@ostral/core/tables/workbook-value';

const AS_TEXT = COPIED_AS_TEXT.sdnum ?? '';
const TEXT_STYLE = 'mso-number-format:"\\@"';

/** What a spreadsheet may take for more than text: quantities, times of day, and dates with their year. */
const FIGURES = [
  /^(?!\+\d{7})\W*(?:0|[1-9]\d{0,10}|[1-9]\d{0,2}(?:[,.'’\s]\d{3})+)(?:[.,]\d+)?\W*$/,
  /^\d{1,3}:[0-5]\d(?::[0-5]\d)?(?:\s?[ap]m)?$/i,
  /^(?:\d{4}([-/.])\d\d?\1\d\d?|(?:\d\d?|\p{L}+)[-/. ]+(?:\d\d?|\p{L}+)[-/., ]+\d{4})(?!\w)/u,
];
/** An article or telephone number, whose column has no quantities. */
const CODE = /^(?:0\d+|\d{12,})$/;

const textOf = (cell: Element) => cell.textContent.trim();

function findTexts({ rows }: HTMLTableElement): HTMLTableCellElement[] {
  const lines = [...rows].map(({ cells }) => [...cells]);
  const columnsOfCodes = new Set(
    lines.flatMap((cells) => cells.flatMap((cell, index) => (CODE.test(textOf(cell)) ? index : []))),
  );
  return lines.flatMap((cells) =>
    cells.filter((cell, index) => {
      const format = cell.getAttribute('sdnum');
      if (format) return format === AS_TEXT;
      const text = textOf(cell);
      return text && (columnsOfCodes.has(index) || !FIGURES.some((figure) => figure.test(text)));
    }),
  );
}

/** Excel and LibreOffice would make 42 of an article number 0042, and a date of a size 3-5. */
export function keepTexts(page: ParentNode): void {
  for (const cell of [...page.querySelectorAll('table')].flatMap(findTexts)) {
    cell.setAttribute('sdnum', AS_TEXT);
    cell.setAttribute('style', [TEXT_STYLE, cell.getAttribute('style')].filter(Boolean).join(';'));
  }
}

export interface CopiedCell extends CopiedCellFormat {
  text: string;
}

/** The browser copies only styles that it knows itself, but an element that is none of HTML's as it stands. */
const createForeign = (name: string) => document.createElementNS('copied', name);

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

/** What is selected stays so, though its words move. */
function swapCells(cells: Map<Node, Element>): void {
  const selection = getSelection();
  const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
  for (const [cell, other] of cells) {
    other.append(...cell.childNodes);
    (cell as Element).replaceWith(other);
  }
  if (anchorNode && focusNode)
    selection?.setBaseAndExtent(
      cells.get(anchorNode) ?? anchorNode,
      anchorOffset,
      cells.get(focusNode) ?? focusNode,
      focusOffset,
    );
}

/** Does the same for what the browser is about to copy. The result undoes it. */
export function keepSelectedTexts(selected: Range): () => void {
  // The lines of a comparison are no table's.
  const tables = [...document.querySelectorAll<HTMLTableElement>('table:not([data-diff-style])')].filter(
    (table) => selected.intersectsNode(table) && !table.isContentEditable,
  );
  const cells = tables
    .flatMap(findTexts)
    .filter((cell) => selected.intersectsNode(cell) && !cell.contains(selected.commonAncestorContainer))
    .filter((cell) => getComputedStyle(cell).userSelect !== 'none');
  const pairs = cells.map((cell) => [cell, drawForeign(cell)] as const);
  swapCells(new Map(pairs));
  return () => swapCells(new Map(pairs.map(([cell, drawn]) => [drawn, cell])));
}
