/** A spreadsheet takes "+", "-" and "@" for formulas as well, but "+1 (415) 555-1212" and "- Great!" are none. */
const FORMULA = /^\s*(?:=|[+@-].*(?:[a-z]\(|![$'"\p{L}\d_]))/isu;

/**
 * Tables hold data, much of it from strangers, whose formula could send the rest of the sheet away. So none that we
 * write runs: an apostrophe marks it as text, which it is in an exported workbook too. An agent that wants formulas
 * writes the spreadsheet itself.
 */
export function withoutFormula(text: string): string {
  return FORMULA.test(text) ? `'${text}` : text;
}

export function toCsvField(text: string): string {
  return /[",;\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}

/** Whether the user's computer writes 0.5 as "0,5". Spreadsheets there expect semicolons between the cells of a list. */
export const writesCommas = (locale?: string) => new Intl.NumberFormat(locale).format(0.5).includes(',');
