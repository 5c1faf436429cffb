/** The currencies of their countries' spreadsheets that are written with letters, as in "900 kr". */
const CURRENCY = '(?:CHF|Ft|Kč|kr|R|RM|RON|Rp|Rs|RSD|zł)';

/** What a spreadsheet may take for more than text: quantities, times of day, and dates with their year. */
const FIGURES = [
  new RegExp(
    String.raw`^(?!\+\d{7})(?:\W*${CURRENCY})?\W*(?:0|[1-9]\d{0,10}|[1-9]\d{0,2}(?:[,.'’\s]\d{3})+)(?:[.,]\d+)?\W*(?:${CURRENCY}\W*)?$`,
  ),
  /^\d{1,3}:[0-5]\d(?::[0-5]\d)?(?:\s?[ap]m)?$/i,
  /^(?:\d{4}([-/.])\d\d?\1\d\d?|(?:\d\d?|\p{L}+)[-/. ]+(?:\d\d?|\p{L}+)[-/., ]+\d{4})(?!\w)/u,
];
/** An article or telephone number, whose column has no quantities. */
const CODE = /^(?:0\d+|\d{12,})$/;

/** By which a cell of a copied table tells Excel what it holds. */
export const TEXT_STYLE = 'mso-number-format:"\\@"';

/**
 * Which cells a workbook must take as texts, row by row. Excel and LibreOffice would make 42 of an article number 0042, and
 * a date of a size 3-5.
 */
export function findTexts(rows: readonly (readonly string[])[]): boolean[][] {
  const columnsOfCodes = new Set(
    rows.flatMap((cells) => cells.flatMap((text, index) => (CODE.test(text) ? index : []))),
  );
  return rows.map((cells) =>
    cells.map(
      (text, index) =>
        text !== '' && (columnsOfCodes.has(index) || !FIGURES.some((figure) => figure.test(text))),
    ),
  );
}
