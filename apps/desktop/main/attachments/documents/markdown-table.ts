/** What stands in the further places of a merged cell. In a timetable, an hour without it is free. */
export const MERGED = { across: '(as left)', down: '(as above)' };

/**
 * Lines stay lines: amounts can stand below each other in one cell, and what they are for in the next. Databases fill up
 * their texts with blanks, which say nothing.
 */
function formatCell(value: unknown): string {
  return String(value ?? '')
    .trimEnd()
    .replaceAll('|', '\\|')
    .replace(/\s*\n\s*/g, '<br>');
}

/** The first row is the header. Empty when there are no cells. */
export function markdownTable(rows: readonly (readonly unknown[])[]): string {
  const length = rows.reduce((longest, row) => Math.max(longest, row.length), 0);
  if (length === 0) return '';
  const line = (row: readonly unknown[]) =>
    `| ${Array.from({ length }, (_, column) => formatCell(row[column])).join(' | ')} |`;
  return rows
    .map(line)
    .toSpliced(1, 0, line(Array(length).fill('---')))
    .join('\n');
}
