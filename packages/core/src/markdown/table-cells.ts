/** Its headings, the line of dashes, and its rows. */
const TABLE = /^([ \t]*\|.*)(\n[ \t]*(\|[-:| \t]+)\n)((?:[ \t]*\|.*(?:\n|$))+)/gm;
const CELL_END = /(?<!\\)\|/;
const CODE_OR_MATH = /(`+)[^`]+\1|\$\$(?![\s$])[^$]+(?<!\s)\$\$/g;

const cellsOf = (row: string) =>
  row
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(CELL_END);

const withOwnBars = (row: string) => row.replace(CODE_OR_MATH, (words) => words.replace(/(?<!\\)\|/g, '\\|'));

function fitRow(row: string, width: number): string {
  if (cellsOf(row).length <= width) return row;
  const whole = cellsOf(withOwnBars(row));
  const cells = whole.length < width ? cellsOf(row) : whole;
  const indent = row.slice(0, row.indexOf('|'));
  const last = cells
    .slice(width - 1)
    .filter((cell) => cell.trim())
    .join('\\|');
  return `${indent}|${[...cells.slice(0, width - 1), last].join('|')}|`;
}

/**
 * Models write `a|b` and $$|a|$$ in a cell as they are, where Markdown wants a backslash before the bar. The cells behind it
 * would move on by one, and the last would not show at all.
 */
export function withWholeCells(text: string): string {
  return text.replace(TABLE, (_written, head: string, line: string, dashes: string, rows: string) => {
    const { length: width } = cellsOf(dashes);
    const whole = withOwnBars(head);
    const headings = cellsOf(whole).length === width ? whole : head;
    return headings + line + rows.replace(/^.*\|.*$/gm, (row) => fitRow(row, width));
  });
}

interface Part {
  type: string;
  children?: Part[];
  value?: string;
  data?: object;
}

/** That backslash is the cell's own. The parser knows so of code, but in math it would make another sign of the bar. */
export function showBarsOfMath({ type, children = [], value, data }: Part, isInCell = false): void {
  for (const part of children) showBarsOfMath(part, isInCell || type === 'tableCell');
  if (isInCell && type === 'inlineMath' && data)
    Object.assign(data, { hChildren: [{ type: 'text', value: value?.replaceAll('\\|', '|') }] });
}
