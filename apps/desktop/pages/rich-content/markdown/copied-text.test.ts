import { expect, test } from 'vitest';
import { markdownToText } from './copied-text';

test('a copied answer has no paths and tags, but its code as it was written', async () => {
  const code =
    '```markdown\n[Setup](/docs/setup.md)\n```\n\n- Use `items[0](/x/)` or `x<sup>2</sup>`:\n  ```\n  ![Logo](/logo.png)\n  ```';
  const answer = (file: string, area: string) => `${code}\n\nSee ${file} for ${area}.`;
  const written = answer(
    '[the plan](</home/ada/My plan (2).md>) and [1) Costs.pdf](/home/ada/1) Costs.pdf)',
    '60 m<sup>2</sup>',
  );
  expect(await markdownToText(written, undefined)).toBe(answer('the plan and 1) Costs.pdf', '60 m²'));
});

test('a mail that is copied as it was written has the line breaks of a page, but for code and cells', () => {
  const names = ['p', 'pre', 'td'];
  const [mail, code, cell] = names.map(
    (name) => `<${name} style="white-space: pre-wrap">Dear Bo,\n\nNet: 5</${name}>`,
  );
  document.body.innerHTML = `${mail}${code}<table><tbody><tr>${cell}</tr></tbody></table>`;
  const { innerHTML } = document.body;
  let copied: (string | undefined)[] = [];
  Object.assign(navigator, { userActivation: { isActive: false } });
  document.execCommand = () => {
    copied = names.map((name) => document.querySelector(name)?.innerHTML);
    return true;
  };
  getSelection()?.selectAllChildren(document.body);
  document.body.dispatchEvent(new Event('copy', { bubbles: true, cancelable: true }));
  expect(copied).toEqual(['Dear Bo,<br><br>Net: 5', 'Dear Bo,\n\nNet: 5', 'Dear Bo,\n\nNet: 5']);
  expect(document.body.innerHTML).toBe(innerHTML);
});
