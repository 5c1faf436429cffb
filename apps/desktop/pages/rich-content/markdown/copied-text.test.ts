/*
 * Checks what a copy gives to other programs, from Markdown through markdownToText and from HTML
 * through writeCopy.
 */
import { expect, test } from 'vitest';
import { markdownToText, writeCopy } from './copied-text';

test('a copied answer has no paths and tags, but its code as it was written', async () => {
  // Stands in both the input and the expected text, so a link or tag changed inside fenced or
  // inline code fails the test.
  const code =
    '```markdown\n[Setup](/docs/setup.md)\n```\n\n- Use `items[0](/x/)` or `x<sup>2</sup>`:\n  ```\n  ![Logo](/logo.png)\n  ```';
  const answer = (file: string, area: string) => `${code}\n\nSee ${file} for ${area}.`;
  // Covers a path in angle brackets, a name with an unpaired parenthesis that its path repeats,
  // and a bare path in the prose, which is no link and stays.
  const written = answer(
    '[the plan](</home/ada/My plan (2).md>) and [1) Costs.pdf](/home/ada/1) Costs.pdf), [May](/May/1.pdf) (in /May)',
    '60 m<sup>2</sup>',
  );
  expect(await markdownToText(written, undefined)).toBe(
    answer('the plan and 1) Costs.pdf, May (in /May)', '60 m²'),
  );
});

/**
 * The element need not be in the page, as writeCopy attaches it for reading and removes it again.
 */
function copy(html: string) {
  const page = document.createElement('div');
  page.innerHTML = html;
  return writeCopy(page);
}

test('a mail that is copied as it was written has the line breaks of a page, but for code and cells', () => {
  const [mail, code, cell] = ['p', 'pre', 'td'].map(
    (name) => `<${name} class="whitespace-pre-wrap">Dear Bo,\n\nNet: 5</${name}>`,
  );
  const { html } = copy(`${mail}${code}<table><tbody><tr>${cell}</tr></tbody></table>`);
  expect(html).toContain(
    '<p style="white-space: pre-wrap;">Dear Bo,<br><br>Net: 5</p><pre>Dear Bo,\n\nNet: 5</pre>',
  );
  expect(html).toContain('>Dear Bo,\n\nNet: 5</td>');
});

test('a removed line is marked for a program without formatting if the new one is copied, too', () => {
  const removed = '<p><del>900</del></p>';
  expect(copy(`<div data-block="diff">${removed}<p><ins>950</ins></p></div>`).text).toMatch(
    /^~~900~~\s*950$/,
  );
  // With no inserted line beside it, the removed one is the whole content and gets no tildes.
  expect(copy(`<div data-block="diff">${removed}</div>`).text.trim()).toBe('900');
});
