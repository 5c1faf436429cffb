/*
 * Prepares HTML tables for copying, so that a spreadsheet takes the cells as they read. Two
 * functions build table elements from data, with formats written as attributes. `keepTexts` goes
 * over a page and marks the cells to be kept as texts.
 */
import type { BlockTable } from '@ostral/core/blocks/block-table';
import { findTexts, TEXT_STYLE } from '@ostral/core/tables/text-cells';
import { COPIED_AS_TEXT, type CopiedCellFormat } from '@ostral/core/tables/workbook-value';

const AS_TEXT = COPIED_AS_TEXT.sdnum ?? '';

const textOf = (cell: Element) => cell.textContent.trim();

function findTextCells({ rows }: HTMLTableElement): HTMLTableCellElement[] {
  const lines = [...rows].map(({ cells }) => [...cells]);
  // Cells are judged together and the result is read back by row and column, so positions must not
  // shift before that.
  const isText = findTexts(lines.map((cells) => cells.map(textOf)));
  return lines.flatMap((cells, row) =>
    cells.filter((cell, column) => {
      // A format set earlier outranks the judgement from the text.
      const format = cell.getAttribute('sdnum');
      return format ? format === AS_TEXT : isText[row]?.[column];
    }),
  );
}

/** Marks what a workbook would make something else of. */
export function keepTexts(page: ParentNode): void {
  // The whole list is gathered before the first mark is set, so marks cannot sway the choice.
  for (const cell of [...page.querySelectorAll('table')].flatMap(findTextCells)) {
    cell.setAttribute('sdnum', AS_TEXT);
    // The cell's own style comes last and wins where both set the same property.
    cell.setAttribute('style', [TEXT_STYLE, cell.getAttribute('style')].filter(Boolean).join(';'));
  }
}

export interface CopiedCell extends CopiedCellFormat {
  text: string;
}

/** Rows that the window does not draw. */
export function drawCopiedRows(rows: CopiedCell[][]): HTMLTableSectionElement {
  const body = document.createElement('tbody');
  for (const cells of rows) {
    const row = body.insertRow();
    for (const { text, ...format } of cells) {
      const cell = row.insertCell();
      // Set as text, so markup in a value is not parsed.
      cell.textContent = text;
      for (const [name, value] of Object.entries(format)) cell.setAttribute(name, String(value));
    }
  }
  return body;
}

/** For figures that the window shows in another form. */
export function drawCopiedTable({ head, rows }: BlockTable): HTMLTableElement {
  const table = document.createElement('table');
  // The head goes in as an ordinary first row of the body.
  table.append(drawCopiedRows([head, ...rows].map((cells) => cells.map((text) => ({ text })))));
  return table;
}
