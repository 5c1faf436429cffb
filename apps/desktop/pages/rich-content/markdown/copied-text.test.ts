import { expect, test } from 'vitest';
import { markdownToText } from './copied-text';

test('a copied answer has no paths and tags, but its code as it was written', async () => {
  const code =
    '```markdown\n[Setup](/docs/setup.md)\n```\n\n- Use `items[0](/x/)` or `x<sup>2</sup>`:\n  ```\n  ![Logo](/logo.png)\n  ```';
  const answer = (file: string, area: string) => `${code}\n\nSee ${file} for ${area}.`;
  const written = answer(
    '[the plan](</home/ada/My plan (2).md>) and [1) Costs.pdf](/home/ada/1) Costs.pdf), [May](/May/1.pdf) (in /May)',
    '60 m<sup>2</sup>',
  );
  expect(await markdownToText(written, undefined)).toBe(
    answer('the plan and 1) Costs.pdf, May (in /May)', '60 m²'),
  );
});

/** What stands in the page while the browser copies it. */
function copied<Found>(selected: Element, read: () => Found): Found | undefined {
  const { innerHTML } = document.body;
  let found: Found | undefined;
  Object.assign(navigator, { userActivation: { isActive: false } });
  document.execCommand = () => {
    found = read();
    return true;
  };
  getSelection()?.selectAllChildren(selected);
  document.body.dispatchEvent(new Event('copy', { bubbles: true, cancelable: true }));
  expect(document.body.innerHTML).toBe(innerHTML);
  return found;
}

test('a mail that is copied as it was written has the line breaks of a page, but for code and cells', () => {
  const names = ['p', 'pre', 'td'];
  const [mail, code, cell] = names.map(
    (name) => `<${name} style="white-space: pre-wrap">Dear Bo,\n\nNet: 5</${name}>`,
  );
  document.body.innerHTML = `${mail}${code}<table><tbody><tr>${cell}</tr></tbody></table>`;
  const lines = copied(document.body, () => names.map((name) => document.querySelector(name)?.innerHTML));
  expect(lines).toEqual(['Dear Bo,<br><br>Net: 5', 'Dear Bo,\n\nNet: 5', 'Dear Bo,\n\nNet: 5']);
});

test('a removed line is marked for a program without formatting if the new one is copied, too', () => {
  document.body.innerHTML = '<div data-block="diff"><p><del>900</del></p><p><ins>950</ins></p></div>';
  const read = () => document.body.textContent;
  expect(copied(document.body, read)).toBe('~~900~~950');
  expect(copied(document.querySelector('del')!, read)).toBe('900950');
});

test('a total below an empty cell has a sign there, without which a text would begin with it', () => {
  document.body.innerHTML =
    '<table><tbody><tr><td>1 May</td><td>5</td></tr><tr><td></td><td>7</td></tr></tbody></table>';
  expect(copied(document.body, () => document.body.textContent)).toBe('1 May5\u00a07');
});
