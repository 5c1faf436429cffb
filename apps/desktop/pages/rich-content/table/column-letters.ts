/** A spreadsheet's name for the column at a zero-based index: A to Z, then AA. */
export function columnLetters(index: number): string {
  return index < 0 ? '' : columnLetters(Math.floor(index / 26) - 1) + String.fromCharCode(65 + (index % 26));
}
