/*
 * Checks which cells `keepTexts` marks, by building a one-column table and collecting the cells
 * that carry both the attribute and the style of a text.
 */
import { expect, test } from 'vitest';
import { keepTexts } from './copied-cells';

/** The cells of a table's only column that a workbook takes as texts. */
function textsOf(column: string[]): string[] {
  const page = document.createElement('div');
  page.innerHTML = `<table>${column.map((text) => `<tr><td>${text}</td></tr>`).join('')}</table>`;
  keepTexts(page);
  const marked = page.querySelectorAll(`[sdnum$="@"][style='mso-number-format:"\\\\@"']`);
  return [...marked].map(({ textContent }) => textContent);
}

test('a copied table keeps as texts what a spreadsheet would make something else of', () => {
  const texts = [
    '3-5',
    '1/2',
    '2026-01',
    'MAR1',
    'DEC 12',
    '1E5',
    '16:9',
    '+441225496012',
    '(01225) 4',
    '=A1',
    'n/a',
  ];
  const amounts = [
    '£9.95',
    '-$5',
    '9,95 €',
    '1 234,50 kr.',
    '-900 zł',
    "CHF 1'234.50",
    'R$ 9,95',
    '+12.5%',
    '−2%',
    '(1,200)',
    '1.015,50',
    '0',
    '0.5',
    '2026',
    '7:30',
  ];
  const days = ['2026-12-31', '2026-12-31 18:00', '31/12/2026', '31.12.2026', '12 May 2026', 'Dec 31, 2026'];
  // All three lists share one column, so the texts have to be picked out while the amounts and
  // dates between and around them stay unmarked.
  expect(textsOf([...texts, ...amounts, ...days])).toEqual(texts);
});

// The code decides for its neighbour as well: `301` must come back marked too.
test.each(['0042', '5012345678900'])('a column with the code %s has no quantities', (code) => {
  expect(textsOf(['301', code])).toEqual(['301', code]);
});
