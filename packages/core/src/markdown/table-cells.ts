/** Its head with the line of dashes, and its rows. */
const TABLE = /^([ \t]*\|.*\n[ \t]*(\|[-:| \t]+)\n)((?:[ \t]*\|.*(?:\n|$))+)/gm;
const CELL_END = /(?<!\\)\|/;

const cellsOf = (row: string) =>
  row
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(CELL_END);

function fitRow(row: string, width: number): string {
  if (cellsOf(row).length <= width) return row;
  const whole = cellsOf(row.replace(/(`+)[^`]+\1/g, (code) => code.replace(/(?<!\\)\|/g, '\\|')));
  const cells = whole.length < width ? cellsOf(row) : whole;
  const indent = row.slice(0, row.indexOf('|'));
  const last = cells
    .slice(width - 1)
    .filter((cell) => cell.trim())
    .join('\\|');
  return `${indent}|${[...cells.slice(0, width - 1), last].join('|')}|`;
}

/**
 * Models write `a|b` in a cell as it is, where Markdown wants a backslash before the bar. The cells behind it would move
 * on by one, and the last would not show at all.
 */
export function withWholeCells(text: string): string {
  return text.replace(
    TABLE,
    (_written, head: string, dashes: string, rows: string) =>
      head + rows.replace(/^.*\|.*$/gm, (row) => fitRow(row, cellsOf(dashes).length)),
  );
}
